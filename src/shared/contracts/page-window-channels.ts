/**
 * How a page moves its window, opens further ones and knows the display below it. Those marked as
 * events go to the page; the others come from it.
 */
export const WINDOW_CHANNELS = Object.freeze({
  openExternal: 'window:open-external',
  minimize: 'window:minimize',
  maximize: 'window:maximize',
  close: 'window:close',
  snapBounds: 'window:snap-bounds',
  spanAllDisplays: 'window:span-all-displays',
  spanAllDisplaysBorderless: 'window:span-all-displays-borderless',
  spanDisplayRow: 'window:span-display-row',
  spanDisplayRowBorderless: 'window:span-display-row-borderless',
  fullscreenThisDisplay: 'window:fullscreen-this-display',
  fullscreenBorderlessThisDisplay: 'window:fullscreen-borderless-this',
  setFullScreen: 'window:set-fullscreen',
  flashFrame: 'window:flash-frame',
  setProgress: 'window:set-progress',
  isMaximized: 'window:is-maximized',
  isFullScreen: 'window:is-fullscreen',
  snapMetrics: 'window:get-snap-metrics',
  contentBoundsSize: 'window:get-content-bounds-size',
  screenBounds: 'window:get-screen-bounds',
  /** An event. */
  spanRefused: 'window:span-refused',
});

export const DETACHED_CHANNELS = Object.freeze({
  open: 'detached:open',
  reattach: 'detached:reattach',
  readMeta: 'detached:get-meta',
  setCloseGuard: 'detached:set-close-guard',
  confirmClose: 'detached:confirm-close',
  rejectClose: 'detached:reject-close',
  focus: 'detached:focus',
  list: 'detached:list',
  /** Events. */
  closeRequested: 'detached:close-requested',
  closed: 'detached:closed',
  reattached: 'detached:reattached',
});

export const PIP_CHANNELS = Object.freeze({
  open: 'pip:open',
  close: 'pip:close',
  focus: 'pip:focus',
  list: 'pip:list',
  setAlwaysOnTop: 'pip:set-always-on-top',
  /** An event. */
  closed: 'pip:closed',
});

export const PRESENTATION_CHANNELS = Object.freeze({
  listDisplays: 'present:list-displays',
  start: 'present:start',
  stop: 'present:stop',
  /** An event. */
  closed: 'presentation:closed',
});

export const DISPLAY_CHANNELS = Object.freeze({
  readScaleFactor: 'display:get-scale-factor',
  setZoomFactor: 'display:set-zoom-factor',
  /** Read, not asked: the page waits for it. */
  readZoomFactor: 'display:get-zoom-factor',
});

export const DISPLAY_MEDIA_PICKER_CHANNELS = Object.freeze({
  resolve: 'display-media-picker:resolve',
  /** Events. */
  request: 'display-media-picker:request',
  closed: 'display-media-picker:closed',
});
