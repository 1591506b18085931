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

export const BADGE_CHANNELS = Object.freeze({
  updateCounts: 'tray:update-badge',
  update: 'badge:update',
});

export const DND_CHANNELS = Object.freeze({
  set: 'dnd:set',
  read: 'dnd:get',
  /** An event. */
  changed: 'dnd:changed',
});

/** An event: the page goes to a path of its own. */
export const NAVIGATE_CHANNEL = 'navigate';

/** What the page's bridge reads before the page begins. */
export const APP_IDENTITY_CHANNELS = Object.freeze({
  installedName: 'app:get-installed-name-sync',
  deepLinkScheme: 'app:get-deep-link-scheme-sync',
});

export const SHORTCUTS_CHANNEL = 'shortcuts:get-global';
export const SPELLCHECK_CHANNEL = 'spellcheck:set-languages';

export const CLIPBOARD_CHANNELS = Object.freeze({
  copyHtml: 'clipboard:copy-html',
  copyRtf: 'clipboard:copy-rtf',
});

export const APPEARANCE_CHANNELS = Object.freeze({
  readTheme: 'theme:get-system',
  readAccent: 'accent:get',
  /** Events. */
  themeChanged: 'theme:changed',
  accentChanged: 'accent:changed',
});

export const MEDIA_CHANNELS = Object.freeze({
  accessStatus: 'media:get-access-status',
  requestAccess: 'media:request-access',
  openPrivacySettings: 'media:open-privacy-settings',
  supportsSystemAudio: 'media:supports-system-audio',
});

export const SYSTEM_CHANNELS = Object.freeze({
  powerState: 'system:get-power-state',
  idleTime: 'system:get-idle-time',
  /** Events. */
  memoryPressure: 'os:memory-pressure',
  networkStatus: 'system:network-status',
});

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
  /** Events. */
  error: 'update:error',
  checking: 'update:checking',
  available: 'update:available',
  notAvailable: 'update:not-available',
  downloaded: 'update:downloaded',
  downloadProgress: 'update:download-progress',
});

export const RADIO_CHANNELS = Object.freeze({
  isAvailable: 'radio:is-available',
  searchStations: 'radio:search-stations',
  tune: 'radio:tune',
  stop: 'radio:stop',
  /** An event. */
  nowPlaying: 'radio:now-playing',
});
