import type { Log } from '../../../../shared/guarded.ts';
import type { AcceptedCheck } from '../checking/update-check.ts';
import { clearDownloads } from '../fetching/downloads-folder.ts';
import type { ReleaseNotes } from '../signed/update-manifest.ts';
import type { KeptState } from './kept-state.ts';
import type { QuietDownload } from './quiet-download.ts';
import type { ServiceNotices } from './service-notices.ts';
import { isSameUpdate, offeredFile, type WaitingUpdateKeeper } from './waiting-update.ts';

/** What becomes of what the feed offers. */
interface OfferTaker {
  /** Takes up what an earlier run of this version left. */
  begin(): Promise<void>;
  /** Nothing begins once the signal has fired. */
  take(accepted: AcceptedCheck, signal: AbortSignal): Promise<void>;
  /** Fetches nothing more for now. */
  stop(): void;
  /** Nothing is being fetched any more. */
  settled(): Promise<void>;
  /** A newer version that the person fetches by hand. */
  available(): AvailableVersion | null;
}

export interface AvailableVersion {
  readonly version: string;
  readonly notes: ReleaseNotes | null;
}

/** Fetches it, so that it can be installed when it suits the person. */
export function installedOffers({
  folder,
  kept,
  waiting,
  download,
  log,
}: {
  readonly folder: string;
  readonly kept: KeptState;
  readonly waiting: WaitingUpdateKeeper;
  readonly download: QuietDownload;
  readonly log: Log;
}): OfferTaker {
  let restored = Promise.resolve();
  return Object.freeze<OfferTaker>({
    begin() {
      restored = waiting.restore();
      return restored;
    },
    async take({ decision, validUntil }, signal) {
      // Else a file that is still being checked would be fetched again.
      await restored;
      if (signal.aborted) return;
      if (decision.outcome === 'none') {
        download.stop();
        await clearDownloads(folder);
        if (kept.current().pending) await waiting.forgetPending();
        return;
      }
      const pending = waiting.pending();
      if (pending && isSameUpdate(pending, offeredFile(decision))) {
        download.stop();
        await waiting.prolong(validUntil);
      } else if (kept.current().refused.includes(decision.file.sha512)) {
        download.stop();
        log(
          'update: the offered file was refused on this computer before (its code signature): it is not downloaded again',
        );
      } else {
        download.take(decision);
      }
    },
    stop: download.stop,
    settled: download.settled,
    available: () => null,
  });
}

/** Tells the person where to fetch it, once for each version. */
export function announcedOffers({
  kept,
  notices,
}: {
  readonly kept: KeptState;
  readonly notices: ServiceNotices;
}): OfferTaker {
  let available: AvailableVersion | null = null;
  return Object.freeze<OfferTaker>({
    async begin() {
      if (kept.current().pending) await kept.change({ pending: null });
    },
    async take({ decision }) {
      available = null;
      if (decision.outcome === 'none') return;
      const { notes } = decision.release;
      const version = decision.release.version.text;
      available = Object.freeze({ version, notes });
      if (kept.current().toldAvailable === version) return;
      if (await notices.tell({ kind: 'available', version, notes })) {
        await kept.change({ toldAvailable: version });
      }
    },
    stop() {},
    async settled() {},
    available: () => available,
  });
}
