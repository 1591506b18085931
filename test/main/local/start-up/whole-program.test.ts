import { existsSync } from 'node:fs';
import { cp } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createLocalFront } from '../../../../src/main/local/front/local-front.ts';
import { LOCAL_DEFAULT_ROUTES } from '../../../../src/main/local/front/prepare-local-shell.ts';
import {
  ENDING_MARK_FILE,
  endingPorts,
} from '../../../../src/main/local/quit/local-ending-mark.ts';
import { createQuitRoad, type QuitRoadOptions } from '../../../../src/main/local/quit/quit-road.ts';
import { composeShell } from '../../../../src/main/local/start-up/compose-shell.ts';
import type { ShellPorts } from '../../../../src/main/local/start-up/shell-ground.ts';
import {
  freshServiceState,
  withState,
  writeServiceState,
} from '../../../../src/main/local/updates/service/service-state.ts';
import { parseVersion } from '../../../../src/main/local/updates/signed/version.ts';
import { HOSTED_STATEMENT_CHANNEL } from '../../../../src/shared/contracts/hosted-statement.ts';
import {
  LOCAL_SHELL_CHANNELS,
  LOCAL_SHELL_MESSAGES,
} from '../../../../src/shared/contracts/local-shell-contract.ts';
import {
  type LocalWindowView,
  WINDOW_CHANNEL_PREFIX,
  WINDOW_VIEW_CHANNEL,
  type WindowAction,
} from '../../../../src/shared/contracts/local-window-contract.ts';
import { WORK_GUARD_CHANNELS } from '../../../../src/shared/contracts/workspace-page-channels.ts';
import { systemClock } from '../../../../src/shared/timers.ts';
import { accountClientAt } from '../../../support/account-client.ts';
import { ADA, accountServiceForTest } from '../../../support/account-service.ts';
import { testDesktop } from '../../../support/desktop.ts';
import { SHIPPED_LAYOUT } from '../../../support/shipped.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';
import { INSTALLER_FILE } from '../updates/following-computer.ts';
import { playedUpdates } from '../updates/played-updates.ts';

const PIN = '481516';
/** So long the end of the program waits for an installer. */
const INSTALLER_DEADLINE_MS = 45_000;

interface BeginOptions extends Partial<QuitRoadOptions & ShellPorts> {
  /** The profile of an earlier run, whose updates are still there. */
  readonly before?: string;
}

/** The program begins, with its true local programs; only the window host is played. */
async function begin({ clock, updates, before }: BeginOptions = {}) {
  const { desktop, host, exits, folder } = await testDesktop({ ready: false });
  desktop.application.on('all-windows-closed', () => {});
  desktop.application.requestLock();
  host.fire('presence.input', { idleSeconds: 0 });
  const log: string[] = [];
  const signals = new Map<string, () => void>();
  const profile = { userData: folder, logs: join(folder, 'logs') };
  const [kept, taken] = [before, folder].map(from => from && join(from, 'local/updates'));
  if (kept && taken) await cp(kept, taken, { recursive: true });
  const quitRoad = createQuitRoad(desktop, {
    folder,
    ending: endingPorts(folder),
    process: { on: (name, listener) => signals.set(name, listener) },
    clock,
    log: line => log.push(line),
  });
  const front = createLocalFront({ routes: LOCAL_DEFAULT_ROUTES });
  await front.listen();
  const service = await accountServiceForTest();
  const composed = composeShell({
    desktop,
    profile,
    quitRoad,
    config: {
      development: true,
      layout: SHIPPED_LAYOUT,
      profile,
      account: { serviceOrigin: service.service.origin },
      allowLoopbackHttp: true,
      language: 'en',
    },
    prepared: { front },
    preparedError: null,
    startedAtMs: Date.now(),
    programFile: '',
    updates,
    createAccountClient: options =>
      accountClientAt(service, { person: { ...ADA, way: 'google' } }, options),
    log: quitRoad.log,
  });
  return { desktop, host, exits, folder, log, signals, front, composed };
}

type Program = Awaited<ReturnType<typeof program>>;

