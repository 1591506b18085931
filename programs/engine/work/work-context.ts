import type { EnginePhase, EngineStep } from '../../../src/shared/contracts/engine-work.ts';

/** How an operation tells how far it is and learns that it should stop. */
export interface WorkContext {
  /** Aborts with the error that the operation is to fail with. */
  readonly signal: AbortSignal;
  phase(name: EnginePhase, done?: number, total?: number): void;
  step(name: EngineStep, done?: number, total?: number): void;
  bytes(done: number, total: number): void;
}
