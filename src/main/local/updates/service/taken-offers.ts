import type { AcceptedCheck } from '../checking/update-check.ts';
import type { ReleaseNotes } from '../signed/update-manifest.ts';
import type { ServiceNotices } from './service-notices.ts';
import type { KeptState } from './service-state.ts';

/** What becomes of what the feed offers. */
export interface OfferTaker {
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

interface AvailableVersion {
  readonly version: string;
  readonly notes: ReleaseNotes | null;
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
