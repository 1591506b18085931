import type { ChannelEvent, Channels } from '../../../platform/channels.ts';
import type { Window } from '../../../platform/windows.ts';
import {
  type Progress,
  WINDOW_CHANNEL_PREFIX,
  WINDOW_VIEW_CHANNEL,
} from '../../../shared/contracts/local-window-contract.ts';
import { type Log, safely } from '../../../shared/guarded.ts';
import { type InterfaceLanguage, isInterfaceLanguage } from '../../../shared/interface-language.ts';
import { once } from '../../../shared/queues.ts';
import { PROGRAM_UPDATE_STEP } from '../../../shared/texts/step-texts.ts';
import { type Clock, systemClock, within } from '../../../shared/timers.ts';
import { showAndFocus } from '../../utils/show-and-focus.ts';
import { INITIAL_STATE } from '../application/state-store.ts';
import { viewFor } from '../cards/local-window-view.ts';
import { type CardPage, openCardPage } from './card-page.ts';
import type { ShellWindowMaker } from './shell-window-maker.ts';
import { ACCEPTED, REFUSED } from './window-actions.ts';

const FIRST_CARD_WAIT_MS = 1500;

export interface StartWindowPorts {
  readonly maker: Pick<ShellWindowMaker, 'shellPage' | 'makeShellWindow'>;
  readonly channels: Pick<Channels, 'handle'>;
  readonly language: () => InterfaceLanguage;
  readonly chooseLanguage: (language: InterfaceLanguage) => void;
  /** The first start of this build. */
  readonly firstStart: boolean;
  readonly startedAtMs: number;
  /** Started with the computer: no window comes up by itself. */
  readonly hidden: boolean;
  /** The person closes the program before it has started. */
  readonly onCloseByPerson: () => void;
  readonly log: Log;
  readonly clock?: Clock | undefined;
}

export interface EarlyShellWindow {
  readonly window: Window;
  /** Its page has loaded. */
  readonly loaded: boolean;
}

/** The card of the first moments, until the windows controller takes its window over. */
export function createLocalStartWindow(ports: StartWindowPorts) {
  const { maker, channels, hidden, log, clock = systemClock } = ports;
  let window: Window | null = null;
  let page: CardPage | null = null;
  /** The controller has the window, or the start failed: nothing here is answered or shown. */
  let isHandedOver = false;
  let step = 'preparing';
  let progress: Progress | null = null;
  let isUpdate = false;
  let releaseChannels = () => {};
  let tellDrawn = () => {};
  const isDrawn = new Promise<void>(resolve => {
    tellDrawn = resolve;
  });
  const closeByPerson = once(ports.onCloseByPerson);

  const view = () =>
    viewFor({
      ...INITIAL_STATE,
      language: ports.language(),
      nowMs: clock.now(),
      elapsedMs: clock.elapsed(),
      phase: isUpdate ? 'updating' : 'starting',
      updateStep: isUpdate ? PROGRAM_UPDATE_STEP : null,
      starting: { step, progress, firstStart: ports.firstStart, sinceMs: ports.startedAtMs },
    });

  function draw() {
    if (!isHandedOver) safely(() => page?.draw(view()), undefined);
  }

  const isFromCard = (event: ChannelEvent) => !isHandedOver && page?.isFrom(event) === true;

  function answerView(event: ChannelEvent) {
    if (!isFromCard(event)) return null;
    // Only once the answer has left.
    clock.after(0, tellDrawn);
    return view();
  }

  function chooseLanguage(event: ChannelEvent, language: unknown, ...more: unknown[]) {
    if (!isFromCard(event) || more.length > 0 || !isInterfaceLanguage(language)) return REFUSED;
    const isChosen = safely(() => {
      ports.chooseLanguage(language);
      return true;
    }, false);
    draw();
    return isChosen ? ACCEPTED : REFUSED;
  }

  function quit(event: ChannelEvent, ...values: unknown[]) {
    if (!isFromCard(event) || values.length > 0) return REFUSED;
    closeByPerson();
    return ACCEPTED;
  }

  /** From now on the window is the business of others. */
  function letGo(): Window | null {
    const given = window;
    releaseChannels();
    page?.leave();
    isHandedOver = true;
    window = null;
    tellDrawn();
    return given?.isDestroyed() === false ? given : null;
  }

  return Object.freeze({
    /** Makes and shows the card; once. */
    open() {
      if (window || isHandedOver) return;
      const opened = maker.makeShellWindow();
      window = opened;
      const removals = [
        channels.handle(WINDOW_VIEW_CHANNEL, answerView),
        channels.handle(`${WINDOW_CHANNEL_PREFIX}chooseLanguage`, chooseLanguage),
        channels.handle(`${WINDOW_CHANNEL_PREFIX}quit`, quit),
      ];
      releaseChannels = once(() => {
        for (const remove of removals) safely(remove, undefined);
      });
      opened.on('close', () => {
        if (!isHandedOver) closeByPerson();
      });
      opened.on('closed', () => {
        if (!isHandedOver) window = null;
        tellDrawn();
      });
      page = openCardPage(opened, { file: maker.shellPage });
      draw();
      if (!hidden) showAndFocus(opened);
    },
    /** What the start does now. */
    setStep(next: string, count: Progress | null = null) {
      isUpdate = false;
      step = next;
      progress = count;
      draw();
    },
    /** This start installs a new version of the program. */
    showProgramUpdate() {
      isUpdate = true;
      draw();
    },
    /** The card has reached its page, or will not in time; never fails. */
    async drawn(timeoutMs: number = FIRST_CARD_WAIT_MS) {
      if (!window || hidden) return;
      await within(isDrawn, Math.max(0, timeoutMs), { clock });
    },
    forward() {
      if (window && !isHandedOver) showAndFocus(window);
    },
    /** Gives its channels back, for the controller to register the same. */
    releaseChannels: () => releaseChannels(),
    handOver() {
      const given = letGo();
      return given && { window: given, loaded: page?.hasLoaded() === true };
    },
    /**
     * After a failed start. Hidden, not destroyed: the program would end with its only window before
     * it could say why.
     */
    close() {
      if (isHandedOver) return;
      const given = letGo();
      const isAway = safely(() => {
        if (given?.isVisible()) given.hide();
        return true;
      }, false);
      if (!isAway) log('the first card could not be put away: LOCAL_START_WINDOW_NOT_HIDDEN');
    },
  });
}
