/**
 * What passes between the workspace's page, the shell's own window around it and the pages from
 * outside that it shows. Those marked as events go to the page; the others come from it.
 */
export const MAIN_WINDOW_EVENTS = Object.freeze({
  maximized: 'window:maximized',
  fullscreenChanged: 'window:fullscreen-changed',
  contentBoundsChanged: 'window:content-bounds-changed',
  dragStart: 'window:drag-start',
  dragEnd: 'window:drag-end',
  scaleFactorChanged: 'display:scale-factor-changed',
  /** An address that the page is to show in one of its own panels. */
  openContent: 'os:open-content',
  shortcut: 'shortcut',
  overlayWindowAction: 'os:overlay-window-action',
  downloadProgress: 'os:download-progress',
  /** Heard by the bridge alone, which joins them. */
  downloadSlice: 'os:download-slice',
  downloadForInternalSave: 'os:download-for-internal-save',
  downloadComplete: 'os:download-complete',
});

export const TOGGLE_FULLSCREEN_CHANNEL = 'shell:toggle-fullscreen';

/** By the number under which the page was told of the download. */
export const DOWNLOAD_CHANNELS = Object.freeze({
  cancel: 'os:download-cancel',
  goOn: 'os:download-go-on',
});

export const MANAGED_BROWSER_CHANNELS = Object.freeze({
  create: 'managed-browser:create',
  destroy: 'managed-browser:destroy',
  requestClose: 'managed-browser:request-close',
  askToLeave: 'managed-browser:ask-to-leave',
  park: 'managed-browser:park',
  unpark: 'managed-browser:unpark',
  setBounds: 'managed-browser:set-bounds',
  setVisible: 'managed-browser:set-visible',
  setModalOcclusion: 'managed-browser:set-modal-occlusion',
  navigate: 'managed-browser:navigate',
  back: 'managed-browser:back',
  forward: 'managed-browser:forward',
  reload: 'managed-browser:reload',
  stop: 'managed-browser:stop',
  setZoom: 'managed-browser:set-zoom',
  focus: 'managed-browser:focus',
  picture: 'managed-browser:picture',
  downloadUrl: 'managed-browser:download-url',
  print: 'managed-browser:print',
  printToPdf: 'managed-browser:print-to-pdf',
  findInPage: 'managed-browser:find-in-page',
  stopFindInPage: 'managed-browser:stop-find-in-page',
  clearSiteData: 'managed-browser:clear-site-data',
  /** An event. */
  event: 'managed-browser:event',
});

export const WORK_GUARD_CHANNELS = Object.freeze({
  /** Events. */
  check: 'work-guard:check',
  cancelled: 'work-guard:cancelled',
  ack: 'work-guard:ack',
  result: 'work-guard:result',
  dirtied: 'work-guard:dirtied',
  confirmDetached: 'shell:confirm-detached-work',
});
