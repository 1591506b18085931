import type { Notification } from '../../../../platform/notifications.ts';

/** The notifications that the shell and its page have shown and that still stand. */
export interface ShownNotifications {
  rememberShownNotification(notification: Notification): void;
  /** Takes all of them off the screen; answers how many there were. */
  withdrawShownNotifications(): number;
}

/** Keeps the computer awake for the page, as in a call. */
export interface LocalPowerService {
  releaseKeepAwake(): void;
  keepsAwake(): boolean;
}
