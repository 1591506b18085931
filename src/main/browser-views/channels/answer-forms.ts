import type { Window } from '../../../platform/windows.ts';
import type { managedBrowser } from '../../../shared/contracts/page-bridge/managed-browser.ts';
import { text } from '../../../shared/strict-read.ts';
import { isWordEditor, type ViewRecord } from '../view-record.ts';
import type { ViewRegistry } from '../view-registry.ts';

export type ViewRequest = Exclude<
  keyof typeof managedBrowser,
  'editorProtocol' | 'audioStateProtocol' | 'downloadURL' | 'onEvent'
>;
/** Asked with the window whose own page speaks. */
type Answer = (host: Window, ...values: readonly unknown[]) => unknown;
/** The same for one of its views. */
export type RecordAnswer = (record: ViewRecord, ...values: readonly unknown[]) => unknown;
export type Answers<Request extends ViewRequest> = { readonly [Name in Request]: Answer };

export const SUCCESS = Object.freeze({ success: true });
export const MAX_MANAGED_BROWSER_VIEWS = 32;
export const isSafeId = text(120, { pattern: /^[A-Za-z0-9_.:-]+$/ });

export function refuse(error: string) {
  return Object.freeze({ success: false, error });
}

/** An open document is closed before anything would take its place. */
export const EDITOR_FIRST = refuse('editor-close-required');

/** Finds the view of a request among those of the window that asks. */
export function ownViews(registry: Pick<ViewRegistry, 'find'>) {
  function ownRecord(host: Window, id: unknown): ViewRecord | null {
    const record = isSafeId(id) ? registry.find(id) : null;
    return record?.host === host ? record : null;
  }
  const own =
    (answer: RecordAnswer, refusal = 'Invalid view'): Answer =>
    (host, id, ...values) => {
      const record = ownRecord(host, id);
      return record === null ? refuse(refusal) : answer(record, ...values);
    };
  return {
    ownRecord,
    own,
    ownUnlessEditor: (answer: RecordAnswer) =>
      own((record, ...values) => (isWordEditor(record) ? EDITOR_FIRST : answer(record, ...values))),
  };
}
