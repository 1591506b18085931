/*
 * Takes page downloads from the event that announces them to the line that logs their end, with a
 * scripted window host in place of a real one. `downloading` hangs the handler on the default
 * session and returns the steps a test plays in turn: start the download, answer the save dialog,
 * report the end. What the tests compare is mostly gathered on the way: the log, the paths told to
 * the page, and the gate's count of open dialogs.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { expect, it, onTestFinished, vi } from 'vitest';
import {
  createPageDownloads,
  type PageDownloadPorts,
  pageDownloadOrigin,
} from '../../../../src/main/files/downloads/page-downloads.ts';
import { tellPage } from '../../../../src/main/utils/tell-page.ts';
import type { DownloadEnd } from '../../../../src/platform/downloads.ts';
import type { Page } from '../../../../src/platform/pages.ts';
import type { Download } from '../../../../src/platform/sessions.ts';
import { files } from '../../../../src/shared/contracts/page-bridge/file-families.ts';
import { sanitizeIpcFilename } from '../../../../src/shared/safe-file-name.ts';
import { testDesktop } from '../../../support/desktop.ts';
import { manualClock, settled } from '../../../support/manual-clock.ts';
import { openGate } from '../../../support/page-desktop.ts';

const OWN = 'https://workspace.test';

// The whole chain of addresses counts. One that ends at the page's own origin is "kelvora" though
// it began outside, while a plain http step makes it "unknown" though the last address is https. A
// data: address is "page-made" by itself, but not with an https address after it. Being 40,000
// characters long spoils an https or blob: address, yet not a data: one, which carries its content
// in itself.
it.each([
  [[`blob:${OWN}/1`], 'page-made'],
  [[`data:text/plain,${'a'.repeat(40_000)}`], 'page-made'],
  [['data:,a', 'https://outside.test/a'], 'unknown'],
  [['blob:https://outside.test/1'], 'outside'],
  [['https://outside.test/a', 'https://other.test/a'], 'outside'],
  [[`${OWN}/file`], 'kelvora'],
  [['https://outside.test/a', `${OWN}/file`], 'kelvora'],
  [['http://outside.test/a', 'https://outside.test/a'], 'unknown'],
  [[`https://outside.test/${'a'.repeat(40_000)}`], 'unknown'],
  [[`blob:${OWN}/${'a'.repeat(40_000)}`], 'unknown'],
  [['blob:null/1'], 'unknown'],
  [[], 'unknown'],
])('tells where a download comes from: %#', (addresses, origin) => {
  expect(pageDownloadOrigin(addresses, OWN)).toBe(origin);
});

/** A download of the true desktop layer, which only the window host is missing. */
async function downloading(given: Partial<PageDownloadPorts> = {}, url = `blob:${OWN}/1`) {
  const { desktop, host, folder } = await testDesktop();
  const clock = manualClock();
  const { gate } = openGate();
  const log: string[] = [];
  const tracked: Download[] = [];
  const told: (string | null)[] = [];
  const downloads = createPageDownloads({
    pageOrigin: OWN,
    refusal: () => null,
    downloadsFolder: () => '/home/dana/Downloads',
    // Gives null for a name that cannot be used, which leaves the handler to find one itself; the
    // last test relies on this.
    safeName(name) {
      const safe = sanitizeIpcFilename(name);
      return safe.ok ? safe.filename : null;
    },
    dialogOpened: gate.pageFileDialogOpened,
    dialogTitle: () => 'Save the file to this computer',
    mark: async () => true,
    tellEnd: (_, path) => told.push(path),
    track: item => tracked.push(item),
    windowFacts: () => 'no window',
    clock,
    log: line => log.push(line),
    ...given,
  });
  desktop.sessions.default.on('download', downloads.onWillDownload);
  // Does nothing until a dialog is asked for. The reply to dialog.save then puts the resolver of
  // its promise here, so the dialog stays open until a test calls it.
  let choose = (_path: string | null) => {};
  host.reply('dialog.save', () => new Promise(resolve => (choose = resolve)));
  // Closing answers the open dialog with null, the same answer as a person's cancelling. Without
  // it the promise of dialog.save would stay pending after a download that broke off.
  host.reply('dialog.close', () => {
    choose(null);
    return null;
  });
  // Returns the handler's answer to the host: the path to write the download to, or null where it
  // is refused. With no page given, the log says "no window".
  const start = (name = 'report.pdf', page: number | null = null) =>
    host.question('session.download', {
      ...{ session: 0, download: 1, page, url, name },
      type: 'application/pdf',
    });
  // What the person was still asked about leaves no folder behind.
  onTestFinished(() => {
    host.fire('download.ended', { download: 1, how: 'cancelled' });
    return settled();
  });
  return {
    ...{ desktop, host, clock, gate, log, told, tracked, folder, start },
    async choose(path: string | null) {
      // The dialog must have been asked for before it can be answered, or the answer would go to
      // the empty function above. The second wait lets the handler act on the choice.
      await settled();
      choose(path);
      await settled();
    },
    async end(how: DownloadEnd) {
      host.fire('download.ended', { download: 1, how });
      await settled();
    },
  };
}

