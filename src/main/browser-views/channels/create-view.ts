/*
 * Makes the view a page asks for, or hands it one that already exists under the same id. The
 * checks run from the id through the record already known to the partition, and the first that
 * fails ends the request with a refusal. A new view gets its partition's rules before it is
 * created, and is registered, watched and placed before its first page loads. Adopting or retaking
 * a view loads nothing here.
 */
import type { EmbeddedView } from '../../../platform/views.ts';
import type { Window } from '../../../platform/windows.ts';
import { TOO_MANY_VIEWS, VIEW_ELSEWHERE } from '../../../shared/contracts/managed-browser.ts';
import type { Fields } from '../../../shared/strict-read.ts';
import { PAGE_KINDS } from '../../page-gate/page-kinds.ts';
import type { PageModuleGround } from '../../page-gate/page-modules.ts';
import { isWebAppPartition, normalizePartition } from '../../web-safety/browser-partitions.ts';
import type { PartitionFence } from '../../web-safety/partition-fence.ts';
import type { ViewContents } from '../contents/view-contents.ts';
import type { ViewLoads } from '../contents/view-loads.ts';
import { whereabouts } from '../contents/whereabouts.ts';
import type { DownloadRouting } from '../downloads/download-routing.ts';
import type { ClosedEditors } from '../editors/closed-editors.ts';
import type { WordEditor, WordEditors } from '../editors/word-editors.ts';
import { loadableUrl } from '../loadable-url.ts';
import type { ManagedSessionSecurity } from '../managed-session-security.ts';
import type { Parking } from '../parking.ts';
import type { ViewPlacement } from '../view-placement.ts';
import { isWordEditor, type ViewRecord } from '../view-record.ts';
import type { ViewRegistry } from '../view-registry.ts';
import type { WishesToStay } from '../wishes-to-stay.ts';
import { isSafeId, MAX_MANAGED_BROWSER_VIEWS, refuse, SUCCESS } from './answer-forms.ts';

/** What stands around every partition before it shows its first page. */
export interface PartitionRules {
  readonly fence: PartitionFence;
  readonly sessionSecurity: ManagedSessionSecurity;
  readonly downloadRouting: DownloadRouting;
}

interface ViewMakerPorts extends PartitionRules {
  readonly desktop: Pick<PageModuleGround['desktop'], 'sessions' | 'views'>;
  readonly registry: ViewRegistry;
  readonly placement: ViewPlacement;
  readonly parking: Parking;
  readonly contents: ViewContents;
  readonly loads: ViewLoads;
  readonly editors: WordEditors;
  readonly closedEditors: ClosedEditors;
  readonly wishes: Pick<WishesToStay, 'forget'>;
}

export type ViewMaker = (host: Window, options: Fields) => { readonly success: boolean };

