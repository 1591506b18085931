import { describe, expect, it, vi } from 'vitest';
import { clearLocalBrowsingData } from '../../../src/main/web-safety/clear-browsing-data.ts';
import {
  type LocalShellCallPorts,
  registerLocalShellIpc,
} from '../../../src/main/workspace-calls/register-local-shell-ipc.ts';
import { testDesktop } from '../../support/desktop.ts';
import { settled } from '../../support/manual-clock.ts';
import { pageGround } from '../../support/page-ground.ts';

const REFUSED = { ok: false, code: 'LOCAL_SHELL_CALL_REFUSED' };
const NOT_AVAILABLE = { ok: false, code: 'LOCAL_SHELL_NOT_AVAILABLE' };
const BUSY = { ok: false, code: 'LOCAL_SHELL_BUSY' };
const FAILED = { ok: false, code: 'LOCAL_SHELL_FAILED' };

/** A backup goes on until the promise that is given for it ends. */
async function workspacePage({
  backup,
  ...ports
}: Partial<LocalShellCallPorts> & { readonly backup?: Promise<void> } = {}) {
  const made = await pageGround();
  const { desktop, log } = made.ground;
  const order: string[] = [];
  // Notes the name when the port is called, so that `order` shows what ran and in which sequence.
  const does = (name: string) => async () => void order.push(name);
  const application = {
    lockNow: does('lock'),
    async backUp() {
      // Noted before the wait, so a backup still under way is already in `order`.
      order.push('back up');
      await backup;
    },
    restore: does('restore'),
    checkBackup: async () => ({ restorable: false, code: 'LOCAL_RESTORE_FAILED', madeAt: null }),
  };
  // Ports given by a test come last and replace the defaults; those that are neither given nor set
  // here stay absent, which the page hears as not available.
  const remove = registerLocalShellIpc({
    desktop,
    application,
    chooseBackupDestination: async () => '/backup',
    chooseBackupToRestore: async () => '/backup',
    openAccount: () => true,
    clearBrowsingData: async () => ({ partitions: 3 }),
    log,
    ...ports,
  });
  const ask = (name: string, ...values: unknown[]) =>
    made.page.request(`local-shell:${name}`, ...values);
  // `frame` belongs to the same page but is not its top frame, which is enough to be refused.
  return { ...made, order, remove, ask, frame: made.host.from(made.main.page, { top: false }) };
}

describe('a call of the workspace page', () => {
  it('is refused to every other frame', async () => {
    const { frame, page, order, remove } = await workspacePage();
    for (const name of ['lock', 'backup-start', 'open-account', 'offers']) {
      expect(await frame.request(`local-shell:${name}`)).toEqual(REFUSED);
    }
    expect(order).toEqual([]);
    // Once removed, the calls have no handler left and the request is rejected, where a refusal
    // would be an ordinary answer.
    remove();
    await expect(page.request('local-shell:lock')).rejects.toThrow();
  });

  it('hears what this edition does not offer, and never why something failed', async () => {
    // A port that returns `false` counts as not available, just like an absent one. The message of
    // the thrown error holds a path, which must reach neither the page nor the log.
    const { ask, log } = await workspacePage({
      openAccount: () => false,
      clearBrowsingData: async () => Promise.reject(new RangeError('/home/dana')),
    });
    const names = [
      'sign-out',
      'quit',
      'open-account',
      'backup-estimate',
      'backup-restore',
      'offers',
    ] as const;
    for (const name of [...names, 'lock-when-idle-read', 'mail-after-sign-in-decline'] as const) {
      expect([name, await ask(name)]).toEqual([name, NOT_AVAILABLE]);
    }
    expect(await ask('clear-browsing-data')).toEqual(FAILED);
    // The log keeps the call and the name of the error, and leaves its message out.
    expect(log.at(-1)).toBe('local-shell local-shell:clear-browsing-data failed: RangeError');
  });

  it('is answered before the quit asks anybody', async () => {
    const quit = vi.fn();
    const { ask } = await workspacePage({ quit });
    // Counts the calls at the moment the answer arrives: 0 shows that the quit waits until the
    // page has been answered.
    const answer = ask('quit').then(value => [value, quit.mock.calls.length]);
    expect(await answer).toEqual([{ ok: true }, 0]);
    await settled();
    expect(quit).toHaveBeenCalledOnce();
  });
});

describe('a backup from the page', () => {
  it('begins once the page has its answer, and only one at a time', async () => {
    let end = () => {};
    const { ask, order } = await workspacePage({
      backup: new Promise(resolve => {
        end = resolve;
      }),
      chooseConfirmedBackupToRestore: async () => ({ kind: 'confirmed', path: '/backup' }),
    });
    // Both ask where to while none runs yet.
    expect(await Promise.all([ask('backup-start'), ask('backup-start')])).toEqual([
      { ok: true },
      BUSY,
    ]);
    await settled();
    // The second start has lost to the first, so `back up` stands there once; a restore is kept
    // out by the same running backup.
    expect([await ask('backup-restore'), order]).toEqual([BUSY, ['back up']]);
    // Ending the backup has to free the place again, or the restore below would still be told it
    // is busy.
    end();
    await settled();
    expect(await ask('backup-restore')).toEqual({ ok: true });
  });

  it.each([
    [{ kind: 'cancelled' } as const, { ok: false, code: 'LOCAL_SHELL_CANCELLED' }],
    [{ kind: 'refused' } as const, FAILED],
  ])('restores nothing after %j', async (chosen, answer) => {
    const { ask, order } = await workspacePage({
      chooseConfirmedBackupToRestore: async () => chosen,
    });
    // Both outcomes leave `order` empty: a cancelled choice has a code of its own, a refused one
    // is told as a plain failure.
    expect([await ask('backup-restore'), order]).toEqual([answer, []]);
  });

  it('is checked from the moment in which the person has chosen one', async () => {
    // Replaced when the port is called, which is why the test settles before it uses `choose`.
    let choose = (_path: string) => {};
    const { ask, told } = await workspacePage({
      chooseBackupToRestore: () =>
        new Promise(resolve => {
          choose = resolve;
        }),
    });
    const asked = ask('backup-inspect');
    await settled();
    // While the person is still choosing, the page hears of no progress; the first message comes
    // after the choice.
    expect(told()).toEqual([]);
    choose('/backup');
    expect(await asked).toEqual({
      ok: true,
      restorable: false,
      code: 'LOCAL_RESTORE_FAILED',
      madeAt: null,
    });
    expect(told()).toMatchObject([{ channel: 'local-shell:backup-progress' }]);
  });
});

