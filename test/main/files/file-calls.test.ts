/*
 * Sends a page's file requests to the registered handlers and looks at what becomes of real files
 * in a temporary home, while the desktop host is scripted. `fileCalls` prepares that home, its
 * Downloads folder, the clock and the module, and returns shortcuts for staging and saving. Order
 * matters in both: a drag needs paths that were staged before, and a save runs from begin, which
 * gives the token, through chunk to commit. The log and the host's recorded questions show what
 * was refused.
 */
import { existsSync } from 'node:fs';
import { mkdir, readdir, readFile, realpath, rm, stat, symlink, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, it, onTestFinished, vi } from 'vitest';
import { registerFileIpc } from '../../../src/main/files/file-calls.ts';
import type { PageDesktop } from '../../../src/main/page-gate/doors/page-desktop.ts';
import { manualClock } from '../../support/manual-clock.ts';
import { pageGround } from '../../support/page-ground.ts';
import { temporaryFolder } from '../../support/temporary-folder.ts';

const MINUTE = 60_000;
/**
 * Five bytes, the size that `save` announces at begin and the page is told in the hand-back test.
 */
const data = new TextEncoder().encode('hello');

/** By default on Windows, as far as the program knows: here no file can be marked as a download. */
async function fileCalls(
  platform: NodeJS.Platform = 'win32',
  changed: Partial<Pick<PageDesktop, 'markAsDownload'>> = {},
) {
  const home = await temporaryFolder();
  // Behind a link, as a Mac's own.
  const temporary = join(home, 'temporary');
  await symlink(home, temporary);
  // Set before the module is registered, so that its home and temporary folders are those of this
  // test and not the real ones of whoever runs it.
  vi.stubEnv('HOME', home);
  vi.stubEnv('TMPDIR', temporary);
  vi.stubEnv('XDG_CONFIG_HOME', '');
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {});
  onTestFinished(() => {
    vi.unstubAllEnvs();
    warned.mockRestore();
  });
  const downloads = join(home, 'Downloads');
  await mkdir(downloads);
  const clock = manualClock(Date.now());
  const made = await pageGround({ clock, platform });
  const desktop = { ...made.ground.desktop, ...changed };
  const module = registerFileIpc({ ...made.ground, desktop });
  const stageForDrag = (filename: string, bytes: unknown = data) =>
    made.page.request('file:stage-for-drag', { filename, data: bytes });
  // Accepts the proposed path as it stands, so a save lands in Downloads under its own name.
  made.host.reply('dialog.save', ({ path: proposed }) => proposed);
  /** All of a save, up to where the page commits it. */
  async function save(filename: string) {
    const ask = (request: object) => made.page.request('file:save-to-computer', request);
    const { token } = (await ask({ op: 'begin', filename, size: 5 })) as { token: string };
    // One chunk at offset 0 holds all five bytes. The slice has a buffer of its own, so the shared
    // `data` is not given away.
    await ask({ op: 'chunk', token, offset: 0, bytes: data.slice().buffer });
    return ask({ op: 'commit', token });
  }
  return { ...made, module, clock, home, downloads, stageForDrag, save, warned };
}

type Calls = Awaited<ReturnType<typeof fileCalls>>;

it('stages a file under its own name, for its owner alone, until it was dragged', async () => {
  const { stageForDrag, clock, page, host } = await fileCalls();
  const file = String(await stageForDrag('report.pdf'));
  const icon = String(await stageForDrag('tovrel-drag-icon.png'));
  expect(await readFile(file, 'utf8')).toBe('hello');
  // The mode also carries the file type, which the mask removes: a regular file of 0o100600
  // becomes 0o600. Both the file and its folder must be closed to other users, as the temporary
  // folder may be shared.
  expect([(await stat(file)).mode & 0o777, (await stat(dirname(file))).mode & 0o777]).toEqual([
    0o600, 0o700,
  ]);
  // The same name staged twice gives two paths, so a second file does not overwrite one that is
  // still waiting to be dragged.
  expect(await stageForDrag('report.pdf')).not.toBe(file);

  page.send('file:start-drag', { filePath: file, iconPath: icon });
  // The host gets paths with links resolved, while the page holds paths that may lead through the
  // link `temporary`; hence realpath before comparing.
  const dragged = { page: 1, file: await realpath(file), picture: await realpath(icon) };
  await expect.poll(() => host.asked('page.drag')).toEqual([dragged]);
  await clock.advance(MINUTE);
  await expect.poll(() => existsSync(dirname(file))).toBe(false);
  // Sixteen minutes after the drag the picture is still there, though the dragged file went with
  // its folder after one. Later drags can use the same picture.
  await clock.advance(15 * MINUTE);
  expect(existsSync(icon)).toBe(true);
});