/** A page asks for a view: it gets a new one, or the one that another window sent it. */
export function viewMaker(ports: ViewMakerPorts): ViewMaker {
  const { desktop, registry, placement, parking, contents, loads, editors, closedEditors } = ports;

  return (host, options) => {
    const { id, editorKind } = options;
    if (!isSafeId(id)) return refuse('Invalid browser id');
    if (editorKind !== undefined && editorKind !== 'word') return refuse('Invalid editor kind');
    const wantsEditor = editorKind === 'word';
    // Null means the id is free; a record whose `host` is null stands in no window, and any other
    // belongs to the window in `host`.
    const known = registry.find(id);

    /** The page will ask to close the document that it did not get. */
    const rejectCreate = (error: string) => {
      // Only a refused editor with no record is remembered, and not when another page is already
      // noted for that id.
      const owner = closedEditors.pageOf(id);
      const isOwn = owner === null || owner === host.page.id;
      if (wantsEditor && known === null && isOwn) closedEditors.remember(id, host.page);
      return refuse(error);
    };

    // Null for a website too, which is why the refusal below also asks `wantsEditor`.
    const editor = wantsEditor ? editors.editorFor(options.partition, options.url) : null;
    if (wantsEditor && editor === null) {
      return rejectCreate('Invalid Word editor origin or partition');
    }
    // Without a record `known?.host` is undefined, not null, so a free id passes on to the steps
    // below.
    if (known?.host === null) return adopt(known, host, options);
    if (known !== null && known.host !== host) {
      // Only a request for an editor can win the view back. Otherwise its holder is brought
      // forward and the asker learns that it is elsewhere.
      if (editor !== null && editors.giveBack(known)) return adopt(known, host, options);
      editors.bringForward(known);
      return refuse(VIEW_ELSEWHERE);
    }
    // From here on a known record is this window's own. An open document leaves here, so it never
    // reaches the destruction below.
    if (known !== null && isWordEditor(known)) return takeAgain(known, options);
    // Editors made here count too, since `show` gives each record a null `file`. With 31 such
    // records a new id still gets in, with 32 it is refused; a known id is let through because its
    // view is replaced.
    const websites = registry.records().filter(({ file }) => file === null);
    if (known === null && websites.length >= MAX_MANAGED_BROWSER_VIEWS) {
      return rejectCreate(TOO_MANY_VIEWS);
    }
    // Read before the old view is destroyed, so a bad partition leaves that view standing.
    const partition = normalizePartition(options.partition);
    if (partition === null) return rejectCreate('Invalid partition');
    if (known !== null) registry.destroyManagedBrowserView(known);

    const view = makeView(partition, editor);
    if ('error' in view) return rejectCreate(view.error);
    show({ id, partition, view, host, editor }, options);
    return SUCCESS;
  };

  function adopt(record: ViewRecord, host: Window, options: Fields) {
    // An unusable partition normalizes to null, which matches no record and is refused as well.
    if (normalizePartition(options.partition) !== record.partition) {
      return refuse('Partition mismatch');
    }
    parking.adoptParkedRecord(record, host, options);
    return ADOPTED;
  }

  function takeAgain(record: ViewRecord, options: Fields) {
    const { editorKind, partition, url } = options;
    // A website request under the id of an open document is refused here too, as its `editorKind`
    // is not 'word'.
    if (editorKind !== 'word' || !editors.isSameEditor(record, partition, url)) {
      return refuse('Close the current Word editor before replacing it');
    }
    placement.applyHostedGeometry(record, options);
    // The document stays as it is and no load will report it, so the page is told here where the
    // view stands.
    registry.sendRecordEvent(record, { type: 'ready', ...whereabouts(record.view.page) });
    return ADOPTED;
  }

  function makeView(
    partition: string,
    editor: WordEditor | null,
  ): EmbeddedView | { readonly error: string } {
    try {
      // The fence, the session's security and the download routing come before `create`, so no
      // view exists on a partition that lacks them.
      ports.fence.applyFilterToPartition(partition);
      const secured = ports.sessionSecurity.installManagedSessionSecurity(
        partition,
        contents.handleManagedSessionPermissionDecision,
      );
      if (!secured.success) return secured;
      ports.downloadRouting.ensureDownloadRoutingForPartition(partition);
      return desktop.views.create({
        session: desktop.sessions.fromPartition(partition),
        rule: editor === null ? PAGE_KINDS.outside : PAGE_KINDS.document,
        mediaNeedsGesture: isWebAppPartition(partition),
      });
    } catch {
      // Whatever throws above becomes an ordinary refusal; the caller tells it from a view by the
      // `error` key.
      return { error: 'Could not create managed browser view' };
    }
  }

  function show(
    made: Pick<ViewRecord, 'id' | 'partition' | 'view'> & {
      readonly host: Window;
      readonly editor: WordEditor | null;
    },
    options: Fields,
  ) {
    // Starts hidden and without bounds; `applyHostedGeometry` below works from the page's options.
    const record: ViewRecord = {
      ...made,
      file: null,
      visible: false,
      zIndex: 0,
      lastCssBounds: null,
      generation: registry.nextGeneration(),
    };
    // What was noted under this id belonged to an earlier view and must not carry over to the new
    // one.
    closedEditors.forget(record.id);
    ports.wishes.forget(record.id);
    registry.register(record);
    // Watching begins before the load, so that nothing of the first page is missed.
    contents.watch(record);
    placement.applyHostedGeometry(record, options);
    // With no loadable address the view stays empty, and the request still succeeds.
    const url = loadableUrl(options.url);
    if (url !== null) loads.load(record, url, 'create');
  }
}

/**
 * One frozen object serves every adoption; `adopted` tells the page that the view was there
 * before.
 */
const ADOPTED = Object.freeze({ success: true, adopted: true });