describe('the time after which the workspace locks', () => {
  it('is one of those offered, or never', async () => {
    // 20 is not among the choices, so the page reads `null` for it instead of a time it cannot
    // offer.
    let minutes: number | null = 20;
    const { ask } = await workspacePage({
      lockWhenIdle: {
        choices: [15, 30, 30, 0, 60, 1441],
        current: () => minutes,
        async choose(next) {
          minutes = next;
        },
      },
    });
    // What is left of 15, 30, 30, 0, 60 and 1441: the repeated 30 goes, and so do 0 and 1441 as
    // out of range.
    const choices = [15, 30, 60];
    expect(await ask('lock-when-idle-read')).toEqual({ ok: true, minutes: null, choices });
    expect(await ask('lock-when-idle-choose', 30)).toEqual({ ok: true, minutes: 30, choices });
    // Not offered, a fraction, a text, no value, one value too many, and `undefined`, which must
    // not pass for the `null` that means never. The 30 chosen before has to survive them all.
    for (const values of [[20], [15.5], ['15'], [], [15, 15], [undefined]]) {
      expect(await ask('lock-when-idle-choose', ...values)).toEqual(FAILED);
    }
    expect(minutes).toBe(30);
    expect(await ask('lock-when-idle-choose', null)).toEqual({ ok: true, minutes: null, choices });
  });
});

it.each([
  [{ provider: 'google', shownAddress: 'da•••@example.org', more: 1 }, true],
  [{ provider: 'other', shownAddress: 'da•••@example.org' }, false],
  [{ provider: 'google', shownAddress: 'dana@example.org' }, false],
  [null, false],
])('offers a mailbox only under its masked address: %j', async (offer, isShown) => {
  const { ask } = await workspacePage({ mailAfterSignIn: { offer: () => offer, decline() {} } });
  // `more` is a field the page must not receive. Spreading a `null` offer adds nothing, so that
  // case can be taken apart like the others.
  const { more: _, ...shown } = { more: 0, ...offer };
  expect(await ask('mail-after-sign-in-read')).toEqual({ ok: true, offer: isShown ? shown : null });
});

it('takes the language and what the page records only from the page itself', async () => {
  const idleLock = { report: vi.fn(), outcome: vi.fn() };
  const recordWorkspaceLanguage = vi.fn(async () => {});
  const { page, frame, main, log } = await workspacePage({ idleLock, recordWorkspaceLanguage });
  // The frame goes first and has both messages refused; the same two from the page take effect.
  // That explains the single call of each port and the first two lines of the log.
  for (const sender of [frame, page]) {
    sender.send('local-shell:idle-lock-report', { kinds: [] });
    sender.send('local-shell:set-shell-language', 'ar');
  }
  // Sent by the right page, but not a language that is accepted, so it is logged under another
  // code and not recorded.
  page.send('local-shell:set-shell-language', 'fr');
  expect(idleLock.report.mock.calls).toEqual([[{ kinds: [] }, main.page]]);
  expect(recordWorkspaceLanguage.mock.calls).toEqual([['ar']]);
  expect(log).toEqual([
    'local-shell idle-lock report ignored: LOCAL_SHELL_CALL_REFUSED',
    'local-shell set-shell-language ignored: LOCAL_SHELL_CALL_REFUSED',
    'local-shell set-shell-language ignored: LOCAL_SHELL_LANGUAGE_REFUSED',
  ]);
});

it('clears the browsers inside the workspace, and counts what was cleared whole', async () => {
  const { desktop, host } = await testDesktop();
  const partitions = {
    listAllUserPartitions: () => ['persist:browser', 'persist:mine', 'kelvora'],
  };
  const closeBrowserViews = vi.fn();
  const typed = { clear: vi.fn() };
  // Lets the first clearing fail and the later ones through, to show that one session in use does
  // not stop the rest.
  let failing = true;
  host.reply('session.clear', () => {
    if (!failing) return false;
    failing = false;
    throw new Error('in use');
  });
  const cleared = await clearLocalBrowsingData({
    sessions: desktop.sessions,
    partitions,
    typed,
    closeBrowserViews,
  });
  // Three partitions are listed and four sessions asked, one besides the list: 3 cleared whole
  // plus 1 left make 4.
  expect(cleared).toEqual({ partitions: 3, left: 1 });
  expect(host.asked('session.clear')).toHaveLength(4);
  // Of all the clearing steps the one for cookies has to come first.
  expect(host.order().find(name => name.endsWith('.clear'))).toBe('cookies.clear');
  expect(closeBrowserViews).toHaveBeenCalledOnce();
  expect(typed.clear).toHaveBeenCalledOnce();
});
