/*
 * Starts the composed program on a played desktop, with a test account service and the shipped
 * layout, and lets a test act as the person before it. `beginProgram` prepares the ground and
 * returns while the program may still be composing; `wholeProgram` waits for it, starts it and
 * adds ways to see and press the cards. What is seen comes from messages sent to visible windows,
 * and what is pressed goes back as requests from those same pages.
 */
import { existsSync } from 'node:fs';
import { cp } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished } from 'vitest';
import { createLocalFront } from '../../src/main/local/front/local-front.ts';
import { LOCAL_DEFAULT_ROUTES } from '../../src/main/local/front/prepare-local-shell.ts';
import { ENDING_MARK_FILE, endingPorts } from '../../src/main/local/quit/local-ending-mark.ts';
import { createQuitRoad, type QuitRoadOptions } from '../../src/main/local/quit/quit-road.ts';
import { composeProgram } from '../../src/main/local/start-up/compose-program.ts';
import type { ProgramPorts } from '../../src/main/local/start-up/program-ground.ts';
import type { Channels } from '../../src/platform/channels.ts';
import {
  type LocalWindowView,
  WINDOW_CHANNEL_PREFIX,
  WINDOW_VIEW_CHANNEL,
  type WindowAction,
} from '../../src/shared/contracts/local-window-contract.ts';
import {
  workGuard,
  workGuardAnswers,
} from '../../src/shared/contracts/page-bridge/shell-families.ts';
import { accountClientAt } from './account-client.ts';
import { ADA, accountServiceForTest } from './account-service.ts';
import { testDesktop } from './desktop.ts';
import { SHIPPED_LAYOUT } from './shipped.ts';

/**
 * The PIN that `openWorkspace` sets, for tests that must enter it again later.
 */
export const PIN = '481516';

interface BeginOptions extends Partial<QuitRoadOptions & ProgramPorts> {
  /** The profile of an earlier run, whose updates are still there. */
  readonly before?: string;
}

