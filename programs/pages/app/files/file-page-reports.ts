/**
 * A page that shows a file has no bridge. It reports to the workspace's page by the fragment of its
 * own address, which the workspace's page is told of whenever it changes.
 */
export type FilePageReport =
  /** The file is damaged, or of a kind that cannot be shown. */
  | 'notShown'
  | 'emptyFile'
  /** The user pressed Escape, which the engine never reports as a key without use. */
  | 'escape'
  /** With Ctrl, the user turned the wheel or pressed a key that changes the size of the text. */
  | 'larger'
  | 'smaller'
  | 'normalSize'
  /** The user drags files of the computer over this page, which cannot take them. */
  | 'filesAbove'
  /** Where a film or a song is, in seconds. */
  | `at-${number}`;

const REPORT = /#\d+:(notShown|emptyFile|escape|larger|smaller|normalSize|filesAbove|at-\d+)$/;

let reported = 0;

export function report(what: FilePageReport): void {
  // With a number, because the same fragment again would change no address.
  reported += 1;
  history.replaceState(null, '', `#${reported}:${what}`);
}

/** Returns null for an address that contains no report. */
export function reportIn(address: string): FilePageReport | null {
  return (REPORT.exec(address)?.[1] ?? null) as FilePageReport | null;
}
