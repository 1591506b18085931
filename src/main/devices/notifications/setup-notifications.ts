/*
 * Takes a notification from the page, checks it, shows it through the system and sends back what
 * the person did with it. A request passes normalizeNotificationOptions, mayDisturb and
 * isSupported before show creates the notification, and is dropped without a word to the page if
 * one of them refuses. The handlers look up the main window when an event comes, not when the
 * notification is shown. The caller gets the set of standing notifications, to withdraw them
 * together.
 */
import type { Notification } from '../../../platform/notifications.ts';
import type { Window } from '../../../platform/windows.ts';
import type { PageNews } from '../../../shared/contracts/page-bridge/page-call.ts';
import { notifications as calls } from '../../../shared/contracts/page-bridge/service-families.ts';
import { navigation } from '../../../shared/contracts/page-bridge/shell-families.ts';
import { given } from '../../../shared/given.ts';
import { safely } from '../../../shared/guarded.ts';
import type { Clock } from '../../../shared/timers.ts';
import type { PageModuleGround } from '../../page-gate/page-modules.ts';
import { showAndFocus } from '../../utils/show-and-focus.ts';
import { tellPage } from '../../utils/tell-page.ts';
import { normalizeNotificationOptions, type PageNotification } from './notification-options.ts';
import { createQuietHours, type QuietHours } from './quiet-hours.ts';

const QUIET_STATE_MAX_AGE_MS = 3000;
/** For so long a critical notification draws the eye to the program's icon on macOS. */
const DARWIN_CRITICAL_BOUNCE_MAX_MS = 60_000;

interface NotificationPorts
  extends Pick<PageModuleGround, 'desktop' | 'gate' | 'workspacePage' | 'clock'> {
  /** Behind a cover only the card may come up. */
  readonly showShellWindow: () => void;
  /** The page's own wish not to be disturbed. */
  readonly isDNDEnabled: () => boolean;
  /**
   * Left out, the computer's own quiet hours are asked.
   */
  readonly quietHours?: QuietHours | undefined;
}