/** What the person sees of the program, and what they do. */
async function program(options?: Parameters<typeof begin>[0]) {
  const { desktop, host, exits, folder, log, signals, composed } = await begin(options);
  const application = await composed;
  if (application === null) throw new Error('Nobody closed the program.');
  onTestFinished(application.shutdown);
  void application.start();

  // The workspace's page has nothing that could be lost.
  host.reply('page.say', ({ page: id }) => {
    const page = desktop.pages.all().find(made => made.id === id);
    const said = page && host.sentTo(page).at(-1);
    if (page && said?.channel === WORK_GUARD_CHANNELS.check) {
      host.from(page).send(WORK_GUARD_CHANNELS.result, said.values[0], true);
    }
    return null;
  });

  const windows = () => desktop.windows.all().filter(window => window.isVisible());
  const cardWindow = () => windows().find(({ page }) => page.url().endsWith('local-window.html'));
  const workspace = () => windows().find(({ page }) => page.url().endsWith('/desktop')) ?? null;

  /** The card that the person has before them. */
  function card(): LocalWindowView | null {
    const window = cardWindow();
    const sent = window ? host.sentTo(window.page) : [];
    const last = sent.findLast(({ channel }) => channel === WINDOW_VIEW_CHANNEL);
    return (last?.values[0] as LocalWindowView | null | undefined) ?? null;
  }
  return {
    ...{ desktop, host, exits, folder, log, signals, application, workspace },
    isMarked: () => existsSync(join(folder, ENDING_MARK_FILE)),
    screen: () => card()?.screen ?? null,
    async shows(screen: LocalWindowView['screen']) {
      await expect.poll(() => card()?.screen).toBe(screen);
    },
    async press(action: WindowAction, ...values: unknown[]) {
      const window = cardWindow();
      if (!window) throw new Error('No card is on the screen.');
      return host.from(window.page).request(WINDOW_CHANNEL_PREFIX + action, ...values);
    },
    fromWorkspace() {
      const window = workspace();
      if (!window) throw new Error('The workspace is not on the screen.');
      return host.from(window.page);
    },
  };
}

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

test('the program is quit over everything that stands in the way', async () => {
  const run = await program(await justUpdated());
  const { application, host, workspace, press, shows, log } = run;
  await shows('recovery-key');
  await application.acknowledgeRecoveryKey();
  await shows('documents');
  await press('acceptDocuments', { adult: true, accepted: true });
  await shows('first-run');
  await press('signIn', 'google');
  await shows('confirm-account');
  await press('confirmAccount');
  await shows('pin-setup');
  await press('setPin', PIN);
  await expect.poll(workspace).not.toBeNull();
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

  await run.fromWorkspace().request(LOCAL_SHELL_CHANNELS.lockWhenIdleChoose, 15);
  // A lock that the person asks for leaves the recording running behind its card.
  run.fromWorkspace().send(LOCAL_SHELL_MESSAGES.idleLockReport, { kinds: ['dictation'] });
  await application.lockNow();
  await shows('covered');
  expect([workspace(), application.current().access?.state]).toEqual([null, 'unlocked']);
  await press('uncover', PIN);
  await expect.poll(workspace).not.toBeNull();

  // The recording is kept, and with it the program.
  application.quit();
  await shows('question');
  // Its window goes with the answer.
  void press('answerQuestion', 'no');
  await expect.poll(run.screen).toBeNull();
  expect([run.exits, run.isMarked()]).toEqual([[], false]);

  // A page that refuses to go calls the quit off, and the workspace comes back.
  run.fromWorkspace().send(LOCAL_SHELL_MESSAGES.idleLockReport, { kinds: [] });
  host.reply('page.ask-to-close', () => false);
  application.quit();
  await expect.poll(run.isMarked).toBe(true);
  await expect.poll(run.isMarked).toBe(false);
  await expect.poll(workspace).not.toBeNull();
  expect(log).toContain('the quit did not go on; Kelvora stays open: LOCAL_QUIT_NOT_FINISHED');

  // A backup that is being written ends with the program.
  host.reply('page.ask-to-close', () => true);
  application.onState(({ operation }) => {
    if (operation?.step === 'database') application.quit();
  });
  void application.backUp(join(await temporaryFolder(), 'mine.kelvora-backup'));
  await expect.poll(() => run.exits).toEqual([0]);
  expect([log.includes('stopped'), run.isMarked()]).toEqual([true, true]);
});

test.each<{ why: string; end: (run: Program) => void; installs?: true; code?: number }>([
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
  const run = await program({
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
  await run.shows('recovery-key');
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

  const restarted = await program({ updates });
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

  const ended = await program({ updates });
  await expect.poll(() => ended.log).toContain(ready);
  ended.signals.get('SIGTERM')?.();
  await expect.poll(() => ended.exits).toEqual([0]);
  const next = await begin({ updates, before: ended.folder });
  onTestFinished(next.front.close);
  expect(await next.composed).toBeNull();
  expect([next.exits, started]).toEqual([[0], ['restart', 'at-start']]);
});

test('a program that is closed at its first card starts nothing', async () => {
  const { desktop, exits, front, composed } = await begin();
  onTestFinished(front.close);
  await expect.poll(() => desktop.windows.all()).toHaveLength(1);
  desktop.windows.all()[0]?.close();
  expect(await composed).toBeNull();
  await expect.poll(() => exits).toEqual([0]);
});
