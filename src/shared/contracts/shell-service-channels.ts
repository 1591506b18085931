/**
 * The calls by which pages use the computer through the shell. Those marked as events go to the
 * page; the others come from it.
 */
export const NOTIFICATION_CHANNELS = Object.freeze({
  show: 'notification:show',
  /** Events. */
  action: 'notification:action',
  reply: 'notification:reply',
  dismissed: 'notification:dismissed',
});

/** An event: the page goes to a path of its own. */
export const NAVIGATE_CHANNEL = 'navigate';

export const POWER_CHANNELS = Object.freeze({
  preventSleep: 'power:prevent-sleep',
  allowSleep: 'power:allow-sleep',
  /** Events. */
  onBattery: 'system:on-battery',
  onMains: 'system:on-ac',
});

export const AUTO_START_CHANNELS = Object.freeze({
  read: 'app:get-auto-start',
  readState: 'app:get-auto-start-state',
  set: 'app:set-auto-start',
  openSettings: 'app:open-login-items-settings',
});

export const UPDATE_CHANNELS = Object.freeze({
  check: 'update:check',
  install: 'update:install',
  installLocation: 'update:get-install-location',
  moveToApplications: 'update:move-to-applications',
  /** An event. */
  error: 'update:error',
});
