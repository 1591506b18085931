/*
 * Hides and mutes the workspace behind a card and remembers enough to undo it. The maps of hidden
 * windows and muted pages are filled by begin and by windows and pages made later, and uncover
 * reads them to restore each one. A cover ends either with uncover, which brings things back, or
 * with drop, which only lets go of the card's listeners and the view hold. Host actions run as
 * named steps, and the loss of the card is reported to the owner, who decides what follows.
 */
import type { Notification } from '../../platform/notifications.ts';
import type { Page } from '../../platform/pages.ts';
import type { Window } from '../../platform/windows.ts';
import { guarded, type Log, safely } from '../../shared/guarded.ts';
import { together } from '../../shared/queues.ts';
import type { CoverCard, CoverCardState, WindowPlacement } from '../desktop-shell/window-ports.ts';
import { showAndFocus } from '../utils/show-and-focus.ts';
import type { IdleLockHost } from './idle-lock-ports.ts';

export type Cover = ReturnType<typeof createCover>;

interface CoverPorts {
  readonly host: IdleLockHost;
  readonly card: CoverCard;
  readonly number: number;
  readonly boundAt: number;
  readonly boundTime: string;
  /** The card is gone or cannot be shown: nobody could uncover any more. May be told more than once. */
  readonly onCardLost: () => void;
}

/**
 * Stands in when the host yields no placement, so the card can still be asked to show.
 */
const NOWHERE: WindowPlacement = Object.freeze({
  bounds: null,
  fullScreen: false,
  zoomFactor: null,
});

