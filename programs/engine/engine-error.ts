import { codeOf } from '../../src/shared/coded-error.ts';
import type { SpaceReport } from '../../src/shared/contracts/engine-work.ts';
import { ProgramError } from '../shared/program-error.ts';

/** Why the engine did not do what it was asked; the main side gives each code its meaning. */
type EngineCode =
  | 'LOCAL_ENGINE_ALREADY_EXISTS'
  | 'LOCAL_ENGINE_ARCHIVE_DATABASE_ONLY'
  | 'LOCAL_ENGINE_ARCHIVE_INVALID'
  | 'LOCAL_ENGINE_CANCELLED'
  | 'LOCAL_ENGINE_CHAIN_INVALID'
  | 'LOCAL_ENGINE_DATABASE_DAMAGED'
  | 'LOCAL_ENGINE_DATABASE_KEY_REJECTED'
  | 'LOCAL_ENGINE_DATABASE_MISSING'
  | 'LOCAL_ENGINE_FILE_STORE_IN_USE'
  | 'LOCAL_ENGINE_FILE_STORE_KEY_REJECTED'
  | 'LOCAL_ENGINE_LOCKED'
  | 'LOCAL_ENGINE_MADE_BY_NEWER_VERSION'
  | 'LOCAL_ENGINE_NO_SPACE'
  | 'LOCAL_ENGINE_REQUEST_INVALID'
  | 'LOCAL_ENGINE_SCHEMA_DIVERGED'
  | 'LOCAL_ENGINE_SCHEMA_NEWER'
  | 'LOCAL_ENGINE_SCHEMA_OLDER'
  | 'LOCAL_ENGINE_SWITCH_PENDING'
  | 'LOCAL_ENGINE_VERSION_MISMATCH'
  | 'LOCAL_ENGINE_WRONG_KEY';

export class EngineError extends ProgramError {
  declare readonly code: EngineCode;
  readonly space: SpaceReport | null;

  constructor(code: EngineCode, space: SpaceReport | null = null) {
    super(code);
    this.space = space;
  }
}

export function hasCode(error: unknown, ...codes: readonly string[]): boolean {
  return codes.includes(codeOf(error, ''));
}

/** A backup that is damaged, cut off, or none at all. */
export function archiveInvalid(): EngineError {
  return new EngineError('LOCAL_ENGINE_ARCHIVE_INVALID');
}
