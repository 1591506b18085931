import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import {
  freshServiceState,
  withState,
  writeServiceState,
} from '../../../../src/main/local/updates/service/service-state.ts';
import { parseVersion } from '../../../../src/main/local/updates/signed/version.ts';
import type { CommandRow, MenuRow } from '../../../../src/platform/menus.ts';
import { HOSTED_STATEMENT_CHANNEL } from '../../../../src/shared/contracts/hosted-statement.ts';
import { KELVORA_LOCAL } from '../../../../src/shared/contracts/page-bridge/local-shell-bridge.ts';
import { systemClock } from '../../../../src/shared/timers.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';
import {
  beginProgram,
  PIN,
  type WholeProgram,
  wholeProgram,
} from '../../../support/whole-program.ts';
import { INSTALLER_FILE } from '../updates/following-computer.ts';
import { playedUpdates } from '../updates/played-updates.ts';

/** So long the end of the program waits for an installer. */
const INSTALLER_DEADLINE_MS = 45_000;

/** The first start of 1.1.0, which the program installed itself. */
async function justUpdated() {
  const before = await temporaryFolder();
  const pending = { version: '1.1.0', file: INSTALLER_FILE, validUntilMs: 0, readyAtMs: 0 };
  await writeServiceState(
    join(before, 'local/updates'),
    withState(freshServiceState('1.0.0', 0), { pending: { ...pending, notes: null } }),
  );
  const updates = await playedUpdates(async () => {});
  return { before, updates: { ...updates, installed: parseVersion('1.1.0', 'installed') } };
}

function rowIn(rows: readonly MenuRow[] | null | undefined, id: string): CommandRow {
  const all = (some: readonly MenuRow[]): readonly CommandRow[] =>
    some.flatMap(row =>
      'label' in row && !('role' in row) ? [row, ...all(row.submenu ?? [])] : [],
    );
  const found = all(rows ?? []).find(row => row.id === id);
  if (found === undefined) throw new Error(`No row ${id}.`);
  return found;
}

test('the program is quit over everything that stands in the way', async () => {
  const run = await wholeProgram(await justUpdated());
  const { application, host, workspace, press, shows, log } = run;
  await run.openWorkspace();
  await expect.poll(() => log).toContain('update: told updated');

  const asked = { audience: 'sagemoor', windowJkt: 'j'.repeat(43), requestId: null };
  const vouched = run.fromWorkspace().request(HOSTED_STATEMENT_CHANNEL, asked);
  expect(await vouched).toMatchObject({ ok: true });

  // The open workspace follows the language that a card above it was given.
  const loads = host.asked('page.load').length;
  application.chooseLanguage('he');
  await expect.poll(() => host.asked('page.load').length).toBe(loads + 1);
  expect(host.asked('cookies.set').at(-1)?.cookie.value).toBe('he');

  // Its window goes, the program stays and says so once, and the person finds it again.
  for (const _ of ['first', 'second']) {
    workspace()?.close();
    await expect.poll(workspace).toBeNull();
    host.fire('app.recalled', {});
    await expect.poll(workspace).not.toBeNull();
  }
  expect(host.asked('notification.show')).toHaveLength(2);

  // Closed where no icon could bring it back, it only steps aside.
  host.reply('tray.has-place', () => false);
  workspace()?.close();
  await expect.poll(() => workspace()?.isMinimized()).toBe(true);
  expect(application.current().access?.state).toBe('unlocked');

  await run.fromWorkspace().request(KELVORA_LOCAL.lockWhenIdle.choose.channel, 15);
  // A lock that the person asks for leaves the recording running behind its card.
  run.fromWorkspace().send(KELVORA_LOCAL.idleLock.report.channel, { kinds: ['dictation'] });
  const openMenu = run.desktop.menus.applicationMenu();
  await application.lockNow();
  await shows('covered');
  expect([workspace(), application.current().access?.state]).toEqual([null, 'unlocked']);
  // Whoever finds the card puts off no later lock.
  expect(rowIn(openMenu, 'idle-lock-never').enabled).toBe(true);
  rowIn(openMenu, 'idle-lock-never').click?.();
  const cardMenu = run.desktop.menus.applicationMenu();
  const times = ['never', '15', '30'].map(time => rowIn(cardMenu, `idle-lock-${time}`).enabled);
  expect(times).toEqual([false, true, false]);
  await press('uncover', PIN);
  await expect.poll(workspace).not.toBeNull();
  const { read } = KELVORA_LOCAL.lockWhenIdle;
  expect(await run.fromWorkspace().request(read.channel)).toMatchObject({ minutes: 15 });

  // The recording is kept, and with it the program.
  application.quit();
  await shows('question');
  // Its window goes with the answer.
  void press('answerQuestion', 'no');
  await expect.poll(run.screen).toBeNull();
  expect([run.exits, run.isMarked()]).toEqual([[], false]);

  // A page that refuses to go calls the quit off, and the workspace comes back.
  run.fromWorkspace().send(KELVORA_LOCAL.idleLock.report.channel, { kinds: [] });
  host.reply('page.ask-to-close', () => false);
  application.quit();
  await expect.poll(run.isMarked).toBe(true);
  await expect.poll(run.isMarked).toBe(false);
  await expect.poll(workspace).not.toBeNull();
  expect(log).toContain('the quit did not go on; Kelvora stays open: LOCAL_QUIT_NOT_FINISHED');

  // A backup that is being written ends with the program, once the person has let it go.
  host.reply('page.ask-to-close', () => true);
  const stopHearing = application.onState(({ operation }) => {
    if (operation?.step !== 'database') return;
    stopHearing();
    application.quit();
    void press('answerQuestion', 'yes');
  });
  void application.backUp(join(await temporaryFolder(), 'mine.kelvora-backup'));
  await expect.poll(() => run.exits).toEqual([0]);
  expect([log.includes('stopped'), run.isMarked()]).toEqual([true, true]);
});

