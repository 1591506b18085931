/** An event: the page goes to a path of its own. */
export const NAVIGATE_CHANNEL = 'navigate';

/** What the page's bridge reads before the page begins. */
export const APP_IDENTITY_CHANNELS = Object.freeze({
  installedName: 'app:get-installed-name-sync',
  deepLinkScheme: 'app:get-deep-link-scheme-sync',
});

export const SHORTCUTS_CHANNEL = 'shortcuts:get-global';
