/*
 * Answers a window's requests to make, close, park and take back its views. Ids arrive unchecked,
 * so they pass through ownViews or isSafeId before a record is used. A record whose host is null
 * is parked: destroy leaves it standing, and unpark hands it to the host that asks. Wishes and
 * typed text are looked up by id, not by record, so askToLeave can still answer for a view that
 * the registry no longer holds.
 */
import { fieldsOf } from '../../../shared/strict-read.ts';
import type { PageGate } from '../../page-gate/page-gate.ts';
import type { ClosedEditors } from '../editors/closed-editors.ts';
import type { WordEditors } from '../editors/word-editors.ts';
import type { FileViews } from '../files/file-views.ts';
import type { Parking } from '../parking.ts';
import type { TypedPages } from '../typed-pages.ts';
import { isWordEditor, type ViewRecord } from '../view-record.ts';
import type { ViewRegistry } from '../view-registry.ts';
import type { WishesToStay } from '../wishes-to-stay.ts';
import {
  type Answers,
  EDITOR_FIRST,
  isSafeId,
  MAX_MANAGED_BROWSER_VIEWS,
  ownViews,
  refuse,
  SUCCESS,
} from './answer-forms.ts';
import type { ViewMaker } from './create-view.ts';

interface LifeAnswerPorts {
  readonly create: ViewMaker;
  readonly files: FileViews;
  readonly registry: ViewRegistry;
  readonly parking: Parking;
  readonly editors: Pick<WordEditors, 'requestWordEditorClose'>;
  readonly closedEditors: Pick<ClosedEditors, 'pageOf'>;
  readonly wishes: Pick<WishesToStay, 'forget' | 'isWaiting'>;
  readonly typed: Pick<TypedPages, 'comesBack' | 'forget' | 'of'>;
  readonly gate: Pick<PageGate, 'reloadInProgress'>;
}

/** How views come, go, and pass from one window to another. */
export function lifeAnswers({
  create,
  files,
  registry,
  parking,
  editors,
  closedEditors,
  wishes,
  typed,
  gate,
}: LifeAnswerPorts): Answers<
  'create' | 'destroy' | 'requestClose' | 'askToLeave' | 'park' | 'unpark'
> {
  const { ownRecord, ownUnlessEditor } = ownViews(registry);
  const destroy = ownUnlessEditor(record => {
    registry.destroyManagedBrowserView(record);
    return SUCCESS;
  });
  const askPage = ownUnlessEditor(async (record, options) => {
    const unattended = fieldsOf(options).unattended === true;
    const leaves = await record.view.page.askToLeave({ unattended });
    // The typed text is asked about only when the page refused and a reload is under way. A page
    // that refuses at another time stays, whatever was typed in it.
    const losesNothing = leaves || (gate.reloadInProgress() && (await typed.comesBack(record)));
    return { success: true, leaves: losesNothing };
  });
  return {
    create(host, asked) {
      const options = fieldsOf(asked);
      return options.file === undefined ? create(host, options) : files.create(host, options);
    },
    destroy(host, id) {
      if (!isSafeId(id)) return destroy(host, id);
      const record = registry.find(id);
      // A missing record gives undefined here, not null, so only a parked view takes this exit.
      // Its wishes and typed text are kept along with it.
      if (record?.host === null) return { success: true, parked: true };
      // For a view of another host nothing is forgotten: only its own host, or a request for a
      // view already gone, gets this far.
      if (record === null || record.host === host) {
        wishes.forget(id);
        typed.forget(id);
      }
      return destroy(host, id);
    },
    requestClose(host, id) {
      // This comes before ownRecord, because an editor that has closed has no record left to find.
      // The page id must match, so only the page recorded for that editor hears that it is closed.
      if (isSafeId(id) && registry.find(id) === null && closedEditors.pageOf(id) === host.page.id) {
        return { success: true, closed: true };
      }
      const record = ownRecord(host, id);
      return record?.editor
        ? editors.requestWordEditorClose(record)
        : { success: false, closed: false, reason: 'invalid_editor' };
    },
    askToLeave(host, id, options) {
      if (!isSafeId(id) || registry.find(id) !== null) return askPage(host, id, options);
      // Since a lock its page waits until the person comes back to it, and what they typed there too.
      const hasTyped = wishes.isWaiting(id) || typed.of(id) !== '';
      return { success: true, leaves: gate.reloadInProgress() || !hasTyped };
    },
    park(host, ids) {
      if (!isIdList(ids)) return refuse('Invalid ids');
      // A set, so that a view named twice is parked once.
      const records = new Set<ViewRecord>();
      // All or none: a window that takes half of them would show half a page.
      for (const id of ids) {
        const record = ownRecord(host, id);
        if (record === null) return refuse('Invalid view');
        if (isWordEditor(record)) return EDITOR_FIRST;
        records.add(record);
      }
      for (const record of records) parking.parkRecord(record);
      return SUCCESS;
    },
    unpark(host, ids) {
      if (!isIdList(ids)) return refuse('Invalid ids');
      let restored = 0;
      for (const id of ids) {
        const record = isSafeId(id) ? registry.find(id) : null;
        if (record === null || record.host !== null) continue;
        parking.unpark(record, host);
        restored += 1;
      }
      // Unlike park, this takes what it can: of three ids with one parked view, restored is 1 and
      // success is true; with none parked they are 0 and false.
      return { success: restored > 0, restored };
    },
  };
}

/**
 * Checks only the list and its length, from 1 to the maximum. The elements stay unknown, and the
 * callers check each one.
 */
function isIdList(value: unknown): value is readonly unknown[] {
  return Array.isArray(value) && value.length > 0 && value.length <= MAX_MANAGED_BROWSER_VIEWS;
}