it('leaves nothing staged at a lock', async () => {
  const { stageForDrag, module } = await fileCalls();
  const paths = [await stageForDrag('a.pdf'), await stageForDrag('tovrel-drag-icon.png')];
  module.forget?.();
  // Turns false once both are gone, so a lock takes the picture too, which a finished drag leaves
  // in place.
  await expect.poll(() => paths.some(path => existsSync(String(path)))).toBe(false);
});

it('drags nothing out that cannot be marked as a download', async () => {
  const { stageForDrag, home, log } = await fileCalls('linux');
  expect(await stageForDrag('a.pdf')).toBeNull();
  expect(log.at(-1)).toBe(
    'local-shell file:stage-for-drag refused: LOCAL_DRAG_STAGE_MARK_NOT_WRITTEN',
  );
  // The temporary folder is a link to this home, so a copy left behind by the refused staging
  // would turn up in this search.
  const files = (await readdir(home, { recursive: true })).filter(name => name.endsWith('.pdf'));
  expect(files).toEqual([]);
});

// Both begin while the mark is still being written. A lock takes the file away and the request
// gets undefined; a cover lets the staging finish, and the page gets its path.
it.each<[string, (made: Calls) => void, boolean]>([
  ['a lock', ({ setEpoch }) => setEpoch(null), false],
  ['a cover', ({ gate }) => gate.beginCoverMode(), true],
])('deals with a staged file that %s has overtaken', async (_what, begin, stays) => {
  const marking: { readonly file: string; readonly done: (isMarked: boolean) => void }[] = [];
  const made = await fileCalls('win32', {
    // Keeps the marking pending until the test calls `done`, which holds the staging at the one
    // moment where the lock or cover has to come in between.
    markAsDownload: file => new Promise(done => marking.push({ file, done })),
  });
  const answered = made.stageForDrag('a.pdf');
  await expect.poll(() => marking).toHaveLength(1);
  const [{ file, done } = expect.fail()] = marking;
  begin(made);
  done(true);
  // The elements are evaluated in order, so the disk is looked at after the answer has arrived: by
  // then the file of a locked session must already be gone.
  expect([await answered, existsSync(file)]).toEqual([stays ? file : undefined, stays]);
});

it('drags and stages nothing else', async () => {
  const { stageForDrag, page, host, downloads, log } = await fileCalls();
  const icon = await stageForDrag('tovrel-drag-icon.png');
  const other = join(downloads, 'a.pdf');
  await writeFile(other, 'mine');
  // The file exists and lies among the downloads, yet it was not staged by this module, and that
  // alone decides.
  page.send('file:start-drag', { filePath: other, iconPath: icon });
  expect(log.at(-1)).toBe('local-shell file:start-drag refused: LOCAL_DRAG_NOT_STAGED');
  // An empty file is not staged, nor, on the next line, a reserved Windows device name, which
  // stays reserved with an extension after it.
  expect(await stageForDrag('a.pdf', new ArrayBuffer(0))).toBeNull();
  expect(await stageForDrag('con.pdf')).toBeNull();
  expect(host.asked('page.drag')).toEqual([]);
});

it('stages though a neighbour has taken every name that can be known', async () => {
  const { stageForDrag, home } = await fileCalls();
  // The plain name and the one with the user's id can both be guessed by other users of a shared
  // temporary folder. With a file sitting on each, staging must still find a folder of its own.
  const names = ['', `-${process.getuid?.()}`].map(end => join(home, `kelvora-drag-stage${end}`));
  for (const name of names) await writeFile(name, '');
  expect(await readFile(String(await stageForDrag('a.pdf')), 'utf8')).toBe('hello');
});

it('shows in its folder what lies among the downloads, and copies its true path', async () => {
  const { page, host, downloads, warned } = await fileCalls();
  const file = join(downloads, 'a.pdf');
  await writeFile(file, 'mine');
  await symlink('/etc', join(downloads, 'away'));
  // Four values that must be turned away: a link in Downloads that leads out of it, a path
  // outside, a path to nothing, and a value that is no string. Each goes to both channels, which
  // makes the eight warnings counted at the end.
  for (const path of [join(downloads, 'away'), '/etc/passwd', join(downloads, 'gone'), 7]) {
    page.send('shell:reveal-in-folder', path);
    page.send('clipboard:copy-path', path);
  }
  // The Downloads folder itself counts as lying among the downloads.
  page.send('shell:reveal-in-folder', downloads);
  page.send('clipboard:copy-path', file);
  await expect.poll(() => host.asked('outside.show-in-folder')).toEqual([{ path: downloads }]);
  await expect
    .poll(() => host.asked('clipboard.write'))
    .toEqual([{ items: [{ type: 'text/plain', text: file }] }]);
  expect(warned).toHaveBeenCalledTimes(8);
});

