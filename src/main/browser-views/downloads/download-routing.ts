import { rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from '../../../platform/pages.ts';
import type { Download, Sessions } from '../../../platform/sessions.ts';
import { codeOf, errorName } from '../../../shared/coded-error.ts';
import { shell } from '../../../shared/contracts/page-bridge/shell-families.ts';
import {
  type DownloadComplete,
  type DownloadProgress,
  MAX_INTERNAL_DOWNLOAD_BYTES,
} from '../../../shared/contracts/page-downloads.ts';
import { type Log, safely } from '../../../shared/guarded.ts';
import { clearLeftFolders, isOwnFolder, makeRunFolder } from '../../../shared/run-folders.ts';
import { sanitizeIpcFilename } from '../../../shared/safe-file-name.ts';
import { type Clock, systemClock } from '../../../shared/timers.ts';
import type { WorkspacePage } from '../../main-window/workspace-page.ts';
import { tellPage } from '../../utils/tell-page.ts';
import { handOverDownload, type StagedFile } from './download-hand-over.ts';

const PROGRESS_MS = 100;
const STAGING = 'vimra-local-download-staging';

/** What pages from outside download goes to the workspace's page, which keeps it in the workspace. */
export type DownloadRouting = ReturnType<typeof createDownloadRouting>;

interface DownloadRoutingPorts {
  readonly sessions: Pick<Sessions, 'fromPartition'>;
  readonly workspacePage: Pick<WorkspacePage, 'deliver' | 'onBeforeMainWindowRebuild'>;
  readonly temporaryFolder: string;
  readonly clock?: Clock | undefined;
  readonly log?: Log | undefined;
}

export function createDownloadRouting({
  sessions,
  workspacePage,
  temporaryFolder,
  clock = systemClock,
  log = console.error,
}: DownloadRoutingPorts) {
  const routed = new Set<string>();
  const underWay = new Map<string, Download>();
  /** What has come of them waits on the disk, as long as the page knows of it. */
  const brokenOff = new Map<string, { readonly file: StagedFile; readonly item: Download }>();
  let sequence = 0;
  let staging = '';

  void clearLeftFolders(temporaryFolder, STAGING);
  workspacePage.onBeforeMainWindowRebuild(() => {
    for (const { item } of brokenOff.values()) item.cancel();
    brokenOff.clear();
  });

  /** The system clears it away when nobody has used it for long. */
  function stagingFolder(): string {
    if (!isOwnFolder(staging)) staging = makeRunFolder(temporaryFolder, STAGING);
    return staging;
  }

  function nextId(): string {
    sequence += 1;
    return `download-${clock.now()}-${sequence}`;
  }

  /** False: there is no place for it on the disk, as the person hears. */
  function begin(partition: string, item: Download): boolean {
    const id = nextId();
    const name = sanitizeIpcFilename(item.suggestedName);
    const filename = name.ok ? name.filename : `download-${sequence}`;
    try {
      const path = join(stagingFolder(), id);
      item.setSavePath(path);
      follow({ id, filename, partition, mimeType: item.mediaType, url: item.url, path }, item);
      return true;
    } catch (error) {
      log(`[Download] refused: ${codeOf(error, errorName(error))}`);
      tellEnd({ id, filename, partition }, 'interrupted');
      return false;
    }
  }

  /** To its end, which is the last word about it: whoever tries again has a new one. */
  function follow(file: StagedFile, item: Download) {
    const { id } = file;
    const progress = followProgress(file, item);
    // The next page knows nothing of it, and it may stand still just then.
    const stopRepeating = workspacePage.onBeforeMainWindowRebuild(progress.tellProgress);
    underWay.set(id, item);
    const stopHearing = [
      item.on('progress', progress.progressed),
      item.on('done', how => {
        for (const stop of stopHearing) stop();
        stopRepeating();
        underWay.delete(id);
        if (progress.isTooLarge()) end(file, 'blocked-too-large');
        else if (how === 'completed') deliver(file);
        else {
          if (how === 'interrupted') keepFor(file, item);
          end(file, how);
        }
      }),
    ];
  }

  /** Until it goes on, or ends for good: also with its session, when browsing data is cleared. */
  function keepFor(file: StagedFile, item: Download) {
    brokenOff.set(file.id, { file, item });
    const stop = item.on('done', () => {
      stop();
      brokenOff.delete(file.id);
    });
  }

  function followProgress({ path: _, ...facts }: StagedFile, item: Download) {
    let isTooLarge = false;
    let lastTold = Number.NEGATIVE_INFINITY;
    let progress: DownloadProgress | null = null;

    function tellProgress() {
      const told = progress;
      if (told === null) return;
      workspacePage.deliver({
        key: `progress of ${facts.id}`,
        send: page => tellPage(page, shell.onDownloadProgress, told),
      });
    }

    return {
      tellProgress,
      isTooLarge: () => isTooLarge,
      progressed(received: number) {
        const total = item.totalBytes() ?? 0;
        if (!isTooLarge && Math.max(received, total) > MAX_INTERNAL_DOWNLOAD_BYTES) {
          isTooLarge = true;
          item.cancel();
        }
        const isWhole = total > 0 && received >= total;
        if (clock.elapsed() - lastTold < PROGRESS_MS && !isWhole && !isTooLarge) return;
        lastTold = clock.elapsed();
        progress = { ...facts, received, total };
        tellProgress();
      },
    };
  }

  /** It waits on the disk for a page that takes it. */
  function deliver(file: StagedFile) {
    workspacePage.deliver({
      send: page => void handOver(file, page),
      drop: () => remove(file),
    });
  }

  async function handOver(file: StagedFile, page: Page) {
    const how = await handOverDownload(file, page).catch((error: unknown) => {
      log(`[Download] Failed to read temp file: ${codeOf(error, errorName(error))}`);
      return 'interrupted' as const;
    });
    if (how === 'blocked-too-large') log('[Download] Blocked oversized internal save');
    if (how === 'replaced' && !page.isDestroyed()) deliver(file);
    else if (how === 'completed' || how === 'replaced') remove(file);
    else end(file, how);
  }

  function end(file: StagedFile, state: DownloadComplete['state']) {
    remove(file);
    tellEnd(file, state);
  }

  function tellEnd(
    { id, filename, partition }: Omit<DownloadComplete, 'state'>,
    state: DownloadComplete['state'],
  ) {
    workspacePage.deliver({
      send: page => tellPage(page, shell.onDownloadComplete, { id, filename, partition, state }),
    });
  }

  return Object.freeze({
    /** Once for each partition, before it has a page. */
    ensureDownloadRoutingForPartition(partition: string) {
      if (routed.has(partition)) return;
      routed.add(partition);
      sessions.fromPartition(partition).on('download', (event, item) => {
        // The workspace is closed or covered.
        if (!event.defaultPrevented && !begin(partition, item)) event.preventDefault();
      });
    },
    /** Ends it, and lets go of what has come of one that broke off. */
    cancel(id: string) {
      const item = underWay.get(id) ?? brokenOff.get(id)?.item;
      brokenOff.delete(id);
      item?.cancel();
    },
    /** Goes on with one that broke off, as a download with this new id; null: nothing is left of it. */
    goOn(id: string) {
      const left = brokenOff.get(id);
      if (left === undefined) return null;
      brokenOff.delete(id);
      const next = nextId();
      follow({ ...left.file, id: next }, left.item);
      left.item.goOn();
      return next;
    },
  });
}

function remove({ path }: StagedFile) {
  safely(() => rmSync(path, { force: true }), undefined);
}
