import { codedError } from '../shared/coded-error.ts';
import type { CurtainPlace } from './curtain.ts';
import type { HostEvents } from './protocol/events.ts';
import type { Operations } from './protocol/operations.ts';
import type { StartOptions } from './protocol/protocol.ts';
import type { Questions } from './protocol/questions.ts';

export type Arguments<Op extends keyof Operations> = Parameters<Operations[Op]>[0];
export type Answer<Op extends keyof Operations> = ReturnType<Operations[Op]>;

/** The desktop's other side: a window host, or a host in memory for tests. */
export interface Host {
  /** A start will follow: what needs no options can begin. */
  prepare(): void;
  /** Resolves after the event `ready`; what was asked before is done first of all. */
  start(options: StartOptions): Promise<void>;
  /** Rejects with a `HostError`. */
  call<Op extends keyof Operations>(op: Op, args: Arguments<Op>): Promise<Answer<Op>>;
  /** Wants no answer; a failure is the event `fault`, unless the thing had ended meanwhile. */
  tell<Op extends keyof Operations>(op: Op, args: Arguments<Op>): void;
  on<Name extends keyof HostEvents>(name: Name, hear: (args: HostEvents[Name]) => void): () => void;
  /** One for each question. */
  answer<Name extends keyof Questions>(
    question: Name,
    decide: (args: Parameters<Questions[Name]>[0]) => ReturnType<Questions[Name]>,
  ): void;
  /** Windows will be shown that are to go at once when they go. */
  prepareToVacate(): void;
  /**
   * What stands in this place was told to go. Where the host has no time for it, a curtain falls
   * there in a moment and stays until all has gone.
   */
  vacate(place: CurtainPlace): void;
  /** A host that has not done by then what it was told before is ended, and lost. */
  mustAnswer(ms: number): void;
  /** Told once, from `start` on, unless `end` was called before. */
  onLost(hear: (reason: HostLoss) => void): void;
  /** Takes everything on the screen away at once. */
  end(): void;
}

const PACKAGES =
  'PySide6 or PyQt6 with its web engine, pikepdf and psutil (on Debian: sudo apt install python3-pyqt6.qtwebengine python3-pyqt6.qtwebchannel python3-pyqt6.qtpdf python3-pikepdf python3-psutil)';

/** What the terminal and the log say of each way to lose the host. */
export const HOST_LOSSES = Object.freeze({
  'without-python': `it shows no window without Python 3: install it, with ${PACKAGES}`,
  'without-packages': `it shows no window without what Python lacks here: install ${PACKAGES}`,
  unbegun:
    'its window host could not begin, and says why in the terminal: it needs a screen, a whole Qt, and its own files as they were installed',
  ended: 'its window host has ended',
  silent: 'its window host does not answer',
  /** It had to by a certain time. */
  overdue: 'its window host did not answer in time',
});

export type HostLoss = keyof typeof HOST_LOSSES;

export class HostError extends codedError('HostError', {
  gone: 'The window, page or session is gone.',
  unsupported: 'This computer cannot do that.',
  failed: 'The window host could not do that.',
  lost: 'The window host is gone.',
}) {}
