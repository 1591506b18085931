import { isAbsolute, join } from 'node:path';
import type { Page } from '../../../platform/pages.ts';
import type { Download } from '../../../platform/sessions.ts';
import { type Log, safely } from '../../../shared/guarded.ts';
import { once } from '../../../shared/queues.ts';
import type { Clock } from '../../../shared/timers.ts';
import type { InternetMark } from '../../utils/internet-mark.ts';

const LOCAL_PAGE_DOWNLOAD_REFUSED = 'LOCAL_PAGE_DOWNLOAD_REFUSED';
const PAGE_DOWNLOAD_FALLBACK_NAME = 'download';
const LONGEST_ADDRESS = 32_768;

export type PageDownloadRefusal =
  | 'LOCAL_PAGE_DOWNLOAD_LOCKED'
  | 'LOCAL_PAGE_DOWNLOAD_SECRET_ENTRY'
  | 'LOCAL_PAGE_DOWNLOAD_COVERED'
  | 'LOCAL_PAGE_DOWNLOAD_DURING_BACKUP';

export interface PageDownloadPorts {
  readonly pageOrigin: string;
  /** Null: the download may go on. */
  readonly refusal: () => PageDownloadRefusal | null;
  readonly downloadsFolder: () => string;
  /** Null: no file can have this name. */
  readonly safeName: (name: string) => string | null;
  /** Counts one open file dialog until the answered end is called. */
  readonly dialogOpened: () => () => void;
  readonly dialogTitle: () => string;
  readonly mark: InternetMark;
  /** The page shows one of the workspace's own files, and the person wants a copy of it. */
  readonly wantsCopy?: ((page: Page | null) => void) | undefined;
  /** Tells the page that its file was saved, or that the download was interrupted if `path` is null. */
  readonly tellEnd: (page: Page | null, path: string | null) => void;
  /** A lock cancels it from now on. */
  readonly track: (item: Download) => void;
  readonly windowFacts: (page: Page | null) => string;
  readonly clock: Clock;
  readonly log: Log;
}

/**
 * What the workspace's page may save by a download: what it made itself, and what lies outside.
 * The workspace's own addresses never leave it this way.
 */
export function createPageDownloads(ports: PageDownloadPorts) {
  const { clock } = ports;
  const log: Log = line => safely(() => ports.log(line), undefined);
  const ended = (how: string) => log(`local-files download ended: ${how}`);

  function dialogOptions(item: Download) {
    const name = safely(() => ports.safeName(item.suggestedName), null);
    const folder = safely(ports.downloadsFolder, '');
    const file = name ?? PAGE_DOWNLOAD_FALLBACK_NAME;
    return {
      title: safely(ports.dialogTitle, ''),
      defaultPath: isAbsolute(folder) ? join(folder, file) : file,
    };
  }

  /** The dialog has its answer once the file has a place, and at the latest when the download ends. */
  function watchDialog(item: Download) {
    const from = clock.elapsed();
    const close = ports.dialogOpened();
    const answered = once(() => {
      close();
      const answer = item.savePath() === '' ? 'cancelled' : 'chosen';
      log(`local-shell dialog save: ${answer} after ${Math.round(clock.elapsed() - from)} ms`);
    });
    item.on('progress', () => {
      if (item.savePath() !== '') answered();
    });
    return answered;
  }

  /** Does nothing if the page's window was closed before the download ended. */
  const tellEnd: PageDownloadPorts['tellEnd'] = (page, path) =>
    safely(() => ports.tellEnd(page, path), undefined);

  async function tellSaved(page: Page | null, path: string) {
    tellEnd(page, path);
    const isMarked = await ports.mark(path).catch(() => false);
    ended(isMarked ? 'saved' : 'saved (the mark was not written)');
  }

  return Object.freeze({
    onWillDownload(event: { preventDefault(): void }, item: Download, page: Page | null) {
      const origin = pageDownloadOrigin([item.url], ports.pageOrigin);
      if (origin !== 'outside' && origin !== 'page-made') {
        event.preventDefault();
        log(`local-shell download refused: ${LOCAL_PAGE_DOWNLOAD_REFUSED}`);
        if (origin === 'kelvora') ports.wantsCopy?.(page);
        return;
      }
      const refusal = safely(ports.refusal, 'LOCAL_PAGE_DOWNLOAD_LOCKED');
      if (refusal !== null) {
        event.preventDefault();
        ended(`refused (${refusal})`);
        return;
      }
      item.setSaveDialog(dialogOptions(item));
      const what = origin === 'page-made' ? 'download made by the page' : 'download';
      log(`local-shell dialog save: opened (${what}; ${ports.windowFacts(page)})`);
      const answered = watchDialog(item);
      item.on('done', state => {
        answered();
        const path = item.savePath();
        if (state === 'completed' && path !== '') void tellSaved(page, path);
        else if (state === 'interrupted') {
          tellEnd(page, null);
          ended('interrupted');
        } else ended(path === '' ? 'cancelled' : 'stopped');
      });
      ports.track(item);
    },
  });
}

type DownloadOrigin = 'page-made' | 'kelvora' | 'outside' | 'unknown';

/** Where a download comes from, by all addresses that it went through. */
export function pageDownloadOrigin(
  addresses: readonly string[],
  pageOrigin: string,
): DownloadOrigin {
  const own = originOf(pageOrigin);
  const [first] = addresses;
  if (own === null || first === undefined) return 'unknown';
  if (addresses.length === 1 && isPageMadeAddress(first, own)) return 'page-made';
  const origins = addresses.map(originOf);
  if (origins.includes(own)) return 'kelvora';
  return origins.includes(null) ? 'unknown' : 'outside';
}

function isPageMadeAddress(address: string, own: string): boolean {
  if (address.startsWith('data:')) return true;
  return address.startsWith('blob:') && originOf(address) === own;
}

/** Null unless it is the address of a secure site, or of what such a site made. */
function originOf(address: string): string | null {
  if (address.length > LONGEST_ADDRESS) return null;
  const inner = address.replace(/^(?:blob|filesystem):/, '');
  const parsed = URL.canParse(inner) ? new URL(inner) : null;
  return parsed?.protocol === 'https:' ? parsed.origin : null;
}
