/*
 * Tests the named settings stores that keep their values as JSON files in one folder. `stores`
 * makes a temporary folder and a first set of stores, and its `start` makes another set over the
 * same folder, which plays the next run of the program. Values are changed in memory at once and
 * written later, so a test awaits `written()` before it looks at the disk or starts again. The
 * rest concerns what happens when options clash, when a file is damaged or unreadable, and when a
 * write fails.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { createSettingsStores } from '../../../src/main/page-gate/settings-stores.ts';
import { temporaryFolder } from '../../support/temporary-folder.ts';

async function stores({ packaged = false, writeFile = undefined as Writer } = {}) {
  const folder = await temporaryFolder();
  const log: string[] = [];
  // The writer is passed on just when a test gives one; otherwise the stores use their own.
  const start = () =>
    createSettingsStores({
      folder,
      packaged,
      log: line => log.push(line),
      ...(writeFile && { writeFile }),
    });
  const file = (name: string) => join(folder, `${name}.json`);
  return { folder, log, start, file, stores: start() };
}
type Writer = undefined | ((file: string, text: string) => Promise<void>);

const optionsDiffer = expect.objectContaining({ code: 'LOCAL_STORE_OPTIONS_DIFFER' });

it('opens each name once and keeps what was set for the next run', async () => {
  const { stores: first, start } = await stores();
  const config = first.open();
  // A call without options means the name `config`, so both calls give the very same object.
  expect(first.open({ name: 'config' })).toBe(config);
  config.set('main-window-bounds', { x: 1, width: 800 });
  config.set({ a: 1, b: null });
  config.delete('a');
  // Without this wait the second set could read the folder before the changes have reached the
  // file.
  await first.written();

  const next = start().open();
  expect(next.store).toEqual({ 'main-window-bounds': { x: 1, width: 800 }, b: null });
  // A stored null is a value, so `b` gives null and not the fallback 5. The deleted `a` gives the
  // fallback.
  expect([next.get('b', 5), next.get('a', 5), next.has('a'), next.size]).toEqual([
    null,
    5,
    false,
    2,
  ]);
});

it('gives a name with other options to nobody', async () => {
  const { stores: opened } = await stores();
  const shell = opened.open({ name: 'shell-config', defaults: { a: 1, b: { c: 2, d: 3 } } });
  // The same defaults in another key order count as the same options.
  expect(opened.open({ name: 'shell-config', defaults: { b: { d: 3, c: 2 }, a: 1 } })).toBe(shell);
  const shared = {};
  // A changed value, no defaults, a function and one object used in two places are all refused
  // with the same code.
  for (const defaults of [{ a: 2 }, {}, { a: () => 1 }, { a: shared, b: shared }]) {
    expect(() => opened.open({ name: 'shell-config', defaults })).toThrow(optionsDiffer);
  }
});

it('holds copies of what it is given and gives', async () => {
  const { stores: opened, folder } = await stores();
  const defaults = { area: { x: 1 } };
  const bounds = opened.open({ name: 'detached-window-bounds', defaults });
  const place = { x: 5 };
  bounds.set('area', place);
  // Changing the object that was set, and then the one that was read, leaves the stored 5 alone:
  // the store copies on the way in and on the way out.
  place.x = 6;
  (bounds.get('area') as typeof place).x = 7;
  expect(bounds.get('area')).toEqual({ x: 5 });
  // The defaults are copied at opening as well, so clear() brings back x as 1 and not 8.
  defaults.area.x = 8;
  bounds.clear();
  expect(bounds.store).toEqual({ area: { x: 1 } });

  await opened.written();
  // The folder is still empty after all writes are done, so this store lives in memory for the
  // current run.
  expect([bounds.path, readdirSync(folder)]).toEqual(['', []]);
});

it.each([
  [true, false],
  [false, true],
])('reads the switch for developer tools, packaged %s, as %s', async (packaged, read) => {
  const { stores: opened, file } = await stores({ packaged });
  const shell = opened.open({ name: 'shell-config', defaults: { allowDevTools: false } });
  shell.set('allowDevTools', true);
  // Packaged, both ways of reading give false although true was set. The file still receives true,
  // so the switch is overruled on reading and not on writing.
  expect([shell.get('allowDevTools'), shell.store.allowDevTools]).toEqual([read, read]);
  await opened.written();
  expect(JSON.parse(readFileSync(file('shell-config'), 'utf8'))).toEqual({ allowDevTools: true });
});

// Text that parses is not enough: `[]` is valid JSON but no object of settings, and it counts as
// damaged like the cut-off text.
it.each(['{"a":', '[]', ''])('puts a damaged file aside and takes the defaults: %s', async text => {
  const { stores: opened, file, log } = await stores();
  writeFileSync(file('filter-config'), text);
  const filter = opened.open({ name: 'filter-config', defaults: { policy: 'moderate' } });
  expect(filter.store).toEqual({ policy: 'moderate' });
  // The damaged text survives unchanged under another name, so nothing a person had set is
  // destroyed.
  expect(readFileSync(`${file('filter-config')}.damaged`, 'utf8')).toBe(text);
  expect(log).toEqual(['the settings store filter-config was damaged and begins anew']);
});

it('tells its opener of a file that cannot be read', async () => {
  const { stores: opened, file } = await stores();
  // A folder in the file's place makes reading fail, which differs from damaged content: the
  // opener gets the error, and what stands there is not moved aside.
  mkdirSync(file('filter-config'));
  expect(() => opened.open({ name: 'filter-config' })).toThrow();
  expect(existsSync(file('filter-config'))).toBe(true);
});

it('holds a value for this run that the disk refuses', async () => {
  const { stores: opened, log } = await stores({ writeFile: () => Promise.reject(new Error('x')) });
  const config = opened.open();
  config.set('a', 1);
  // written() resolves although the write was rejected. The log names the kind of error and leaves
  // out its message `x`.
  await opened.written();
  expect(config.get('a')).toBe(1);
  expect(log).toEqual(['the settings store config failed: Error']);
});
