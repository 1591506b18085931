/*
 * Turns progress of a backup or restore into frozen events for one listener, merging the engine's
 * own steps with those told directly by the operation.
 */
import type { Amounts, EngineStep } from '../../../shared/contracts/engine-work.ts';
import { safely } from '../../../shared/guarded.ts';

/**
 * Several engine steps share one name, so a listener can hear "switching" up to four times in a
 * row. `satisfies` makes a new engine step without an entry here a type error.
 */
const ENGINE_STEP = Object.freeze({
  measuring: 'measuring',
  database: 'database',
  files: 'files',
  finishing: 'finishing',
  verifying: 'verifying-backup',
  reading: 'reading',
  'checking-database': 'checking-database',
  updating: 'updating',
  'checking-files': 'checking-files',
  committed: 'switching',
  'store-set-aside': 'switching',
  'store-placed': 'switching',
  'pointer-moved': 'switching',
  'previous-removed': 'cleaning',
  finished: 'cleaning',
} as const satisfies Readonly<Record<EngineStep, string>>);

type OperationStep =
  | 'checking'
  | 'stopping'
  | 'finishing-earlier-restore'
  | 'starting'
  | (typeof ENGINE_STEP)[EngineStep];

export type OperationEvent = Readonly<{ operation: 'backup' | 'restore'; step: OperationStep }> &
  Amounts;

export type OperationEvents = ReturnType<typeof operationEvents>;

export function operationEvents(
  operation: OperationEvent['operation'],
  onEvent: (event: OperationEvent) => void = () => {},
) {
  // A listener that throws must not break the operation it is watching.
  const tell = (step: OperationStep, amounts: Amounts = {}) =>
    safely(() => onEvent(Object.freeze({ operation, step, ...amounts })), undefined);
  return Object.freeze({
    tell: (step: OperationStep) => tell(step),
    /** Passes the engine's own steps on under the names that the windows know. */
    fromEngine: ({ step, ...amounts }: { readonly step: EngineStep } & Amounts) =>
      tell(ENGINE_STEP[step], amounts),
  });
}
