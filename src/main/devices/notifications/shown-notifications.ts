import type { Notification } from '../../../platform/notifications.ts';
import { safely } from '../../../shared/guarded.ts';

const SHOWN_NOTIFICATIONS_MAX = 1000;

/** The notifications that still stand, so that a lock or a cover can take them off the screen. */
export type ShownNotifications = ReturnType<typeof createShownNotifications>;

export function createShownNotifications() {
  const shown = new Set<Notification>();

  function close(notification: Notification) {
    shown.delete(notification);
    safely(() => notification.close(), undefined);
  }

  return Object.freeze({
    rememberShownNotification(notification: Notification) {
      if (shown.has(notification)) return;
      shown.add(notification);
      notification.on('close', () => shown.delete(notification));
      const [oldest] = shown;
      if (oldest && shown.size > SHOWN_NOTIFICATIONS_MAX) close(oldest);
    },
    /** Answers how many there were. */
    withdrawShownNotifications() {
      const all = [...shown];
      for (const notification of all) close(notification);
      return all.length;
    },
  });
}
