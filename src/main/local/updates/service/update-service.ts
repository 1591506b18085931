import { type Log, succeeds } from '../../../../shared/guarded.ts';
import { singleFlight } from '../../../../shared/queues.ts';
import { systemClock } from '../../../../shared/timers.ts';
import {
  type AcceptedCheck,
  checkForUpdate,
  type UpdateCheckResult,
} from '../checking/update-check.ts';
import { clearDownloads } from '../fetching/downloads-folder.ts';
import type { TellPerson } from '../telling/update-notice.ts';
import type { UpdatesHere } from '../updates-here.ts';
import { type InstallingPorts, quietDownload } from './quiet-download.ts';
import { serviceNotices } from './service-notices.ts';
import { keptState } from './service-state.ts';
import { announcedOffers } from './taken-offers.ts';
import { waitingUpdate } from './waiting-update.ts';

export interface UpdateServiceOptions extends Omit<UpdatesHere, 'installing'> {
  /** Of all that updates leave on this computer. */
  readonly folder: string;
  /** Null: the person only hears of a new version. */
  readonly installing: InstallingPorts | null;
  readonly tell: TellPerson;
  /** From 0 to below 1: not all computers ask the feed at one time. */
  readonly random?: (() => number) | undefined;
  readonly log: Log;
}

/** Asks the feed now and then, and quietly gets ready what it offers. */
export function createLocalUpdateService({
  build,
  installed,
  target,
  folder,
  installing,
  tell,
  clock = systemClock,
  random = Math.random,
  fetchImpl,
  log,
}: UpdateServiceOptions) {
  const mode = installing ? 'install' : 'notify';
  let accepted: AcceptedCheck | null = null;
  const newest = () => accepted;
  const ground = { folder, installed, newest, clock, log };
  const kept = keptState(ground);
  const waiting = waitingUpdate({ ...ground, kept });
  const notices = serviceNotices({ tell, kept, folder, build, clock });
  const offers = installing
    ? quietDownload({
        ...{ ...ground, fetchImpl, ...installing },
        ...{ feed: build.feed, kept, waiting, notices },
      })
    : announcedOffers({ kept, notices });

  let started: Promise<void> | null = null;
  /** Ends with each stop. */
  let open = new AbortController();
  let cancelNext = () => {};

  function schedule(ms: number) {
    cancelNext();
    const { signal } = open;
    cancelNext = clock.after(ms, async () => {
      await checkNow();
      if (!signal.aborted) schedule(CHECK_PERIOD_MS + spread(random, CHECK_SPREAD_MS));
    });
  }

  const scheduleFirst = () => schedule(FIRST_CHECK_MS + spread(random, FIRST_CHECK_SPREAD_MS));

  async function begin() {
    if (await kept.open()) {
      await clearDownloads(folder);
      const { updated } = kept.current();
      if (updated) log(`update: this start follows an update from ${updated.from}`);
    }
    log(`update: LOCAL_UPDATE_SERVICE_STARTED channel=${build.channel} mode=${mode}`);
    if (!open.signal.aborted) scheduleFirst();
    await offers.begin();
  }

  const checkNow = singleFlight(async () => {
    const { signal } = open;
    const asked = { installed, target, folder, signal, clock };
    const result = await checkForUpdate({ ...build, fetchImpl, ...asked });
    if (!signal.aborted && !(await succeeds(afterCheck(result, signal)))) {
      log('update: a step after the check failed');
    }
    return result;
  });

  async function afterCheck(result: UpdateCheckResult, signal: AbortSignal) {
    if (result.kind === 'checked') {
      accepted = result.accepted;
      const { outcome, installedWithdrawn } = accepted.decision;
      const reset = result.stateWasReset ? ' record set aside' : '';
      log(`update: check accepted (${outcome})${reset}`);
      if (installedWithdrawn !== null) await notices.tellOnce(WITHDRAWN[mode]);
      await offers.take(result.accepted, signal);
    } else {
      const detail = result.detail === null ? '' : ` (${result.detail})`;
      log(`update: check refused ${result.code}${detail}`);
      if (result.code === 'LOCAL_UPDATE_MANIFEST_NOT_YET_VALID')
        await notices.tellOnce('clock-behind');
    }
    await notices.tellSilence();
    await notices.tellWaiting(waiting);
  }

  return Object.freeze({
    /** Once in a run. */
    start() {
      started ??= begin();
      return started;
    },
    /** Asks and fetches nothing more; what waits can still be installed. */
    stop() {
      open.abort();
      cancelNext();
      offers.stop();
    },
    /** The quit for which it was stopped was called off. */
    resume() {
      if (!open.signal.aborted) return;
      open = new AbortController();
      // What the quit has cut short goes on with the next check.
      if (started) scheduleFirst();
    },
    /** Joins a check that is under way. */
    checkNow,
    waiting,
    notices,
    /** Where the program can't install it itself. */
    availableVersion: offers.available,
    /** The person has the workspace before them. */
    async tellUpdatedIfDue() {
      await started;
      await notices.tellUpdated();
    },
    /** No download is under way any more. */
    downloadSettled: offers.settled,
  });
}

const FIRST_CHECK_MS = 210_000;
const FIRST_CHECK_SPREAD_MS = 120_000;
const CHECK_PERIOD_MS = 21_600_000;
const CHECK_SPREAD_MS = 1_800_000;

const WITHDRAWN = {
  install: 'installed-withdrawn',
  notify: 'installed-withdrawn-download',
} as const;

/** A time between both ends of the spread. */
function spread(random: () => number, ms: number): number {
  const chance = random();
  const fair = chance >= 0 && chance < 1 ? chance : 0.5;
  return Math.floor(fair * 2 * ms) - ms;
}
