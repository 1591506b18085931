import { codeOf } from '../../../shared/coded-error.ts';
import type { SpaceReport } from '../../../shared/contracts/engine-work.ts';

/** The worker ended before it answered: the operation may or may not have taken effect. */
export const LOCAL_ENGINE_WORKER_ENDED = 'LOCAL_ENGINE_WORKER_ENDED';
/** The operation was refused on this side; nothing reached a worker. */
export const LOCAL_ENGINE_CONFIG_INVALID = 'LOCAL_ENGINE_CONFIG_INVALID';

export class EngineWorkError extends Error {
  override readonly name = 'EngineWorkError';
  /** Absent when the worker failed without one. */
  declare readonly code?: string;
  declare readonly space?: SpaceReport;

  constructor({ code, space }: { readonly code?: string; readonly space?: SpaceReport } = {}) {
    super(code ? `${code}: the engine's work was refused` : "The engine's work did not finish.");
    if (code !== undefined) this.code = code;
    if (space !== undefined) this.space = space;
  }
}

export function isEngineWorkerEnded(error: unknown): boolean {
  return codeOf(error, null) === LOCAL_ENGINE_WORKER_ENDED;
}
