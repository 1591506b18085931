/*
 * Tests the clearing of folders that earlier runs left behind. `makeRunFolder` creates a private
 * folder for the present run, and `clearLeftFolders` removes those whose process has ended, plus
 * older forms of the name. Folders of living processes, unrelated names, links and other users'
 * folders must stay.
 */
import { spawnSync } from 'node:child_process';
import { chownSync, existsSync, mkdirSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { uptime } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { clearLeftFolders, makeRunFolder } from '../../src/shared/run-folders.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';

/**
 * `spawnSync` returns after the child has exited, so this number belongs to a process that is
 * over. The parent, by contrast, is alive during the test.
 */
const { pid: ended } = spawnSync('true');
const another = process.ppid;

test('what killed runs and older versions left goes, and nothing else', async () => {
  const shared = await temporaryFolder();
  // The second number in a folder name is compared with the uptime in seconds. One that lies 1000
  // seconds ahead can't come from this start of the computer, so the living process of that number
  // isn't the one that made the folder.
  const later = Math.ceil(uptime()) + 1000;
  const left = [
    ...['stage', 'stage-1000', `stage-${ended}-aB3dE6`, `stage-${ended}-5-aB3dE6`],
    // Another process has had its number since the computer was started anew.
    `stage-${another}-${later}-aB3dE6`,
  ];
  const others = [`stage-${another}-5-aB3dE6`, 'stage-light', 'backstage'];
  for (const name of [...left, ...others]) {
    mkdirSync(join(shared, name));
    writeFileSync(join(shared, name, 'file'), 'content');
  }
  // By its name this would go, as its process has ended, but it is a link. Both the link and the
  // content behind it must remain, which `stands` checks by looking through the link.
  const linked = `stage-${ended}-7-aB3dE6`;
  symlinkSync(join(shared, 'backstage'), join(shared, linked));
  const own = makeRunFolder(shared, 'stage');
  expect(statSync(own).mode & 0o777).toBe(0o700);

  await clearLeftFolders(shared, 'stage');
  const stands = (name: string) => existsSync(join(shared, name, 'file'));
  expect([...left, ...others, linked].filter(stands)).toEqual([...others, linked]);
  expect(existsSync(own)).toBe(true);
});

// Only root may give a folder to another user, so the test runs for root alone.
test.runIf(process.getuid?.() === 0)('what is somebody else’s stays theirs', async () => {
  const shared = await temporaryFolder();
  const theirs = join(shared, `stage-${ended}-5-aB3dE6`);
  mkdirSync(theirs);
  chownSync(theirs, 12345, 12345);
  // The callback fails the test if it is called at all: a folder of somebody else is passed over
  // silently.
  await clearLeftFolders(shared, 'stage', () => expect.fail());
  expect(existsSync(theirs)).toBe(true);
});
