/*
 * Tests how a download reaches the place a person chooses, and what is cleared away when it does
 * not. `downloading` plays the host: `start` asks where to write, `end` reports how the transfer
 * ended, and `ends` collects what the program tells its own listeners. Without a path given in
 * time, the file is written to a waiting folder, and moves once both the transfer and the save
 * dialog are done. The later tests cover folders left by a killed run, whose process id is part of
 * the name, and cancels that race with the dialog.
 */
import { spawnSync } from 'node:child_process';
import {
  chownSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readlinkSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Download } from '../../src/platform/sessions.ts';
import { clearAbandonedFiles, openWaitingFile } from '../../src/platform/waiting-files.ts';
import { testDesktop } from '../support/desktop.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';

async function downloading(prepare: (item: Download) => void = () => {}) {
  const made = await testDesktop();
  const { default: session } = made.desktop.sessions;
  const ends: string[] = [];
  let item: Download | undefined;
  session.on('download', (_event, started) => {
    item = started;
    started.on('done', how => ends.push(how));
    // Runs while the event is still being handled, the last moment at which a save path or dialog
    // can be set.
    prepare(started);
  });
  // The answer is the path the host should write to, or null for a refused download.
  const start = () =>
    made.host.question('session.download', {
      ...{ session: 0, download: 7, page: null, url: 'https://a.test/f', name: 'f.txt' },
      type: 'text/plain',
    });
  const end = (how: 'completed' | 'cancelled') =>
    made.host.fire('download.ended', { download: 7, how });
  return { ...made, session, start, end, ends, item: () => item };
}

/** Returns the paths that are flushed to the disk from now on. */
async function watchFlushes() {
  const flushed: string[] = [];
  const anyFile = await open('/dev/null');
  // The class of file handles is not exported as a value, so its prototype is taken from an open
  // one; a spy there sees the handles opened later as well.
  const prototype: FileHandle = Object.getPrototypeOf(anyFile);
  await anyFile.close();
  const spy = vi.spyOn(prototype, 'sync').mockImplementation(async function (this: FileHandle) {
    // The path is looked up through the open descriptor at the moment of the flush, so it shows
    // the name the file had then. The real `sync` is not run.
    flushed.push(readlinkSync(`/proc/self/fd/${this.fd}`));
  });
  onTestFinished(() => spy.mockRestore());
  return flushed;
}

test('a refused download goes nowhere and opens no dialog', async () => {
  const { session, host, start } = await downloading();
  // A second listener for the same event: refusing in any of them is enough.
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
  // Gives the program a turn to do something wrong before the next line checks that it has not.
  await new Promise(setImmediate);
  // The bytes are all there, but without a chosen place the download is neither ended nor given a
  // path.
  expect([ends, existsSync(chosen), item()?.savePath()]).toEqual([[], false, '']);
  const flushed = await watchFlushes();
  choose(chosen);
  await expect.poll(() => ends).toEqual(['completed']);
  expect([readFileSync(chosen, 'utf8'), item()?.savePath()]).toEqual(['content', chosen]);
  expect(existsSync(dirname(staged))).toBe(false);
  // The content is flushed under its waiting name before the move, and then the folder that holds
  // the new name. The other way round, a power cut could leave the name without its content.
  expect(flushed).toEqual([staged, folder]);
});

/**
 * Gives the device number of each place, or undefined where it does not exist.
 */
const disks = [tmpdir(), '/dev/shm'].map(path => statSync(path, { throwIfNoEntry: false })?.dev);
// A rename cannot cross disks, so this needs two different ones. The second check is not idle: a
// missing `/dev/shm` would also make two distinct values.
test.runIf(new Set(disks).size === 2 && disks[1] !== undefined)(
  'onto another disk it comes whole, and through no link that a neighbour has laid for it',
  async () => {
    const folder = mkdtempSync('/dev/shm/kelvora-test-');
    onTestFinished(() => rmSync(folder, { recursive: true }));
    const file = openWaitingFile();
    onTestFinished(file.takeAway);
    writeFileSync(file.path, 'content');
    const [mine, chosen] = [join(folder, 'mine'), join(folder, 'chosen')];
    writeFileSync(mine, 'mine');
    // All that others can see of it is the name of its folder.
    symlinkSync(mine, join(folder, `.kelvora-${dirname(file.path).slice(-6)}.download`));
    const flushed = await watchFlushes();
    await file.moveTo(chosen);
    // Here the move is a copy: the waiting file, the copy beside the chosen place and then the
    // folder are flushed in that order.
    expect(flushed).toEqual([file.path, expect.stringMatching(/\.download$/), folder]);
    // `mine` still has its content, so the copy was not written through the link that bears its
    // expected name.
    expect([mine, chosen].map(path => readFileSync(path, 'utf8'))).toEqual(['mine', 'content']);
  },
);

