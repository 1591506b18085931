/*
 * Opens the shell's settings over a JSON file in a fresh temporary folder, records choices and
 * compares the exact text that is kept. Most cases use the real file system. The disk that fills
 * up is played by an injected write function, and a manual clock drives its retries. Log lines are
 * checked beside the file, since a refused or failed write shows there instead of as a rejection.
 */
import { mkdirSync, readFileSync, rmdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { openLocalShellSettings } from '../../../../src/main/local/preferences/local-shell-settings.ts';
import { manualClock } from '../../../support/manual-clock.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

/**
 * Without kept no file exists at first, so text() throws until something has been written.
 */
async function open(kept?: string) {
  const file = join(await temporaryFolder(), 'local-shell.json');
  if (kept !== undefined) writeFileSync(file, kept);
  const log: string[] = [];
  const settings = await openLocalShellSettings({
    file,
    fallbackLanguage: 'en',
    log: line => log.push(line),
  });
  return { file, log, settings, text: () => readFileSync(file, 'utf8') };
}

it('keeps what the person chose for the next run, in one order', async () => {
  const { settings, text } = await open();
  // All six start before any is awaited, so a write that ignored the others would lose choices.
  await Promise.all([
    settings.recordOpenAtLogin(true),
    settings.recordIdleLockMinutes(30),
    settings.recordStartedBuild('2.3.3+dev'),
    settings.recordZoom(2, 1),
    settings.recordShellLanguage('he'),
    settings.recordWorkspaceLanguage('ar'),
  ]);
  // Members stand in a fixed order: openAtLogin was recorded first and comes last. The workspace's
  // 'ar' also replaces the shell's 'he', and a zoom factor of 2 is kept as 1.5.
  const kept =
    '{"language":"ar","workspaceLanguage":"ar","zoom":{"factor":1.5,"magnification":1},"idleLockMinutes":30,"startedBuild":"2.3.3+dev","openAtLogin":true}\n';
  expect(text()).toBe(kept);

  const next = await open(kept);
  expect(next.settings.pageLanguage()).toBe('ar');
  // Null and false are kept by leaving the member out, so the file loses both entries.
  await next.settings.recordIdleLockMinutes(null);
  await next.settings.recordOpenAtLogin(false);
  expect(next.text()).toBe(
    kept.replace('"idleLockMinutes":30,', '').replace(',"openAtLogin":true', ''),
  );
  // On a card; the workspace behind it follows.
  await next.settings.recordShellLanguage('he');
  expect(next.settings.pageLanguage()).toBe('he');
});

it.each([
  '[]',
  'null',
  'no json',
  '{"language":"fr","idleLockMinutes":"15","closeNoticeSaid":"true","startedBuild":".1","zoom":{"factor":2,"magnification":1}}',
])('takes the defaults for %s', async kept => {
  // In the last row each member fails by itself: a language not on offer, texts in place of a
  // number and a boolean, a malformed build, and a factor above 1.5.
  const { settings } = await open(kept);
  expect([
    settings.shellLanguage(),
    settings.pageLanguage(),
    settings.idleLockMinutes(),
    settings.closeNoticeSaid(),
    settings.startedBuild(),
    settings.keptZoom(),
  ]).toEqual([null, 'en', null, false, null, null]);
});

it('refuses by name what no shell can use, and changes nothing', async () => {
  const { settings, log, text } = await open('{"language":"he"}');
  await settings.recordShellLanguage('fr');
  await settings.recordIdleLockMinutes(45);
  await settings.recordZoom(1, 6);
  expect(log.map(line => /\((.*)\)/.exec(line)?.[1])).toEqual([
    'language',
    'idle lock',
    'magnification',
  ]);
  // The seed has no final newline and a write would add one, so equal text proves that nothing was
  // written.
  expect(text()).toBe('{"language":"he"}');
});

it('holds a choice that a full disk refuses, and writes it once there is room', async () => {
  const log: string[] = [];
  const clock = manualClock();
  const written: string[] = [];
  let isFull = true;
  const settings = await openLocalShellSettings({
    file: join(await temporaryFolder(), 'local-shell.json'),
    fallbackLanguage: 'en',
    log: line => log.push(line),
    async writeFile(_, text) {
      if (isFull) throw new Error('full');
      written.push(text);
    },
    clock,
  });
  await settings.recordShellLanguage('he');
  expect(settings.shellLanguage()).toBe('he');
  // The choice already counts in memory while its write fails, and a whole minute of failure logs
  // one line.
  await clock.advance(60_000);
  expect(log).toEqual(['local-shell-settings: LOCAL_SHELL_SETTINGS_NOT_WRITTEN']);
  isFull = false;
  // No new choice is recorded here; the clock alone brings the retry that writes the held one.
  await clock.advance(60_000);
  expect(written).toEqual(['{"language":"he"}\n']);
});

it('loses nothing of a file that could not be read for a moment', async () => {
  const file = join(await temporaryFolder(), 'local-shell.json');
  // A folder in its place fails to read for any user, root too.
  mkdirSync(file);
  const log: string[] = [];
  const settings = await openLocalShellSettings({
    file,
    fallbackLanguage: 'en',
    log: line => log.push(line),
  });
  await settings.recordShellLanguage('ar');
  expect(log.map(line => line.split('SETTINGS_')[1])).toEqual(['NOT_READ', 'NOT_WRITTEN']);

  rmdirSync(file);
  writeFileSync(file, '{"language":"he","idleLockMinutes":30,"openAtLogin":true}\n');
  // This write takes in the file that is readable again: 'ar' comes from the choice held in
  // memory, 30 from the file, and openAtLogin goes because it is now false.
  await settings.recordOpenAtLogin(false);
  expect(readFileSync(file, 'utf8')).toBe('{"language":"ar","idleLockMinutes":30}\n');
  expect(settings.idleLockMinutes()).toBe(30);
});
