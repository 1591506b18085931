import type { EnginePhase, EngineStep } from '../../../src/shared/contracts/engine-work.ts';
import { within } from '../../../src/shared/timers.ts';

const LOOK_EVERY_MS = 100;

/** How an operation tells how far it is and learns that it should stop. */
export interface WorkContext {
  /**
   * Throws once the operation is to stop. Awaited between two blocks or files, it also lets in the
   * message that says so: most of the work is done without waiting for anything else.
   */
  goOn(): Promise<void>;
  phase(name: EnginePhase, done?: number, total?: number): void;
  step(name: EngineStep, done?: number, total?: number): void;
  bytes(done: number, total: number): void;
}

/** Waits for what cannot be broken off, as a flush of the disk, unless the operation is to stop. */
export async function unlessStopped<T>(work: Promise<T>, goOn: WorkContext['goOn']): Promise<T> {
  for (;;) {
    const raced = await within(work, LOOK_EVERY_MS);
    if (raced.end === 'done') return raced.value;
    await goOn();
  }
}