test('what a killed run left goes at the next start, and nothing else', async () => {
  const folder = await temporaryFolder();
  vi.stubEnv('TMPDIR', folder);
  onTestFinished(() => void vi.unstubAllEnvs());
  // The program has run and ended, so its id stands for a run that is no longer alive.
  const { pid: ended } = spawnSync('true');
  const left = [`kelvora-download-${ended}-aB3dE6`, '.kelvora-aB3dE6.download'];
  // The parent process is alive, so its folder must stay; the other two names do not fit the
  // pattern.
  const others = [`kelvora-download-${process.ppid}-aB3dE6`, 'download-1-aB3dE6', 'notes.txt'];
  // Lays out a waiting folder: the file itself, and `beside`, which holds the path of a copy made
  // near the chosen place so that a later start can find it.
  const waiting = (name = '', copied = '') => {
    mkdirSync(join(folder, name));
    writeFileSync(join(folder, name, 'file'), 'content');
    writeFileSync(join(folder, name, 'beside'), join(folder, copied));
  };
  for (const name of [left[1], others[2]]) writeFileSync(join(folder, name ?? ''), 'content');
  waiting(left[0], left[1]);
  // Its process still runs, and that decides: the date set back to 1970 below must not make it
  // count as abandoned.
  waiting(others[0]);
  // The person has set the clock since.
  utimesSync(join(folder, others[0] ?? ''), 0, 0);
  waiting(others[1]);
  // Whoever may write there names a file of the person's own.
  waiting(`kelvora-download-${ended}-cB3dE6`, others[2]);
  // Starting the desktop sets off the clearing without waiting for it, hence the poll that
  // follows.
  await testDesktop();
  const stand = () => [...left, ...others].filter(name => existsSync(join(folder, name)));
  await expect.poll(stand).toEqual(others);
});

// Giving a folder to another user takes root, so the test runs only there.
test.runIf(process.getuid?.() === 0)('another person names nothing for it to take', async () => {
  const folder = await temporaryFolder();
  vi.stubEnv('TMPDIR', folder);
  onTestFinished(() => void vi.unstubAllEnvs());
  const theirs = join(folder, `kelvora-download-${spawnSync('true').pid}-aB3dE6`);
  const mine = join(folder, '.kelvora-aB3dE6.download');
  mkdirSync(theirs);
  writeFileSync(mine, 'content');
  writeFileSync(join(theirs, 'beside'), mine);
  // The name and the ended process would both allow clearing; the foreign owner alone must keep
  // the folder, and the file it names, from being touched.
  chownSync(theirs, 12345, 12345);
  await clearAbandonedFiles();
  expect([theirs, mine].filter(existsSync)).toEqual([theirs, mine]);
});

test('a cancelled dialog cancels the download and leaves nothing behind', async () => {
  const { host, start, end, ends } = await downloading();
  host.reply('dialog.save', () => null);
  const staged = start() ?? '';
  // A dialog answered with null makes the program ask the host to cancel; the end is reported only
  // when the host confirms it.
  await expect.poll(() => host.asked('download.cancel')).toEqual([{ download: 7 }]);
  end('cancelled');
  await expect.poll(() => ends).toEqual(['cancelled']);
  expect(existsSync(dirname(staged))).toBe(false);
});

test('a download that ends too early closes its dialog', async () => {
  const { host, start, end, ends } = await downloading();
  let close = (_path: string | null) => {};
  host.reply('dialog.save', () => new Promise(resolve => (close = resolve)));
  // Closing makes the open dialog answer null, so the wait for a place ends as well.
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
    // The dialog answers its closing with a real path instead of null, so a valid choice arrives
    // after the cancel and must be ignored.
    choose(chosen);
    return null;
  });
  item()?.cancel();
  await expect.poll(() => ends).toEqual(['cancelled']);
  expect(existsSync(chosen)).toBe(false);
});
