/*
 * Starts loads for a view and turns their failures into `failed` events. `load` asks the safety
 * check first, then the editors, and only then the page itself; the caller gets either `refused`
 * or `loaded`, not both. `sendLoadFailure` also serves callers that watch a page, and `phase` says
 * where a failure came from.
 */
import { ERR_ABORTED, LoadError } from '../../../platform/page-loads.ts';
import type { LoadFailure } from '../../../shared/contracts/managed-browser.ts';
import { safely } from '../../../shared/guarded.ts';
import type { SiteFilter } from '../../web-safety/site-filter.ts';
import type { WordEditors } from '../editors/word-editors.ts';
import type { TypedPages } from '../typed-pages.ts';
import type { ViewRecord } from '../view-record.ts';
import type { ViewRegistry } from '../view-registry.ts';
import { refusedNavigation } from './address-rules.ts';
import type { SafetyDecisions } from './safety-decisions.ts';
import { whereabouts } from './whereabouts.ts';

/** Loads what the page around a view asks for, and tells it what went wrong. */
export type ViewLoads = ReturnType<typeof viewLoads>;

interface ViewLoadPorts {
  readonly registry: Pick<ViewRegistry, 'sendRecordEvent'>;
  readonly safety: Pick<SafetyDecisions, 'sensitiveNavigationDecision'>;
  readonly siteFilter: Pick<SiteFilter, 'evaluateUrl'>;
  readonly editors: Pick<WordEditors, 'wantsEditor'>;
  readonly typed: Pick<TypedPages, 'of'>;
}

export function viewLoads({ registry, safety, siteFilter, editors, typed }: ViewLoadPorts) {
  function sendLoadFailure(record: ViewRecord, error: unknown, phase: LoadFailure['phase']) {
    if (error instanceof LoadError && error.errno === ERR_ABORTED) return;
    // `||` lets an error with an empty address fall back to the page's own as well.
    const url = (error instanceof LoadError && error.url) || record.view.page.url();
    // Errors of other kinds carry no `errorCode`. A filter that throws yields 'unknown', so the
    // failure is told all the same.
    registry.sendRecordEvent(record, {
      type: 'failed',
      ...(error instanceof LoadError && { errorCode: error.errno }),
      errorDescription: error instanceof Error ? error.message : 'Navigation failed',
      url,
      phase,
      filterDecision: safely(() => siteFilter.evaluateUrl(url), 'unknown'),
    });
  }

  return Object.freeze({
    /** `refused`: why the view does not even go there; `loaded`: settles when the load has ended. */
    load(record: ViewRecord, url: string, phase: 'create' | 'navigate') {
      const refusal = safety.sensitiveNavigationDecision(record, url);
      if (refusal !== null) {
        registry.sendRecordEvent(record, refusedNavigation(refusal, url));
        return { refused: refusal.reason };
      }
      const { page } = record.view;
      // Where no other document came, nothing else says so: it was stopped, or led to a place in the page.
      const tellEnd = () => {
        // Another load is already under way, and the end is not yet to be told.
        if (page.isLoading()) return;
        registry.sendRecordEvent(record, { type: 'loading', loading: false, ...whereabouts(page) });
      };
      const kept = phase === 'create' ? { resumes: record.id, typed: typed.of(record.id) } : {};
      // When an editor takes the address, the page loads nothing and the promise settles at once.
      // A failed load is caught and told here, so `tellEnd` still runs, and `failed` comes before
      // `loading: false`.
      const loaded = editors.wantsEditor(record, { url, byPerson: true })
        ? Promise.resolve()
        : page.load(url, kept).catch(error => sendLoadFailure(record, error, phase));
      return { loaded: loaded.then(tellEnd) };
    },
    sendLoadFailure,
  });
}
