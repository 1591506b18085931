/*
 * Runs the backup and restore flows on a test desktop whose dialogs give prepared answers. The
 * choices of a test settle what the dialogs return and what the application says about the file;
 * the calls that reach the application are gathered in `done`, while the host remembers which
 * dialogs were asked for. A backup goes from the save dialog to a check of the name and then to
 * the writing. A restore goes from the open dialog to an inspection and a question, and only then
 * replaces anything. A lock ends a flow that is waiting in a dialog.
 */
import { expect, it } from 'vitest';
import { backupFileName, backupFlows } from '../../../../src/main/local/menus/backup-flows.ts';
import { applicationState } from '../../../support/application-state.ts';
import { testDesktop } from '../../../support/desktop.ts';

const FILE = '/chosen/backup.kelvora-backup';

interface Choices {
  /** Nobody has signed in on this computer yet. */
  readonly first?: boolean;
  /** Somebody had a workspace here all the same. */
  readonly refusal?: 'LOCAL_RESTORE_TARGET_NOT_EMPTY';
  /**
   * Whether the workspace is open; without it both flows end before a dialog, except for a first
   * restore.
   */
  readonly open?: boolean;
  /**
   * The application refuses the chosen path for a backup.
   */
  readonly taken?: boolean;
  /**
   * Whether the inspection accepts the chosen file; otherwise it gives a code that is shown as the
   * result.
   */
  readonly restorable?: boolean;
  /**
   * The index of the pressed button: 0 confirms the restore, 1 does not.
   */
  readonly button?: number;
  /**
   * null is a dialog closed without a choice, while leaving it out means FILE.
   */
  readonly path?: string | null;
}

async function rig({
  first = false,
  refusal,
  open = true,
  taken = false,
  restorable = true,
  button = 0,
  path = FILE,
}: Choices) {
  const { desktop, host } = await testDesktop();
  const window = desktop.windows.create({ width: 400, height: 300 });
  const done: unknown[][] = [];
  const lock = new AbortController();
  const note =
    (name: string) =>
    async (...values: unknown[]) =>
      void done.push([name, ...values]);
  // Saving and opening answer with the same path, which lets one test back up and then restore.
  host.reply('dialog.save', () => path);
  host.reply('dialog.open', () => path);
  host.reply('dialog.message', () => ({ button, checked: false }));
  const flows = backupFlows({
    application: {
      current: () => applicationState({ language: 'en' }),
      workspaceOpen: () => open,
      firstRestoreOffered: () => first,
      firstRestoreRefusal: () => refusal ?? null,
      backupRefusal: async () => (taken ? 'LOCAL_X' : null),
      backUp: note('backUp'),
      restore: note('restore'),
      // Noon UTC falls on 3 March in time zones from twelve hours behind to almost twelve ahead,
      // so the day checked below seldom depends on where the test runs.
      inspectBackup: async () => ({
        restorable,
        code: restorable ? null : 'LOCAL_X',
        madeAt: Date.UTC(2026, 2, 3, 12),
      }),
      showResult: note('showResult'),
    },
    desktop,
    lockSignal: () => lock.signal,
    windowInSight: () => window,
    now: () => new Date(2026, 2, 3, 9, 5),
  });
  return { flows, done, host, lock, window };
}

it.each<[string, Choices, unknown[][]]>([
  ['to the chosen file', {}, [['backUp', FILE]]],
  ['nothing without a file', { path: null }, []],
  [
    'nothing under a taken name, and says so',
    { taken: true },
    [['showResult', 'backup', 'LOCAL_X']],
  ],
  ['nothing while the workspace is locked', { open: false }, []],
])('backs up %s', async (_, options, expected) => {
  const { flows, done, host, window } = await rig(options);
  await flows.backUp();
  expect(done).toEqual(expected);
  // Above the window in sight: else that would hide it at the next click.
  const asked = options.open === false ? [] : [expect.objectContaining({ window: window.id })];
  // A locked workspace must not even lead to a dialog. In the other rows it was asked for exactly
  // once.
  expect(host.asked('dialog.save')).toEqual(asked);
});

it.each<[string, Choices, unknown[][]]>([
  ['the chosen file once it is confirmed', {}, [['restore', FILE]]],
  ['nothing when it is not confirmed', { button: 1 }, []],
  [
    'nothing from a file that does not fit, and says why',
    { restorable: false },
    [['showResult', 'restore', 'LOCAL_X']],
  ],
  ['nothing while the workspace is locked', { open: false }, []],
  ['the first workspace of a computer', { first: true, open: false }, [['restore', FILE]]],
])('restores %s', async (_, options, expected) => {
  const { flows, done, host, window } = await rig(options);
  await flows.restore();
  expect(done).toEqual(expected);
  // The question, too, has to stand above the window in sight.
  for (const { window: above } of host.asked('dialog.message')) expect(above).toBe(window.id);
});

it('refuses before a file is chosen where a workspace was set up before', async () => {
  const refusal = 'LOCAL_RESTORE_TARGET_NOT_EMPTY';
  // With a first restore on offer the closed workspace is no obstacle, so it is the refusal that
  // ends the flow here.
  const { flows, done, host } = await rig({ first: true, refusal, open: false });
  await flows.restore();
  expect(done).toEqual([['showResult', 'restore', refusal]]);
  expect(host.asked('dialog.open')).toEqual([]);
});

it('begins where the last backup went, and tells the day of the chosen one', async () => {
  const { flows, host } = await rig({});
  // The order matters: the backup goes to a file in /chosen, and the restore after it opens its
  // dialog in that folder.
  await flows.backUp();
  await flows.restore();
  expect(host.asked('dialog.open')).toMatchObject([{ path: '/chosen' }]);
  expect(host.asked('dialog.message')[0]?.detail).toContain('Mar 3, 2026');
});

it('names the chosen backup without characters that reverse its name', async () => {
  // U+202E makes the text after it run from right to left on screen, so a file could pass for
  // another one in the question. It is taken out of the shown name and the other letters stay as
  // they are.
  const { flows, host } = await rig({ path: '/chosen/mine\u202epukcab-arovlek' });
  await flows.restore();
  expect(host.asked('dialog.message')[0]?.detail).toContain('minepukcab-arovlek');
});

it('leaves no dialog open beside the lock screen', async () => {
  const { flows, done, host, lock } = await rig({});
  // The save dialog stays open until `close` is called, which ends it as if nothing had been
  // chosen.
  let close = () => {};
  host.reply('dialog.save', () => new Promise(resolve => (close = () => resolve(null))));
  host.reply('dialog.close', () => {
    close();
    return null;
  });
  const asked = flows.backUp();
  // The lock has to strike while the dialog is open, so the test first waits until it was asked
  // for.
  await expect.poll(() => host.asked('dialog.save')).toHaveLength(1);
  // The abort makes the flow ask the host to close the dialog; without that, `asked` would never
  // end.
  lock.abort();
  await asked;
  expect(done).toEqual([]);
});

it('names a backup by its local time', () => {
  // Months count from 0 in Date, so 2 is March. Hour and minute are padded to two digits each:
  // 9:05 becomes 0905.
  expect(backupFileName(new Date(2026, 2, 3, 9, 5))).toBe(
    'Kelvora-backup-2026-03-03-0905.kelvora-backup',
  );
});
