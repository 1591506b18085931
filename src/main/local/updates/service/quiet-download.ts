import { lstat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { makeFolderDurably } from '../../../../shared/atomic-file.ts';
import { type Log, succeeds } from '../../../../shared/guarded.ts';
import { serialQueue } from '../../../../shared/queues.ts';
import type { Clock } from '../../../../shared/timers.ts';
import { freeBytes } from '../../../utils/free-bytes.ts';
import type { AcceptedCheck } from '../checking/update-check.ts';
import type { UpdateOffer } from '../checking/update-decision.ts';
import { fileUrl, type UpdateFeed } from '../feed/feed-addresses.ts';
import {
  clearDownloads,
  downloadPath,
  partialPathOf,
  removeDownload,
  verifyUpdateFile,
} from '../fetching/downloads-folder.ts';
import type { UpdateFetch } from '../fetching/transfer.ts';
import { downloadUpdateFile } from '../fetching/update-download.ts';
import type { UpdateFile } from '../signed/update-manifest.ts';
import { isLocalUpdateError, type LocalUpdateCode } from '../update-error.ts';
import type { ServiceNotices } from './service-notices.ts';
import type { KeptState } from './service-state.ts';
import type { OfferTaker } from './taken-offers.ts';
import {
  isSameUpdate,
  offeredBy,
  offeredFile,
  type WaitingUpdateKeeper,
} from './waiting-update.ts';

/** Passes only a file that its maker signed; rejects with a `LocalUpdateError`. */
export type SignatureCheck = (path: string, file: UpdateFile) => Promise<void>;

/** What the program needs to install updates itself. */
export interface InstallingPorts {
  readonly checkSignature: SignatureCheck;
  /** False: it waits, since the person may pay for every byte. */
  readonly mayDownload?: (() => Promise<boolean>) | undefined;
  readonly freeBytes?: typeof freeBytes | undefined;
}

/** For the person's own work, and for the program that is unpacked beside the old one. */
const SPARED_BYTES = 1024 ** 3;

/**
 * Takes an offer by fetching its file, so that it can be installed when it suits the person. Fetches
 * one at a time, checks it, and only then lets it wait; what has arrived of it outlasts a stop.
 */
export function quietDownload({
  feed,
  fetchImpl,
  checkSignature,
  mayDownload = async () => true,
  freeBytes: freeBytesOf = freeBytes,
  folder,
  kept,
  waiting,
  newest,
  notices,
  clock,
  log,
}: InstallingPorts & {
  readonly feed: UpdateFeed;
  readonly fetchImpl: UpdateFetch;
  readonly folder: string;
  readonly kept: KeptState;
  readonly waiting: WaitingUpdateKeeper;
  readonly newest: () => AcceptedCheck | null;
  readonly notices: ServiceNotices;
  readonly clock: Clock;
  readonly log: Log;
}): OfferTaker {
  const turns = serialQueue();
  let restored = Promise.resolve();
  let current: { readonly offer: UpdateOffer; readonly abort: AbortController } | null = null;
  const said = new Set<string>();

  function stop() {
    current?.abort.abort();
    current = null;
  }

  async function run(offer: UpdateOffer, signal: AbortSignal) {
    try {
      const path = await fetchFile(offer.file, signal);
      if (path === null || signal.aborted) return;
      const refusal = await refusalOf(checkSignature(path, offer.file));
      if (signal.aborted) return;
      if (refusal === null) await keep(path, offer);
      else await refuse(path, offer.file, refusal);
    } catch (error) {
      const code = isLocalUpdateError(error) ? error.code : 'LOCAL_UPDATE_DOWNLOAD_FAILED';
      log(`update: download stopped ${code}`);
    }
  }

  /** Returns the path of the complete installer, or null if its download has to wait. */
  async function fetchFile(file: UpdateFile, signal: AbortSignal): Promise<string | null> {
    const path = downloadPath(folder, file);
    waiting.giveWay();
    await makeFolderDurably(dirname(path));
    await clearDownloads(folder, path);
    if (await succeeds(verifyUpdateFile(path, file))) return path;
    // Deletes another version's installer that has the same file name. That version may have been
    // withdrawn, and the next start would install it. The partial download has a name of its own.
    await removeDownload(path);
    if (!(await mayDownload().catch(() => true))) return waitFor('a metered connection');
    if (!(await hasRoomFor(path, file))) return waitFor('too little room');
    const url = fileUrl(feed, file.path);
    const transfer = { fetchImpl, signal, clock };
    await downloadUpdateFile({ ...transfer, url, expected: file, destination: path });
    return path;
  }

  function waitFor(reason: string): null {
    if (!said.has(reason)) log(`update: the download waits (${reason})`);
    said.add(reason);
    return null;
  }

  async function hasRoomFor(path: string, { size }: UpdateFile): Promise<boolean> {
    const partial = partialPathOf(path);
    const free = await freeBytesOf(dirname(path));
    const arrived = (await lstat(partial).catch(() => null))?.size ?? 0;
    if (free === null || free + arrived >= size + SPARED_BYTES) return true;
    await removeDownload(partial);
    return false;
  }

  async function keep(path: string, offer: UpdateOffer) {
    // Checks went on while it arrived.
    const accepted = newest();
    const offered = accepted && offeredBy(accepted);
    if (!offered || !isSameUpdate(offered, offeredFile(offer))) return;
    const isNews = await waiting.keep(path, offer, accepted.validUntil);
    log('update: ready (downloaded and checked)');
    const { version, notes } = offer.release;
    if (isNews) await notices.tellReady({ version: version.text, notes });
  }

  /** A file that couldn't be judged is judged again when it is offered again. */
  async function refuse(path: string, { sha512 }: UpdateFile, code: LocalUpdateCode) {
    log(`update: download refused ${code} (signature)`);
    if (code !== 'LOCAL_UPDATE_SIGNATURE_UNCHECKABLE') {
      await removeDownload(path);
      await waiting.forgetPending(sha512);
    }
    await notices.tellOnce('download-by-hand');
  }

  function download(offer: UpdateOffer) {
    if (current && isSameUpdate(offeredFile(current.offer), offeredFile(offer))) return;
    stop();
    const own = { offer, abort: new AbortController() };
    current = own;
    // The one before lets go of the folder first.
    void turns.run(async () => {
      if (!own.abort.signal.aborted) await run(offer, own.abort.signal);
      if (current === own) current = null;
    });
  }

  return Object.freeze<OfferTaker>({
    begin() {
      restored = waiting.restore();
      return restored;
    },
    async take({ decision, validUntil }, signal) {
      // Else a file that is still being checked would be fetched again.
      await restored;
      if (signal.aborted) return;
      const pending = waiting.pending();
      if (decision.outcome === 'none') {
        stop();
        await clearDownloads(folder);
        if (kept.current().pending) await waiting.forgetPending();
      } else if (pending && isSameUpdate(pending, offeredFile(decision))) {
        stop();
        await waiting.prolong(validUntil);
      } else if (kept.current().refused.includes(decision.file.sha512)) {
        stop();
        log(
          'update: the offered file was refused on this computer before (its code signature): it is not downloaded again',
        );
      } else {
        download(decision);
      }
    },
    stop,
    settled: () => turns.run(() => {}),
    available: () => null,
  });
}

async function refusalOf(check: Promise<void>): Promise<LocalUpdateCode | null> {
  try {
    await check;
    return null;
  } catch (error) {
    return isLocalUpdateError(error) ? error.code : 'LOCAL_UPDATE_SIGNATURE_UNCHECKABLE';
  }
}