/** Shows what the workspace's page wants the person to see, and tells it what they did. */
export function setupNotifications(ports: NotificationPorts): ShownNotifications {
  const { desktop, gate, workspacePage, showShellWindow, clock } = ports;
  const { isDNDEnabled, quietHours = computersQuietHours(desktop, clock) } = ports;
  const { channels, notifications, application } = desktop;
  const { getMainWindow } = workspacePage;
  const isDarwin = application.platform === 'darwin';
  const shown = createShownNotifications();
  let hasWarned = false;

  function mayDisturb({ urgency, muted }: PageNotification): boolean {
    const isCritical = urgency === 'critical';
    // A focused window already has the person's eye; only a critical notification is shown over
    // it.
    if (!isCritical && getMainWindow()?.isFocused()) return false;
    if (isDNDEnabled()) return false;
    // The probe begun here runs on by itself, so the next line still answers from an earlier one.
    // A critical notification passes quiet hours, but neither the page's own wish for quiet nor
    // muted.
    quietHours.refreshIfStale(QUIET_STATE_MAX_AGE_MS);
    return (isCritical || !quietHours.isOsQuietHoursActive()) && muted !== true;
  }

  function isSupported(): boolean {
    if (notifications.supported()) return true;
    if (isDarwin && !hasWarned) {
      console.warn(
        '[notifications] macOS reports native notifications as unsupported; OS banners are disabled.',
      );
    }
    // The warning comes once in a run, however many notifications are refused.
    hasWarned = true;
    return false;
  }

  function show(wanted: PageNotification) {
    const { title, body, urgency = 'normal', actions } = wanted;
    const notification = notifications.create({
      title,
      body,
      urgency,
      silent: urgency === 'low',
      timeoutType: urgency === 'critical' ? 'never' : 'default',
      buttons: actions.map(action => action.text),
      replyPlaceholder: wanted.hasReply ? (wanted.replyPlaceholder ?? '') : undefined,
    });
    // The handlers stand before show is called, so that no early event is missed.
    answerFor(notification, wanted);
    shown.rememberShownNotification(notification);
    void notification.show();
    if (isDarwin && urgency === 'critical') bounce(notification);
  }

  function answerFor(notification: Notification, { actions, ...wanted }: PageNotification) {
    const { notificationId, type, link } = wanted;
    // A send that throws, as to a page that is gone, is swallowed here and doesn't reach the
    // notification's event.
    const tell = (window: Window, { channel }: PageNews, more: object = {}) =>
      safely(() => window.page.send(channel, given({ notificationId, type, ...more })), undefined);
    /** Nothing of the page shows or is told what was pressed while the windows are covered. */
    const inWorkspace = (run: (window: Window) => void) => {
      // Under a cover the click, action or reply ends here: the shell window comes up and the page
      // hears nothing.
      if (gate.coverModeActive()) return showShellWindow();
      const window = getMainWindow();
      if (window !== null) run(window);
    };
    notification.on('click', () =>
      inWorkspace(window => {
        showAndFocus(window);
        if (link) tellPage(window.page, navigation.onNavigate, link);
      }),
    );
    notification.on('action', index =>
      inWorkspace(window => {
        // The buttons were made from this same list in the same order, so the index of the button
        // finds its action.
        const action = actions[index];
        if (action === undefined) return;
        tell(window, calls.onNotificationAction, { actionId: action.id, link });
        showAndFocus(window);
      }),
    );
    notification.on('reply', reply =>
      inWorkspace(window => tell(window, calls.onNotificationReply, { reply, link })),
    );
    // Goes past inWorkspace, which would bring a window up under a cover; a dismissal should raise
    // none.
    notification.on('close', () => {
      const window = getMainWindow();
      if (window !== null) tell(window, calls.onNotificationDismissed);
    });
  }

  function bounce(notification: Notification) {
    const window = getMainWindow();
    if (window === null) return;
    window.flashFrame(true);
    // Whichever comes first, the time limit or an answer, ends the flashing. A click followed by a
    // close runs this twice.
    const stop = () => {
      cancel();
      safely(() => window.flashFrame(false), undefined);
    };
    const cancel = clock.after(DARWIN_CRITICAL_BOUNCE_MAX_MS, stop);
    for (const answered of ['click', 'action', 'reply', 'close'] as const) {
      notification.on(answered, stop);
    }
  }

  channels.answer(calls.showNotification, (_, options) => {
    const wanted = normalizeNotificationOptions(options);
    if (wanted !== null && mayDisturb(wanted) && isSupported()) show(wanted);
  });
  return shown;
}

function computersQuietHours(
  { application: { platform }, programs, variable }: NotificationPorts['desktop'],
  clock: Clock,
): QuietHours {
  // The folder is looked up at each probe, not once at the start.
  return createQuietHours({ platform, programs, systemRoot: () => variable('SystemRoot'), clock });
}

const SHOWN_NOTIFICATIONS_MAX = 1000;

/** The notifications that still stand, so that a lock or a cover can take them off the screen. */
type ShownNotifications = ReturnType<typeof createShownNotifications>;

function createShownNotifications() {
  const shown = new Set<Notification>();

  function close(notification: Notification) {
    // Taken out first, so the notification leaves the set even when its close throws.
    shown.delete(notification);
    safely(() => notification.close(), undefined);
  }

  return Object.freeze({
    rememberShownNotification(notification: Notification) {
      // A second call for the same notification would add a second close handler.
      if (shown.has(notification)) return;
      shown.add(notification);
      notification.on('close', () => shown.delete(notification));
      // A Set keeps the order of insertion, so its first member is the oldest: the 1,001st
      // notification closes the first.
      const [oldest] = shown;
      if (oldest && shown.size > SHOWN_NOTIFICATIONS_MAX) close(oldest);
    },
    /** Answers how many there were. */
    withdrawShownNotifications() {
      // The copy keeps the count, since close empties the set on the way.
      const all = [...shown];
      for (const notification of all) close(notification);
      return all.length;
    },
  });
}
