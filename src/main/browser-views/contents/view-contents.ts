/*
 * Turns what a view's page does into record events for the page around it, and hands requests to
 * navigate, open a window or print to the ports that decide them. `watch` adds the listeners, and
 * from then on the page's own events drive the telling. `introduce` tells the present state
 * instead, for a window that heard none of those events. Both use `tellContent`, which looks into
 * the document itself and so speaks later than the events sent beside it. Permission decisions
 * arrive by page and are matched back to a record.
 */
import { LoadError } from '../../../platform/page-loads.ts';
import { ERROR_ALONE } from '../../../shared/contracts/managed-browser.ts';
import type { WordEditors } from '../editors/word-editors.ts';
import type { PermissionDecision } from '../managed-session-security.ts';
import type { ViewRecord } from '../view-record.ts';
import type { ViewRegistry } from '../view-registry.ts';
import type { AddressRules } from './address-rules.ts';
import type { FindInPage } from './find-in-page.ts';
import { syncWhatsAppWebLayout } from './messaging-layout.ts';
import type { PrintView } from './print-view.ts';
import type { SafetyDecisions } from './safety-decisions.ts';
import { forwardBrowserShortcuts } from './view-keys.ts';
import type { ViewLoads } from './view-loads.ts';
import { historyState, whereabouts } from './whereabouts.ts';

/** What the page around a view hears of the page inside it. */
export type ViewContents = ReturnType<typeof viewContents>;

interface ViewContentsPorts {
  readonly registry: ViewRegistry;
  readonly editors: Pick<
    WordEditors,
    'wordEditorDialogHandler' | 'closeEditorAuthDialog' | 'hasGoneOn'
  >;
  readonly rules: AddressRules;
  readonly safety: Pick<SafetyDecisions, 'reportSensitiveNavigation'>;
  readonly loads: Pick<ViewLoads, 'sendLoadFailure'>;
  readonly find: Pick<FindInPage, 'found' | 'cancelFallback'>;
  readonly print: PrintView;
  /**
   * Not read here: `forwardBrowserShortcuts` gets the whole ports object and takes it from there.
   */
  readonly platform: NodeJS.Platform;
}

/** The engine's errors of a load that ended at the server's certificate. */
const isCertificateError = (errno: number) => errno <= -200 && errno > -300;

/** The engine makes a document also of an answer without content. */
const IS_EMPTY = `['<head></head><body></body>', undefined].includes(document.documentElement?.innerHTML)`;

export function viewContents(ports: ViewContentsPorts) {
  const { registry, editors, rules, safety, loads, find, print } = ports;
  // Called without its registry from here on, so `sendRecordEvent` must not depend on `this`.
  const tell = registry.sendRecordEvent;

  /** What stands in the view, where it is no page to read. */
  async function tellContent(record: ViewRecord) {
    const { page } = record.view;
    // A page that cannot be asked gives null, which counts neither as a PDF nor as empty.
    const read = (what: string) => page.value(what, { apart: true }).catch(() => null);
    if ((await read('document.contentType')) === 'application/pdf') tell(record, { type: 'file' });
    // The emptiness is read only where the page shows an error. `isLoading` comes last because a
    // new load may begin during the read, and the old document's emptiness would then be told of
    // the new one.
    if (!page.isError() || (await read(IS_EMPTY)) !== true || page.isLoading()) return;
    loads.sendLoadFailure(record, new LoadError(ERROR_ALONE, page.url()), 'runtime');
  }

  return Object.freeze({
    /** From now on, and for as long as the page lives. */
    watch(record: ViewRecord) {
      const { page } = record.view;
      page.on('destroyed', () => registry.releaseManagedRecord(record));
      forwardBrowserShortcuts(record, ports);
      page.on('wants-print', () => void print(record, {}).catch(() => {}));
      page.on('wanted-window', wanted => {
        // The editors are asked first; the address rules hear of the window only when the editors
        // do not take it.
        if (!editors.wordEditorDialogHandler(record, wanted)) rules.wantsWindow(record, wanted);
      });
      page.on('will-frame-navigate', event => rules.wantsToGo(record, event));
      page.on('will-redirect', event => rules.isSentOn(record, event));

      page.on('did-start-navigation', () => {
        editors.closeEditorAuthDialog(record);
        find.cancelFallback(record);
        tell(record, { type: 'loading', loading: true, ...historyState(page), url: page.url() });
      });
      const arrived = (url: string) => {
        // The event's own `url` stands after the spread, so it wins over the page's.
        tell(record, { type: 'navigated', ...whereabouts(page), url });
        safety.reportSensitiveNavigation(record, url);
      };
      page.on('did-navigate', url => {
        syncWhatsAppWebLayout(page);
        arrived(url);
        editors.hasGoneOn(record);
      });
      // The document stays the same here, so the layout and the editors are left alone.
      page.on('did-navigate-in-page', arrived);
      page.on('did-finish-load', () => {
        tell(record, { type: 'ready', ...whereabouts(page) });
        tell(record, { type: 'loading', loading: false, ...whereabouts(page) });
        // What it tells comes after both events above, since it waits for the page first.
        void tellContent(record);
      });
      page.on('did-fail-load', error => {
        // -202 counts, for example, and so does -200, but -300 does not. This event carries -2 in
        // place of the engine's number.
        if (isCertificateError(error.errno)) {
          const { message: errorDescription, url } = error;
          const refusal = { errorCode: -2, securityError: 'certificate' } as const;
          tell(record, { type: 'failed', ...refusal, errorDescription, url });
        }
        loads.sendLoadFailure(record, error, 'runtime');
        // Also after a stopped load, of which `sendLoadFailure` says nothing: the loading state
        // must end there too.
        tell(record, { type: 'loading', loading: false, ...whereabouts(page) });
      });

      page.on('title-changed', title => tell(record, { type: 'title', title, url: page.url() }));
      page.on('audible-changed', audible => tell(record, { type: 'audio-state', audible }));
      for (const state of ['responsive', 'unresponsive'] as const) {
        const responsive = state === 'responsive';
        page.on(state, () => tell(record, { type: 'responsive-state', responsive }));
      }
      page.on('process-gone', (reason, exitCode) =>
        tell(record, { type: 'crashed', reason, exitCode }),
      );
      page.on('found', result => find.found(record, result));
      page.on('certificate-refused', (url, error) =>
        tell(record, { type: 'certificate-error', error, url }),
      );
    },
    /** To a window that the view has just come to, with all that it is showing. */
    introduce(record: ViewRecord) {
      const { page } = record.view;
      tell(record, { type: 'navigated', ...whereabouts(page) });
      tell(record, { type: 'ready', ...whereabouts(page) });
      void tellContent(record);
      // After `ready`, so that a page still under way does not look finished.
      if (page.isLoading()) {
        tell(record, { type: 'loading', loading: true, ...historyState(page), url: page.url() });
      }
      if (page.isAudible()) tell(record, { type: 'audio-state', audible: true });
    },
    handleManagedSessionPermissionDecision(decision: PermissionDecision) {
      const { page, eventType: type, permission, status, url, isMissed } = decision;
      // The desktop asks for every document, whether its page wants the clipboard or not.
      if (permission.startsWith('clipboard-')) return;
      const record = registry.records().find(({ view }) => view.page === page);
      // A page without a record has nobody to tell. `isMissed` is left out of the event unless it
      // is set.
      if (record !== undefined) {
        tell(record, { type, permission, status, url, ...(isMissed && { isMissed }) });
      }
    },
  });
}
