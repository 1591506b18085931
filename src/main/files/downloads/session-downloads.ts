/*
 * Listens for the downloads of every session it is given and decides which may run. The default
 * session's are refused, the page session's go through createPageDownloads, and those of sessions
 * created later are judged by viewRefusal. Refusals are worked out anew from the gate at each
 * download. What is allowed gathers in inFlight, the set that cancelAll works through.
 */
import type { Download, Session } from '../../../platform/sessions.ts';
import { LOCAL_ORIGIN } from '../../../shared/contracts/local-constants.ts';
import { files } from '../../../shared/contracts/page-bridge/file-families.ts';
import { navigation } from '../../../shared/contracts/page-bridge/shell-families.ts';
import { guarded, type Log } from '../../../shared/guarded.ts';
import { sanitizeIpcFilename } from '../../../shared/safe-file-name.ts';
import type { Clock } from '../../../shared/timers.ts';
import type { PageDesktop } from '../../page-gate/doors/page-desktop.ts';
import { dialogWindowFacts } from '../../page-gate/doors/page-dialogs.ts';
import type { PageGate } from '../../page-gate/page-gate.ts';
import { tellPage } from '../../utils/tell-page.ts';
import { createPageDownloads, type PageDownloadRefusal } from './page-downloads.ts';

interface SessionDownloadPorts {
  readonly desktop: PageDesktop;
  readonly gate: PageGate;
  readonly pageSession: Session;
  /** An operation closed the pages, and nothing of this unlock is saved any more. */
  readonly closedForOperation: () => boolean;
  readonly dialogTitle: () => string;
  readonly clock: Clock;
  readonly log: Log;
}

/**
 * No session saves anything unasked: the workspace's page by its own rules, embedded views while
 * the person can look at them, and the default session nothing at all.
 */
export function sessionDownloads(ports: SessionDownloadPorts) {
  const { desktop, gate, pageSession, closedForOperation, log } = ports;
  const { sessions, application: app } = desktop;
  const inFlight = new Set<Download>();

  // A completed or cancelled download leaves the set by itself; an interrupted one stays in it
  // until cancelAll.
  function track(item: Download) {
    inFlight.add(item);
    // What has come of one that broke off is there until it is cancelled.
    item.on('done', how => how === 'interrupted' || inFlight.delete(item));
  }

  // The first reason that holds is the one logged, so a locked workspace in cover mode reports the
  // lock. A lock still under way refuses too, even while the epoch is not yet null.
  function pageRefusal(): PageDownloadRefusal | null {
    if (gate.pageGateEpoch() === null) return 'LOCAL_PAGE_DOWNLOAD_LOCKED';
    if (gate.secretEntryHeld()) return 'LOCAL_PAGE_DOWNLOAD_SECRET_ENTRY';
    if (gate.coverModeActive()) return 'LOCAL_PAGE_DOWNLOAD_COVERED';
    if (gate.lockInProgress()) return 'LOCAL_PAGE_DOWNLOAD_LOCKED';
    return closedForOperation() ? 'LOCAL_PAGE_DOWNLOAD_DURING_BACKUP' : null;
  }

  function viewRefusal() {
    if (gate.pageGateEpoch() === null) return 'LOCAL_VIEW_DOWNLOAD_LOCKED';
    if (gate.coverModeActive()) return 'LOCAL_VIEW_DOWNLOAD_COVERED';
    return closedForOperation() ? 'LOCAL_VIEW_DOWNLOAD_DURING_BACKUP' : null;
  }

  // The spread stands first so that the fields below win over any of the same name in the ports.
  const pageDownloads = createPageDownloads({
    ...ports,
    pageOrigin: LOCAL_ORIGIN,
    refusal: pageRefusal,
    downloadsFolder: () => app.folder('downloads'),
    // Null makes the save dialog offer the fallback name instead of the suggested one.
    safeName(name) {
      const safe = sanitizeIpcFilename(name);
      return safe.ok ? safe.filename : null;
    },
    // Runs after a download of the workspace's own address was refused: the page is told to save
    // instead. Without a page nobody is told.
    wantsCopy: page => page && tellPage(page, navigation.onShortcut, 'save'),
    tellEnd: (page, path) => page && tellPage(page, files.onFileDownloaded, path),
    dialogOpened: gate.pageFileDialogOpened,
    mark: desktop.markAsDownload,
    track,
    windowFacts: page => dialogWindowFacts(page && desktop.windows.ofPage(page)),
  });

  sessions.default.on('download', event => {
    event.preventDefault();
    log('local-shell download refused: LOCAL_PAGE_DOWNLOAD_REFUSED');
  });
  pageSession.on('download', pageDownloads.onWillDownload);
  sessions.on('created', session => {
    session.on('download', (event, item) => {
      const refusal = viewRefusal();
      // A view's download gets no dialog options and no message to a page here; it is only
      // tracked, so that cancelAll reaches it.
      if (refusal === null) return track(item);
      event.preventDefault();
      log(`local-shell view download refused: ${refusal}`);
    });
  });

  return Object.freeze({
    cancelAll() {
      // Goes through a copy, since a cancelled item can report its end and delete itself from the
      // set during the loop. The clearing afterwards drops interrupted items too.
      for (const item of [...inFlight]) guarded(log, 'local-shell cancel download', item.cancel);
      inFlight.clear();
    },
  });
}
