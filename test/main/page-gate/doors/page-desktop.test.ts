import { createHash } from 'node:crypto';
import { expect, it, vi } from 'vitest';
import type { PageDesktop } from '../../../../src/main/page-gate/doors/page-desktop.ts';
import { gatedOfficeLaunchers } from '../../../../src/main/page-gate/doors/program-launches.ts';
import type { PageGate } from '../../../../src/main/page-gate/page-gate.ts';
import type { Desktop } from '../../../../src/platform/desktop.ts';
import { files } from '../../../../src/shared/contracts/page-bridge/file-families.ts';
import { testDesktop } from '../../../support/desktop.ts';
import { manualClock, settled } from '../../../support/manual-clock.ts';
import { OTHER, openGate, testPageDesktop } from '../../../support/page-desktop.ts';

async function rig() {
  const { desktop, host } = await testDesktop();
  const clock = manualClock();
  return { host, clock, ...testPageDesktop(desktop, { clock }) };
}

it('lets nobody take the desktop itself for the guarded one', async () => {
  const { desktop } = await testDesktop();
  // @ts-expect-error: these windows keep no gate.
  const windows: PageDesktop['windows'] = desktop.windows;
  const guarded: Desktop['windows'] = testPageDesktop(desktop).pageDesktop.windows;
  expect(guarded).not.toBe(windows);
});

const REFUSED: [string, (gate: PageGate) => void, string][] = [
  ['covered', gate => gate.beginCoverMode(), 'LOCAL_DIALOG_COVERED'],
  ['waiting for a PIN', gate => gate.acquireSecretEntryHold(), 'LOCAL_DIALOG_SECRET_ENTRY'],
];

it.each(REFUSED)('shows no dialog while the workspace is %s', async (_when, begin, code) => {
  const { pageDesktop, gate, log, host } = await rig();
  const { dialogs } = pageDesktop;
  begin(gate);
  const question = { message: 'Open?', buttons: ['Open', 'Cancel'], cancelId: 1 };
  expect(await dialogs.showMessageBox(question)).toMatchObject({ response: 1 });
  expect(await dialogs.showSaveDialog({})).toEqual({ canceled: true, filePath: '' });
  expect(await dialogs.showOpenDialog({})).toEqual({ canceled: true, filePaths: [] });
  expect([gate.openPageDialogs(), host.order().filter(op => op.startsWith('dialog.'))]).toEqual([
    0,
    [],
  ]);
  expect(log).toEqual(
    ['save', 'open'].map(kind => `local-shell dialog ${kind}: refused (${code})`),
  );
});

it('shows a dialog above the lock card only if its window was not hidden by the lock', async () => {
  const { pageDesktop, setEpoch, log, host } = await rig();
  const { dialogs, windows } = pageDesktop;
  const window = windows.create({ width: 10, height: 10, page: OTHER });
  setEpoch(null);
  window.hide();
  const question = { message: 'Close?', buttons: ['Close', 'Keep'], cancelId: 1 };
  host.reply('dialog.message', () => ({ button: 0, checked: false }));
  expect(await dialogs.showMessageBox(question, window)).toMatchObject({ response: 1 });
  expect(await dialogs.showSaveDialog({}, window)).toMatchObject({ canceled: true });
  expect(log.at(-1)).toBe('local-shell dialog save: refused (LOCAL_DIALOG_REFUSED)');
  expect(await dialogs.showMessageBox(question)).toMatchObject({ response: 0 });
  setEpoch(2);
  expect(await dialogs.showMessageBox(question, window)).toMatchObject({ response: 0 });
});

it('counts an open file dialog until it settles, and tells its course', async () => {
  const { pageDesktop, gate, log, host, clock } = await rig();
  const window = pageDesktop.windows.create({ width: 10, height: 10, page: OTHER });
  await settled();
  let choose = (_path: string | null) => {};
  host.reply('dialog.save', () => new Promise(resolve => (choose = resolve)));
  const saving = pageDesktop.dialogs.showSaveDialog({}, window);
  await settled();
  expect(gate.openPageDialogs()).toBe(1);
  await clock.advance(1200);
  choose('/tmp/a');
  expect(await saving).toEqual({ canceled: false, filePath: '/tmp/a' });

  host.reply('dialog.open', () => {
    throw new Error('/home/dana');
  });
  await expect(pageDesktop.dialogs.showOpenDialog({})).rejects.toThrow();
  expect(gate.openPageDialogs()).toBe(0);
  expect(log).toEqual([
    'local-shell dialog save: opened (window shown=yes minimized=no focused=yes)',
    'local-shell dialog save: chosen after 1200 ms',
    'local-shell dialog open: opened (no window)',
    'local-shell dialog open: failed after 0 ms (Error)',
  ]);
});

