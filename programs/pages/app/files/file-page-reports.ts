/**
 * What a page that shows a file reports to the workspace's page. It writes the report into the
 * fragment of its own address, because it has no access to the main side. The workspace's page is
 * notified of each new address.
 */
export type FilePageReport =
  /** The file is damaged, or of a kind that cannot be shown. */
  | 'notShown'
  | 'emptyFile'
  /** The user pressed Escape. Unlike other keys that the page doesn't use, Qt doesn't report it. */
  | 'escape'
  /**
   * The user wants to change the text size, with Ctrl and a key or with Ctrl and the mouse wheel.
   */
  | 'larger'
  | 'smaller'
  | 'normalSize'
  /**
   * The user drags files from another program over this page. Only the workspace's page can save
   * them.
   */
  | 'filesAbove'
  /** The current position in a video or a sound file, in seconds. */
  | `at-${number}`;

const REPORT = /#\d+:(notShown|emptyFile|escape|larger|smaller|normalSize|filesAbove|at-\d+)$/;

let reported = 0;

export function report(what: FilePageReport): void {
  // The number makes each address a new one, even if the same report is sent again.
  reported += 1;
  history.replaceState(null, '', `#${reported}:${what}`);
}

/** Returns null for an address that contains no report. */
export function readReport(address: string): FilePageReport | null {
  return (REPORT.exec(address)?.[1] ?? null) as FilePageReport | null;
}
