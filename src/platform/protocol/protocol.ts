import type { HostEvents } from './events.ts';
import type { Operations } from './operations.ts';
import type { Questions, SafeAnswers } from './questions.ts';

/**
 * What the main side and a host say to each other: one JSON record a line, UTF-8, in order, over
 * the host's standard input and output. The main side gives every number by which windows, pages,
 * sessions, trays and notifications are named, so it never waits to make one. A host holds no rule
 * of the application: it does what it is told, tells what happens and asks what it may do.
 *
 * The first line to the host is `start`; the host answers with the event `ready`.
 * The end of the host's input means that the main side is gone: the host ends at once.
 */

/** A call without `id` wants no answer; its failure is told as the event `fault`, unless `gone`. */
export type ToHost =
  | { readonly start: StartOptions & { readonly safeAnswers: SafeAnswers } }
  | { readonly id?: number; readonly op: keyof Operations; readonly args: object }
  | { readonly answer: number; readonly value: unknown };

export type FromHost =
  | { readonly re: number; readonly value: unknown }
  | { readonly re: number; readonly error: HostErrorCode; readonly text: string }
  | { readonly event: keyof HostEvents; readonly args: object }
  /** The host stands still until the answer comes. Once the main side is gone, the safe answer holds. */
  | { readonly ask: number; readonly question: keyof Questions; readonly args: object };

/** `gone`: nothing has this number; `unsupported`: this computer cannot; `failed`: it was tried. */
export type HostErrorCode = 'gone' | 'unsupported' | 'failed';

export interface StartOptions {
  readonly name: string;
  /** The folder of the program's icon as PNG files, one for each size; every window bears it. */
  readonly icons: string;
  /** By which Windows keeps the program's windows together in its taskbar. */
  readonly taskbarId?: string | undefined;
  /** Switches of the web engine, such as `host-resolver-rules`; fixed for the whole run. */
  readonly switches: Readonly<Record<string, string>>;
  /** Private schemes, which sessions may answer; fixed for the whole run. */
  readonly schemes: readonly string[];
}