test.each<{ why: string; end: (run: WholeProgram) => void; installs?: true; code?: number }>([
  {
    why: 'the person quits, and the installer hangs',
    installs: true,
    end: ({ application }) => application.quit(),
  },
  {
    why: "the computer's session ends",
    async end({ host, signals, log }) {
      host.fire('presence.power', { what: 'shutdown' });
      await expect.poll(() => log).toContain('stopped');
      // By then the computer ends whoever is still there.
      signals.get('SIGTERM')?.();
    },
  },
  {
    why: 'a terminal ends it',
    end: ({ signals }) => signals.get('SIGINT')?.(),
  },
  {
    why: 'the window host is gone',
    code: 1,
    end: ({ host }) => host.lose('ended'),
  },
])('the program ends in order when $why', async ({ end, installs, code = 0 }) => {
  const started: string[] = [];
  let passDeadline = () => {};
  const run = await wholeProgram({
    clock: {
      ...systemClock,
      after(ms, run) {
        if (ms !== INSTALLER_DEADLINE_MS) return systemClock.after(ms, run);
        passDeadline = run;
        return () => {};
      },
    },
    updates: await playedUpdates((_, mode) => {
      started.push(mode);
      passDeadline();
      return new Promise(() => {});
    }),
  });
  // Its card goes soon: only the first program in a process gets as far as a session of its own.
  await expect.poll(() => run.log).toContain('a recovery key is shown');
  await expect.poll(() => run.log).toContain('update: ready (downloaded and checked)');
  await end(run);
  await expect.poll(() => run.exits).toEqual([code]);
  expect(started).toEqual(installs ? ['at-quit'] : []);
  expect([run.log.filter(line => line === 'stopped'), run.isMarked()]).toEqual([['stopped'], true]);
});

test('a new version is installed when the person restarts for it, else at the next start', async () => {
  const started: string[] = [];
  const updates = await playedUpdates(async (_, mode) => void started.push(mode));
  const ready = 'update: ready (downloaded and checked)';

  const restarted = await wholeProgram({ updates });
  await expect.poll(() => restarted.log).toContain(ready);
  restarted.host.reply('menu.popup', ({ items }) => {
    const [, row] = items;
    expect(row).toMatchObject({ kind: 'item', label: 'Restart to update Kelvora' });
    if (row?.kind === 'item') restarted.host.fire('menu.chosen', { item: row.item });
    return null;
  });
  // The icon near the clock may be what shows the last notice.
  const iconsGone: number[] = [];
  restarted.host.reply('notification.show', () => {
    iconsGone.push(restarted.host.asked('tray.destroy').length);
    return null;
  });
  restarted.host.fire('tray.pressed', { tray: 1, button: 'right' });
  await expect.poll(() => restarted.exits).toEqual([0]);
  expect([started, iconsGone]).toEqual([['restart'], [0]]);
  expect(restarted.host.asked('tray.destroy')).toHaveLength(1);

  const ended = await wholeProgram({ updates });
  await expect.poll(() => ended.log).toContain(ready);
  ended.signals.get('SIGTERM')?.();
  await expect.poll(() => ended.exits).toEqual([0]);
  const next = await beginProgram({ updates, before: ended.folder });
  onTestFinished(next.front.close);
  expect(await next.composed).toBeNull();
  expect([next.exits, started]).toEqual([[0], ['restart', 'at-start']]);
});

test('a program that is closed at its first card starts nothing', async () => {
  const { desktop, exits, front, composed } = await beginProgram();
  onTestFinished(front.close);
  await expect.poll(() => desktop.windows.all()).toHaveLength(1);
  desktop.windows.all()[0]?.close();
  expect(await composed).toBeNull();
  await expect.poll(() => exits).toEqual([0]);
});
