import type { Outcome } from '../../../../shared/coded-error.ts';
import type { OperationResult } from '../../../../shared/contracts/local-window-contract.ts';
import type { OperationEvent } from '../../backup/operation-events.ts';
import { doneOf, operationNote } from '../../backup/operation-note.ts';
import type { OperationRequest } from '../../backup/operation-results.ts';
import { pauseText, watchWindowPauses } from '../../engine/window-pauses.ts';
import type { ApplicationCore } from '../application-core.ts';
import type { Operation } from '../application-state.ts';

export const OPERATION_FAILED = {
  backup: 'LOCAL_BACKUP_FAILED',
  restore: 'LOCAL_RESTORE_FAILED',
} as const;

const SAID = {
  backup: { done: 'a backup was saved', refused: 'a backup was refused' },
  restore: { done: 'a backup was restored', refused: 'a restore was refused' },
} as const;

/** From these steps on a cancel comes too late. */
const DECIDED: ReadonlySet<OperationEvent['step']> = new Set(['switching', 'starting']);

export type Ended = Outcome<{ readonly damagedObjects?: number }>;

/** Runs a backup or a restore under its card, which stays for the caller to take away. */
export async function showOperation(
  { store, log }: ApplicationCore,
  kind: Operation['kind'],
  operate: (request: Pick<OperationRequest, 'onEvent' | 'signal'>) => Promise<Ended>,
): Promise<OperationResult> {
  const end = new AbortController();
  const { signal } = end;
  let isDecided = false;
  function show(progress: Omit<Operation, 'kind' | 'cancel'>) {
    const mayCancel = !isDecided && !signal.aborted;
    const operation = Object.freeze({ kind, ...progress, ...(mayCancel && { cancel }) });
    store.set({ result: null, operation });
  }
  function cancel() {
    end.abort();
    show({ step: 'cancelling' });
  }
  function onEvent({ operation: _, ...progress }: OperationEvent) {
    isDecided ||= DECIDED.has(progress.step);
    // What was under way may tell of itself once more.
    if (isDecided || !signal.aborted) show(progress);
  }
  show({ step: 'checking' });
  const pauses = watchWindowPauses();
  const result = await operate({ onEvent, signal }).then(
    outcome => resultOf(kind, outcome),
    () => refusalOf(kind, OPERATION_FAILED[kind]),
  );
  const said = result.ok ? SAID[kind].done : `${SAID[kind].refused}: ${result.code}`;
  void pauses.stop().then(longest => log(`${said} (${pauseText(longest)})`));
  return result;
}

/** What the person is told of it. */
export function resultOf(kind: Operation['kind'], ended: Ended): OperationResult {
  return ended.ok ? doneOf(kind, ended.damagedObjects) : refusalOf(kind, ended.code);
}

export function refusalOf(kind: Operation['kind'], code: string): OperationResult {
  return Object.freeze({ kind, ok: false, code });
}

/** Shown at every start, too, until the person has read it. */
export async function tellEnded(
  { store, folders }: Pick<ApplicationCore, 'store' | 'folders'>,
  result: OperationResult,
): Promise<void> {
  // First, or whoever reads it at once would be told again.
  await operationNote(folders.local).ended(result);
  store.set({ result });
}
