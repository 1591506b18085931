import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import type { Download } from '../../src/platform/sessions.ts';
import { testDesktop } from '../support/desktop.ts';

async function downloading(prepare: (item: Download) => void = () => {}) {
  const made = await testDesktop();
  const { default: session } = made.desktop.sessions;
  const ends: string[] = [];
  let item: Download | undefined;
  session.on('download', (_event, started) => {
    item = started;
    started.on('done', how => ends.push(how));
    prepare(started);
  });
  const start = () =>
    made.host.question('session.download', {
      ...{ session: 0, download: 7, page: null, url: 'https://a.test/f', name: 'f.txt' },
      type: 'text/plain',
    });
  const end = (how: 'completed' | 'cancelled') =>
    made.host.fire('download.ended', { download: 7, how });
  return { ...made, session, start, end, ends, item: () => item };
}

test('a refused download goes nowhere and opens no dialog', async () => {
  const { session, host, start } = await downloading();
  session.on('download', event => event.preventDefault());
  expect(start()).toBeNull();
  expect(host.asked('dialog.save')).toEqual([]);
});

test('a path given in time needs no dialog', async () => {
  const { host, start, end, ends } = await downloading(item => item.setSavePath('/tmp/chosen'));
  expect(start()).toBe('/tmp/chosen');
  end('completed');
  expect([ends, host.asked('dialog.save')]).toEqual([['completed'], []]);
});

test('the file waits apart until the person has chosen its place', async () => {
  const { folder, host, start, end, ends, item } = await downloading(started =>
    started.setSaveDialog({ title: 'Save', defaultPath: '/home/f.txt' }),
  );
  const chosen = join(folder, 'chosen.txt');
  let choose = (_path: string | null) => {};
  host.reply('dialog.save', () => new Promise(resolve => (choose = resolve)));
  const staged = start() ?? '';
  writeFileSync(staged, 'content');
  end('completed');
  await expect.poll(() => host.asked('dialog.save')).toHaveLength(1);
  expect(host.asked('dialog.save')[0]).toMatchObject({ title: 'Save', path: '/home/f.txt' });
  await new Promise(setImmediate);
  expect([ends, existsSync(chosen), item()?.savePath()]).toEqual([[], false, '']);
  choose(chosen);
  await expect.poll(() => ends).toEqual(['completed']);
  expect([readFileSync(chosen, 'utf8'), item()?.savePath()]).toEqual(['content', chosen]);
  expect(existsSync(dirname(staged))).toBe(false);
});

test('a cancelled dialog cancels the download and leaves nothing behind', async () => {
  const { host, start, end, ends } = await downloading();
  host.reply('dialog.save', () => null);
  const staged = start() ?? '';
  await expect.poll(() => host.asked('download.cancel')).toEqual([{ download: 7 }]);
  end('cancelled');
  await expect.poll(() => ends).toEqual(['cancelled']);
  expect(existsSync(dirname(staged))).toBe(false);
});

test('a download that ends too early closes its dialog', async () => {
  const { host, start, end, ends } = await downloading();
  let close = (_path: string | null) => {};
  host.reply('dialog.save', () => new Promise(resolve => (close = resolve)));
  host.reply('dialog.close', () => {
    close(null);
    return null;
  });
  start();
  end('cancelled');
  await expect.poll(() => ends).toEqual(['cancelled']);
});

test('a cancelled download is not saved any more, though its file came whole', async () => {
  const { folder, host, start, end, ends, item } = await downloading();
  const chosen = join(folder, 'chosen.txt');
  let choose = (_path: string | null) => {};
  host.reply('dialog.save', () => new Promise(resolve => (choose = resolve)));
  writeFileSync(start() ?? '', 'content');
  end('completed');
  await expect.poll(() => host.asked('dialog.save')).toHaveLength(1);
  // The person is as quick as the cancel.
  host.reply('dialog.close', () => {
    choose(chosen);
    return null;
  });
  item()?.cancel();
  await expect.poll(() => ends).toEqual(['cancelled']);
  expect(existsSync(chosen)).toBe(false);
});