/** What a cover does to the screen and takes back at its end; when it ends is not its own to say. */
export function createCover({ host, card, number, boundAt, boundTime, onCardLost }: CoverPorts) {
  const step = coverStep(host.log);
  // The windows that uncover shows again, with whether each was minimized.
  const hidden = new Map<Window, { readonly minimized: boolean }>();
  // Each live window met, visible or not; it keeps a second encounter from overwriting what was
  // noted at the first.
  const touched = new Set<Window>();
  // The sound state from before the cover. Only the first meeting writes it, since a second would
  // read the cover's own muting as the earlier state.
  const mutedBefore = new Map<Page, boolean>();
  // These two do nothing until begin sets them, so uncover and drop can call them however far
  // begin came.
  let releaseViews = () => {};
  let unwatchCard = () => {};
  let notice: Notification | null = null;

  const cardState = (saving: boolean): CoverCardState =>
    Object.freeze({ cover: number, boundAt, saving });

  /** True when the cover has not met the window before. */
  function touch(window: Window): boolean {
    if (!isLive(window) || touched.has(window)) return false;
    touched.add(window);
    return true;
  }

  function hide(window: Window) {
    // A window that was not visible is marked as met but not noted as hidden, so uncover leaves it
    // out of sight, unless it is the main one.
    if (!touch(window) || !safely(() => window.isVisible(), false)) return;
    hidden.set(window, { minimized: window.isMinimized() });
    step('hide', () => window.hide());
  }

  function mute(page: Page, { keepsCall }: { readonly keepsCall: boolean }) {
    // A page whose state cannot be read counts as destroyed and is left alone.
    if (safely(() => page.isDestroyed(), true) || mutedBefore.has(page)) return;
    // The card's own page keeps its sound.
    if (page === safely(() => card.window()?.page, null)) return;
    if (keepsCall && host.callsCover && safely(() => host.inCall?.(page), false)) return;
    step('mute', () => {
      // Noted before muting, so the old state is known even if the next call throws.
      mutedBefore.set(page, page.isMuted());
      page.setMuted(true);
    });
  }

  function muteEverything(windows: readonly Window[]) {
    // Page windows come first and are muted even during a call. When the wider list then names the
    // same pages, they are already noted and skipped, so the exception for calls helps only the
    // remaining pages.
    for (const { page } of windows) mute(page, { keepsCall: false });
    try {
      for (const page of host.allPages?.() ?? []) mute(page, { keepsCall: true });
    } catch {
      host.log('local-shell idle lock: LOCAL_COVER_WEB_CONTENTS_UNREAD');
    }
  }

  function tellPerson() {
    const words = safely(() => host.noticeWords(boundTime), null);
    if (words === null) {
      host.log('local-shell idle lock: LOCAL_COVER_NOTICE_UNAVAILABLE');
      return;
    }
    notice = host.createNotification(words);
    notice.on('click', host.bringCard);
    host.remember(notice);
    void notice.show();
  }

  function watchCard() {
    const window = safely(() => card.window(), null);
    // A card that never came up is reported at once, since its events would never come.
    if (!isLive(window)) {
      onCardLost();
      return;
    }
    unwatchCard = together([
      window.on('closed', onCardLost),
      window.page.on('destroyed', onCardLost),
      window.page.on('process-gone', onCardLost),
    ]);
  }

  return Object.freeze({
    number,
    boundAt,
    boundTime,

    /** Takes everything of the workspace out of sight and hearing. */
    begin() {
      step('item 0', host.itemZero);
      const placement = step('placement', host.placement) ?? NOWHERE;
      step('show the card', () => card.show(placement, cardState(false)));
      const windows = step('the page windows', host.pageWindows) ?? [];
      for (const window of windows) hide(window);
      for (const window of step('the other windows', host.otherWindows) ?? []) hide(window);
      step('occlude the views', () => {
        releaseViews = host.gate.acquireBrowserViewHold();
      });
      muteEverything(windows);
      step('release the page keep-awake', host.releasePageKeepAwake);
      step('withdraw notifications', host.withdrawNotifications);
      step('clipboard', host.clearOwnClipboard);
      step('picker and approvals', host.refusePickerAndApprovals);
      step('message boxes', host.abortMessageBoxes);
      step('notice', tellPerson);
      // Comes last because it may call onCardLost right away; by then the hiding and muting have
      // been tried.
      watchCard();
    },
    /** Draws the card again; the recording is being saved now. */
    showSaving() {
      step('update the card', () => card.update(cardState(true)));
    },
    /** Everything comes back as it was. */
    uncover() {
      // First of all, so that putting the card away is not taken for its loss.
      unwatchCard();
      const main = safely(host.mainWindow, null);
      // Whoever types the PIN wants to see the workspace, also where its window was closed before.
      if (main !== null && !hidden.has(main)) hidden.set(main, { minimized: false });
      // Example: a window noted as minimized is shown without focus and minimized again, while a
      // main window that was not minimized also gets the focus.
      for (const [window, { minimized }] of hidden) {
        if (isLive(window)) step('show again', () => showAgain(window, window === main, minimized));
      }
      for (const [page, muted] of mutedBefore) {
        if (page.isDestroyed()) continue;
        step('give back the sound', () => page.setMuted(muted));
      }
      step('uncover the views', releaseViews);
      step('hide the card', () => card.hide());
      step('withdraw the notice', () => notice?.close());
    },
    /** The lock takes the windows away, so nothing comes back. */
    drop() {
      // Hidden windows and muted pages stay as they are, and so does the notice.
      unwatchCard();
      step('drop the view hold', releaseViews);
    },
    windowMade(window: Window, show: boolean) {
      if (!touch(window)) return;
      mute(window.page, { keepsCall: false });
      // Noted as if it had been hidden, so uncover shows it although it was never on the screen.
      if (show) hidden.set(window, { minimized: false });
    },
    pageMade: (page: Page) => mute(page, { keepsCall: true }),
  });
}

function showAgain(window: Window, isMain: boolean, minimized: boolean) {
  if (isMain && !minimized) return showAndFocus(window);
  // Some desktops bring up again what was just focused and then minimized.
  window.showInactive();
  if (minimized) window.minimize();
}

/**
 * A window that throws when asked counts as gone.
 */
export function isLive(window: Window | null): window is Window {
  return window !== null && safely(() => !window.isDestroyed(), false);
}

/**
 * Puts the step's name in the log label; callers use ?? where they need a result from a step that
 * may give none.
 */
function coverStep(log: Log) {
  return <T>(word: string, run: () => T) => guarded(log, `local-shell idle lock ${word}`, run);
}
