/*
 * Lets a start end early with a code, and turns whatever error ended it into the 'unavailable'
 * state. During a stop the error is only logged, so the 'stopping' phase stays.
 */
import { workSpaceOf } from '../../../../shared/contracts/engine-work.ts';
import type { SpaceShortage } from '../../../../shared/contracts/local-window-contract.ts';
import { isRecord } from '../../../../shared/strict-read.ts';
import { type ApplicationCore, codeOf, RETRYABLE_CODES } from '../application-core.ts';

/** Ends a start with a code that the person is shown. */
export class StartStopped extends Error {
  override readonly name = 'StartStopped';
  readonly code: string;
  readonly retryable: boolean;

  /**
   * Without a second argument the code decides by the shared table; a caller that knows better
   * passes its own answer.
   */
  constructor(code: string, retryable: boolean = RETRYABLE_CODES.includes(code)) {
    super(code);
    this.code = code;
    this.retryable = retryable;
  }
}

export function startStopped(core: ApplicationCore, error: unknown): void {
  const { store, log, options } = core;
  const code = codeOf(error);
  if (core.stopping()) {
    log(`the start ended with the stop: ${code}`);
    return;
  }
  // A StartStopped keeps the answer it was made with, even where the table would say otherwise.
  const retryable =
    error instanceof StartStopped ? error.retryable : RETRYABLE_CODES.includes(code);
  const space = spaceOf(error, code, options.platform);
  log(`start stopped: ${code}`);
  store.set({
    phase: 'unavailable',
    unavailable: Object.freeze({ code, part: null, retryable, ...(space && { space }) }),
    busy: false,
    updateStep: null,
    updateProgress: null,
  });
}

/** How much room is missing and where, in the units in which the system shows sizes. */
function spaceOf(error: unknown, code: string, platform: string): SpaceShortage | null {
  if (code !== 'LOCAL_ENGINE_NO_SPACE' || !isRecord(error)) return null;
  // A null report adds no `space` member to the state. The unit matters: 5,000,000,000 bytes are
  // 5.0 GB when divided by 1000 three times, but about 4.7 when divided by 1024.
  const report = workSpaceOf(error.space);
  return report && Object.freeze({ ...report, unitBytes: platform === 'win32' ? 1024 : 1000 });
}