it('hands a file of the page back to it, to be kept in the workspace', async () => {
  const { page, told } = await fileCalls();
  const save = (value: unknown) => page.request('file:save', value);
  // A window on bytes 1 to 5 of a seven-byte buffer. The page must get "hello" without the
  // brackets, so the view's offset and length have to be kept; passing on its whole buffer would
  // give seven bytes. The folder part of "../a.pdf" is dropped as well.
  const view = new Uint8Array(new TextEncoder().encode('<hello>').buffer, 1, 5);
  expect(await save({ filename: '../a.pdf', data: view })).toEqual({ saved: true });
  expect(told()).toEqual([
    {
      channel: 'os:download-for-internal-save',
      values: [
        { filename: 'a.pdf', mimeType: 'application/octet-stream', data: data.buffer, fileSize: 5 },
      ],
    },
  ]);
  expect(await save(null)).toEqual({ saved: false, error: 'Invalid payload' });
  expect(await save({ filename: 'a.pdf', data: 'text' })).toEqual({
    saved: false,
    error: 'Invalid file data',
  });
  expect(await save({ filename: 'NUL', data })).toEqual({
    saved: false,
    error: 'Invalid filename: reserved Windows device name (NUL)',
  });
});

it('answers a foreign page with fixed values', async () => {
  const { host, desktop } = await fileCalls();
  // Each channel refuses in the shape of its own normal answer, so the caller gets a value and no
  // rejected request. The refused begin opens no dialog either.
  const foreign = host.from(desktop.windows.create({ width: 10, height: 10 }).page, { top: false });
  expect(await foreign.request('file:save', {})).toEqual({
    saved: false,
    error: 'Untrusted sender',
  });
  expect(await foreign.request('file:stage-for-drag', { filename: 'a.pdf', data })).toBeNull();
  const begin = { op: 'begin', filename: 'a.pdf', size: 1 };
  expect(await foreign.request('file:save-to-computer', begin)).toEqual({
    ok: false,
    code: 'write_failed',
  });
  expect(host.asked('dialog.save')).toEqual([]);
});

// A mark that cannot be written does not undo a save and shows in the log alone, unlike staging
// for a drag, which is then refused.
it.each([
  [true, 'saved'],
  [false, 'saved (the mark was not written)'],
])('opens a saved document in its program, marked: %s', async (isMarked, how) => {
  const markAsDownload = vi.fn(async () => isMarked);
  const { page, host, downloads, save, log } = await fileCalls('linux', { markAsDownload });
  const path = join(downloads, 'a.pdf');
  const { path: saved } = (await save('a.pdf')) as { path: string };
  expect(await readFile(path, 'utf8')).toBe('hello');
  expect(markAsDownload.mock.calls).toEqual([[path]]);
  expect(await page.request('file:open-saved-to-computer', saved)).toEqual({ ok: true });
  expect(host.asked('outside.open')).toEqual([{ url: pathToFileURL(path).href }]);
  // Being an existing file is not enough: a path is opened if this window saved it.
  expect(await page.request('file:open-saved-to-computer', '/etc/passwd')).toEqual({ ok: false });
  expect(log.filter(line => line.startsWith('local-files'))).toEqual([
    `local-files save-to-computer ended: ${how}`,
    'local-files open-saved-to-computer ended: opened',
    'local-files open-saved-to-computer ended: refused (not a copy this window saved)',
  ]);
});

// The paths sent as token or op do not reach the log. A known step is named, as in "(at commit)",
// while an unknown op is left out of the line.
it.each([
  [{ op: 'begin', filename: '/a', size: 1 }, 'invalid_name (at begin)'],
  [{ op: 'commit', token: '/home/a/b' }, 'write_failed (at commit)'],
  [{ op: 'abort' }, 'stopped'],
  [{ op: '/home/a/b' }, 'write_failed'],
])('tells the log how a save ended that came to nothing: %j', async (request, how) => {
  const { page, log } = await fileCalls();
  expect(await page.request('file:save-to-computer', request)).toMatchObject({ ok: false });
  expect(log).toEqual([`local-files save-to-computer ended: ${how}`]);
});

it('knows for the log the files that a page saved last, though they are gone', async () => {
  const { page, downloads, save, log } = await fileCalls('linux');
  // One more than the 32 saved files that are remembered. After 33 saves 0.pdf has been forgotten
  // and is refused as unknown, while 1.pdf is still known and fails just because it is gone from
  // the disk.
  const names = Array.from({ length: 33 }, (_, at) => `${at}.pdf`);
  // Saved one after another, since the order decides which is forgotten first.
  for (const name of names) await save(name);
  await rm(downloads, { recursive: true });
  // Drops the 33 lines of the saves, leaving those of the two attempts to open.
  log.length = 0;
  for (const name of names.slice(0, 2)) {
    await page.request('file:open-saved-to-computer', join(downloads, name));
  }
  expect(log).toEqual([
    'local-files open-saved-to-computer ended: refused (not a copy this window saved)',
    'local-files open-saved-to-computer ended: not opened by the computer',
  ]);
});