/** The program begins, with its true local programs; only the window host is played. */
export async function beginProgram({ clock, updates, before }: BeginOptions = {}) {
  const { desktop: bare, host, exits, folder } = await testDesktop({ ready: false });
  const { channels, answered } = watched(bare.channels);
  const desktop = { ...bare, channels };
  desktop.application.on('all-windows-closed', () => {});
  await desktop.application.requestLock();
  host.fire('presence.input', { idleSeconds: 0 });
  const log: string[] = [];
  // Keeps the quit road's signal listeners by name instead of attaching them to the test process,
  // so a test can call one as if the signal had come. A second listener for the same name replaces
  // the first.
  const signals = new Map<string, () => void>();
  const profile = { userData: folder, logs: join(folder, 'logs') };
  // With `before` as `/a` and the new folder as `/b`, `/a/local/updates` is copied to
  // `/b/local/updates`. Without `before`, `kept` is undefined and nothing is copied.
  const [kept, taken] = [before, folder].map(from => from && join(from, 'local/updates'));
  if (kept && taken) await cp(kept, taken, { recursive: true });
  const quitRoad = createQuitRoad(desktop, {
    folder,
    ending: endingPorts(folder),
    process: { on: (name, listener) => signals.set(name, listener) },
    clock,
    log: line => log.push(line),
  });
  // The front has to be listening before composition, which receives it as already prepared.
  const front = createLocalFront({ routes: LOCAL_DEFAULT_ROUTES });
  await front.listen();
  const service = await accountServiceForTest();
  // Not awaited here: it goes back inside an object, so awaiting `beginProgram` does not wait for
  // it and a test can act while the program is still composing.
  const composed = composeProgram({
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
  return { desktop, host, exits, folder, log, signals, front, composed, answered };
}

/** Notes which channels somebody answers, and how pages speak there. */
function watched(channels: Channels) {
  // The wrappers note a channel and then pass the call on unchanged. Nothing is taken out again,
  // so the map tells what was ever answered; a channel answered in two ways has both in its set.
  const answered = new Map<string, Set<'request' | 'send' | 'read'>>();
  const note = (way: 'request' | 'send' | 'read', channel: string) =>
    answered.set(channel, (answered.get(channel) ?? new Set()).add(way));
  return {
    answered,
    channels: {
      ...channels,
      handle(channel, answer) {
        note('request', channel);
        return channels.handle(channel, answer);
      },
      on(channel, hear) {
        note('send', channel);
        return channels.on(channel, hear);
      },
      answerRead(channel, read) {
        note('read', channel);
        return channels.answerRead(channel, read);
      },
    } satisfies Channels,
  };
}

export type WholeProgram = Awaited<ReturnType<typeof wholeProgram>>;

/** What the person sees of the program, and what they do. */
export async function wholeProgram(options?: Parameters<typeof beginProgram>[0]) {
  const { composed, ...begun } = await beginProgram(options);
  const { desktop, host } = begun;
  const application = await composed;
  if (application === null) throw new Error('Nobody closed the program.');
  // Registered before the start, so the program is shut down even when the test fails halfway.
  onTestFinished(application.shutdown);
  // Not awaited, so the caller gets the program while it is still starting and follows it with
  // `shows`.
  void application.start();

  // The workspace's page has nothing that could be lost.
  host.reply('page.say', ({ page: id }) => {
    const page = desktop.pages.all().find(made => made.id === id);
    // The newest message on the page's record is taken as the one just said.
    const said = page && host.sentTo(page).at(-1);
    // Only the work guard's check gets an answer. Its first value goes back as it came, which ties
    // the answer to its question.
    if (page && said?.channel === workGuard.onWorkGuardCheck.channel) {
      host.from(page).send(workGuardAnswers.settled.channel, said.values[0], true);
    }
    return null;
  });

  const windows = () => desktop.windows.all().filter(window => window.isVisible());
  const cardWindow = () => windows().find(({ page }) => page.url().endsWith('local-window.html'));
  // The `?? null` matters: `openWorkspace` polls until this is not null, and an undefined result
  // would pass at once.
  const workspace = () => windows().find(({ page }) => page.url().endsWith('/desktop')) ?? null;

  /** The card that the person has before them. */
  function card(): LocalWindowView | null {
    // Without a visible card window there are no messages and the result is null. Otherwise the
    // newest view counts, which may itself be null.
    const window = cardWindow();
    const sent = window ? host.sentTo(window.page) : [];
    const last = sent.findLast(({ channel }) => channel === WINDOW_VIEW_CHANNEL);
    return (last?.values[0] as LocalWindowView | null | undefined) ?? null;
  }
  return {
    ...begun,
    application,
    workspace,
    isMarked: () => existsSync(join(begun.folder, ENDING_MARK_FILE)),
    screen: () => card()?.screen ?? null,
    async shows(screen: LocalWindowView['screen']) {
      await expect.poll(() => card()?.screen).toBe(screen);
    },
    async press(action: WindowAction, ...values: unknown[]) {
      // Asks from the card's own page, and does not wait for the next card; call `shows` before
      // pressing on.
      const window = cardWindow();
      if (!window) throw new Error('No card is on the screen.');
      return host.from(window.page).request(WINDOW_CHANNEL_PREFIX + action, ...values);
    },
    /** The person's way through their first start, to the open workspace. */
    async openWorkspace() {
      // The steps keep this order, each waiting for its card before acting on it. The recovery key
      // is acknowledged on the application directly, not through `press`. The method uses `this`,
      // so call it on the returned object rather than taking it out.
      await this.shows('recovery-key');
      await application.acknowledgeRecoveryKey();
      await this.shows('documents');
      await this.press('acceptDocuments', { adult: true, accepted: true });
      await this.shows('first-run');
      await this.press('signIn', 'google');
      await this.shows('confirm-account');
      await this.press('confirmAccount');
      await this.shows('pin-setup');
      await this.press('setPin', PIN);
      await expect.poll(workspace).not.toBeNull();
    },
    fromWorkspace() {
      const window = workspace();
      if (!window) throw new Error('The workspace is not on the screen.');
      return host.from(window.page);
    },
  };
}
