/** How a page brings files to the computer and back, prints and scans. Only the page speaks here. */
export const FILE_CHANNELS = Object.freeze({
  save: 'file:save',
  saveToComputer: 'file:save-to-computer',
  openSavedToComputer: 'file:open-saved-to-computer',
  stageForDrag: 'file:stage-for-drag',
  startDrag: 'file:start-drag',
  revealInFolder: 'shell:reveal-in-folder',
  copyPath: 'clipboard:copy-path',
});

/** Of files that cross in one piece: kept in the workspace, or staged to be dragged out of it. */
export const INTERNAL_SAVE_MAX_BYTES = 50 * 1024 * 1024;
export const DRAG_STAGE_MAX_BYTES = 50 * 1024 * 1024;

export const PRINT_CHANNELS = Object.freeze({
  document: 'print:document',
  toPdf: 'print:to-pdf',
  htmlToPdf: 'print:html-to-pdf-stream',
  wholeHtmlToPdf: 'print:html-to-pdf',
  screenshot: 'capture:screenshot',
});

export const SCAN_CHANNELS = Object.freeze({
  hasNaps2: 'scan:has-naps2',
  diagnostic: 'scan:diagnostic',
  listDevices: 'scan:list-devices',
  scan: 'scan:document',
  openInstallPage: 'scan:open-naps2-install',
});