it('answers as ever when no line can be written', async () => {
  const { desktop, host } = await testDesktop();
  const { pageDesktop, gate } = testPageDesktop(desktop, {
    log() {
      throw new Error('The disk is full.');
    },
  });
  host.reply('dialog.save', () => '/tmp/a');
  expect(await pageDesktop.dialogs.showSaveDialog({})).toMatchObject({ filePath: '/tmp/a' });
  expect(gate.openPageDialogs()).toBe(0);
  pageDesktop.channels.answer(files.saveFile, () => ({ saved: true }));
  const { page } = pageDesktop.windows.create({ width: 10, height: 10, page: OTHER });
  expect(await host.from(page).request(files.saveFile.channel)).toEqual({ saved: true });
});

it.each(['the gate', 'its asker'])('closes an open question when %s says so', async who => {
  const { pageDesktop, gate, host } = await rig();
  let answer = (_answer: { button: number; checked: boolean }) => {};
  host.reply('dialog.message', () => new Promise(resolve => (answer = resolve)));
  host.reply('dialog.close', () => {
    answer({ button: -1, checked: false });
    return null;
  });
  const asker = new AbortController();
  const { signal } = asker;
  const box = pageDesktop.dialogs.showMessageBox({ message: 'Open?', cancelId: 7, signal });
  await settled();
  if (who === 'the gate') gate.abortLocalMessageBoxes();
  else asker.abort();
  expect(await box).toMatchObject({ response: 7 });
});

it('closes an open file dialog as a lock begins, which would wait for it', async () => {
  const { pageDesktop, gate, host } = await rig();
  let choose = (_path: string | null) => {};
  host.reply('dialog.save', () => new Promise(resolve => (choose = resolve)));
  host.reply('dialog.close', () => {
    choose(null);
    return null;
  });
  const saving = pageDesktop.dialogs.showSaveDialog({});
  await settled();
  gate.beginLockPhaseZero();
  expect(await saving).toMatchObject({ canceled: true });
  expect(gate.openPageDialogs()).toBe(0);
});

it('remembers of what it wrote to the clipboard only what tells it apart', async () => {
  const { pageDesktop, gate, host } = await rig();
  const digest = (text: string) => createHash('sha256').update(text).digest('hex');
  const items = [
    { type: 'text/plain', text: 'a' },
    { type: 'text/html', text: '<b>שלום</b>' },
  ];
  await pageDesktop.clipboard.write(items);
  expect(host.asked('clipboard.write')).toEqual([{ items }]);
  expect(gate.lastOwnClipboardWrite()?.formats).toEqual(
    new Map(items.map(({ type, text }) => [type, digest(text)])),
  );
});

it('starts no other program during a lock, and says so as a failure', async () => {
  const told = vi.spyOn(console, 'error').mockReturnValue();
  const { pageDesktop, setEpoch, host } = await rig();
  const { outside } = pageDesktop;
  setEpoch(null);
  const error = 'LOCAL_PROGRAM_LAUNCH_REFUSED';
  await expect(outside.openAddress('https://example.org/')).rejects.toThrow(error);
  expect(await outside.openFile('/tmp/a.pdf')).toBe(error);
  outside.showInFolder('/tmp/a.pdf');
  expect(host.order().filter(op => op.startsWith('outside.'))).toEqual([]);
  expect(told.mock.calls.map(([line]) => line)).toEqual(
    ['openExternal', 'openPath', 'showItemInFolder'].map(
      call => `local-shell ${call} refused: ${error}`,
    ),
  );
  setEpoch(2);
  expect(await outside.openFile('/tmp/a.pdf')).toBe('');
});

it('starts no Office program while the workspace is covered', () => {
  const { gate } = openGate();
  const accepted = { accepted: true, completion: Promise.resolve() } as const;
  const launcher = {
    launchOfficeUri: () => accepted,
    launchOfficeUriFireAndForget: () => true,
  };
  const office = gatedOfficeLaunchers({ launcher, gate, log: () => {} });
  const launch = () => [
    office.launchOfficeUri('ms-word:a'),
    office.launchOfficeUriFireAndForget('ms-word:a'),
  ];
  expect(launch()).toEqual([accepted, true]);
  gate.beginCoverMode();
  expect(launch()).toEqual([{ accepted: false, reason: 'workspace-covered-or-locked' }, false]);
});

it("ignores a test's switches in an installed program", async () => {
  const { desktop } = await testDesktop();
  vi.stubEnv('DESKTOP_E2E_DISABLE_IDLE_LOCK', '1');
  const read = (packaged: boolean) => {
    const application = { ...desktop.application, packaged };
    const { pageDesktop } = testPageDesktop({ ...desktop, application });
    return pageDesktop.variable('DESKTOP_E2E_DISABLE_IDLE_LOCK');
  };
  expect([read(false), read(true)]).toEqual(['1', undefined]);
  vi.unstubAllEnvs();
});