it('saves what the page made where the person says, and marks it', async () => {
  const { start, choose, end, host, clock, gate, log, told, folder } = await downloading();
  // The test plays the part of the browser and writes to the path it was given, while the dialog
  // is still open. That the content is found in mine.pdf at the end shows that it was brought over
  // to the chosen place.
  writeFileSync(start() ?? '', 'content');
  await settled();
  expect(host.asked('dialog.save')[0]).toMatchObject({
    title: 'Save the file to this computer',
    path: '/home/dana/Downloads/report.pdf',
  });
  expect(gate.openPageDialogs()).toBe(1);
  // Nothing but this moves the manual clock, so the log must say exactly 1500 ms.
  await clock.advance(1500);
  await choose(`${folder}/mine.pdf`);
  host.fire('download.progress', { download: 1, received: 3, total: 7 });
  // The dialog stops counting as open once a path is chosen, not when the download ends.
  expect(gate.openPageDialogs()).toBe(0);
  await end('completed');
  await expect
    .poll(() => log)
    .toEqual([
      'local-shell dialog save: opened (download made by the page; no window)',
      'local-shell dialog save: chosen after 1500 ms',
      'local-files download ended: saved',
    ]);
  expect(readFileSync(`${folder}/mine.pdf`, 'utf8')).toBe('content');
  expect(told).toEqual([`${folder}/mine.pdf`]);
});

it('tells how the others end, and holds no dialog open after them', async () => {
  const dialogOf = (answer: string) => [
    'local-shell dialog save: opened (download made by the page; no window)',
    `local-shell dialog save: ${answer} after 0 ms`,
  ];
  const stopped = await downloading();
  stopped.start();
  await stopped.choose('/tmp/never-there.pdf');
  // As a lock does.
  for (const item of stopped.tracked) item.cancel();
  // The host says "cancelled" here and in the next case alike. Here a path had been chosen and the
  // program itself cancelled the item, so the log says "stopped"; there the person dismissed the
  // dialog, and it says "cancelled".
  await stopped.end('cancelled');
  await expect
    .poll(() => stopped.log)
    .toEqual([...dialogOf('chosen'), 'local-files download ended: stopped']);

  const cancelled = await downloading();
  cancelled.start();
  await cancelled.choose(null);
  await cancelled.end('cancelled');
  await expect
    .poll(() => cancelled.log)
    .toEqual([...dialogOf('cancelled'), 'local-files download ended: cancelled']);

  const broken = await downloading();
  broken.start();
  // Nobody answers this dialog. Its "cancelled after 0 ms" comes from its being closed when the
  // download breaks off, and the page is told null because it got no file.
  await broken.end('interrupted');
  await expect
    .poll(() => broken.log)
    .toEqual([...dialogOf('cancelled'), 'local-files download ended: interrupted']);
  for (const { gate } of [stopped, cancelled, broken]) expect(gate.openPageDialogs()).toBe(0);
  // Whoever cancels needs no word of it.
  expect([stopped, cancelled, broken].map(({ told }) => told)).toEqual([[], [], [null]]);
});

it.each([
  ['completed', 1, 'saved'],
  ['interrupted', 0, 'interrupted'],
] as const)(
  'marks and logs a download that is %s after its window was closed',
  async (how, marks, logged) => {
    const mark = vi.fn(async () => true);
    // Uses the real way of telling a page, since the window is gone by the time of the end:
    // telling a closed page must not keep the end from being logged.
    const tellEnd = (page: Page | null) => page && tellPage(page, files.onFileDownloaded, null);
    const { desktop, folder, log, start, choose, end } = await downloading({ mark, tellEnd });
    const window = desktop.windows.create({ width: 100, height: 100 });
    writeFileSync(start('report.pdf', window.page.id) ?? '', 'content');
    await choose(`${folder}/mine.pdf`);
    // Destroyed after the choice and before the end, so the handler has to finish without its
    // window. A completed file is still marked once, an interrupted one not at all.
    window.destroy();
    await end(how);
    await expect.poll(() => log.at(-1)).toBe(`local-files download ended: ${logged}`);
    expect(mark).toHaveBeenCalledTimes(marks);
  },
);

it('opens no dialog for what may not be saved', async () => {
  const wantsCopy = vi.fn();
  const refusal = () => 'LOCAL_PAGE_DOWNLOAD_LOCKED' as const;
  // An address at the page's own origin is logged as LOCAL_PAGE_DOWNLOAD_REFUSED, not with the
  // LOCKED code that the port would give. The mock is shared with the covered case below, so a
  // single call over both means that a refused blob asks for no copy.
  const own = await downloading({ refusal, wantsCopy }, `${OWN}/secret`);
  expect(own.start()).toBeNull();
  const covered = await downloading({
    refusal: () => 'LOCAL_PAGE_DOWNLOAD_COVERED',
    wantsCopy,
  });
  expect(covered.start()).toBeNull();
  // The page itself makes a copy of the workspace's own.
  expect(wantsCopy).toHaveBeenCalledOnce();
  const failing = await downloading({
    // A check that throws counts as a refusal and is logged as LOCKED, so an error here cannot
    // lead to a dialog.
    refusal() {
      throw new Error('no gate');
    },
  });
  expect(failing.start()).toBeNull();
  expect([own.log, covered.log, failing.log].flat()).toEqual([
    'local-shell download refused: LOCAL_PAGE_DOWNLOAD_REFUSED',
    'local-files download ended: refused (LOCAL_PAGE_DOWNLOAD_COVERED)',
    'local-files download ended: refused (LOCAL_PAGE_DOWNLOAD_LOCKED)',
  ]);
  expect([own, covered, failing].flatMap(({ host }) => host.asked('dialog.save'))).toEqual([]);
});

it('names the file itself where the page names none that can be', async () => {
  const { start, host } = await downloading({ downloadsFolder: () => '' });
  // CON is a reserved device name on Windows, so safeName gives null and the proposed name falls
  // back to "download".
  start('CON');
  await settled();
  expect(host.asked('dialog.save')[0]?.path).toBe('download');
});
