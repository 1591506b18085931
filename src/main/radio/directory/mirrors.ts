import { RADIO_DIRECTORY } from '../../../shared/build-values.ts';
import { codeOf } from '../../../shared/coded-error.ts';
import { singleFlight } from '../../../shared/queues.ts';
import { fieldsOf } from '../../../shared/strict-read.ts';
import { type Clock, within } from '../../../shared/timers.ts';
import { raceRadioAbort, raceRadioDeadline, refuse } from '../radio-failure.ts';
import {
  type DirectoryFailureReason,
  type DirectoryRequests,
  RadioDirectoryFailure,
} from './directory-requests.ts';

export function directoryMirrors({
  requests,
  random,
  clock,
}: {
  readonly requests: DirectoryRequests;
  readonly random: () => number;
  readonly clock: Clock;
}) {
  const disposed = new AbortController();
  let known: readonly string[] | null = null;
  /** All mirrors that were asked have failed: the next search looks for a newer list first. */
  let mayBeOld = false;
  let failed: { readonly at: number; readonly reason: DirectoryFailureReason } | null = null;

  // Not under a caller's signal: whoever stops waiting leaves it running for the others.
  const discover = singleFlight(async () => {
    const failureOf = requests.watch();
    try {
      const servers = await requests.getJson(DISCOVERY_URL, disposed.signal);
      known = shuffled(readMirrorHosts(servers), random);
      return known;
    } catch (error) {
      const failure = failureOf(error);
      failed = { at: clock.elapsed(), reason: failure.reason };
      throw failure;
    }
  });

  async function hosts(): Promise<readonly string[]> {
    if (known !== null && !mayBeOld) return known;
    try {
      if (failed !== null && clock.elapsed() - failed.at < DISCOVERY_RETRY_AFTER_MS) {
        const detail = 'directory discovery recently failed';
        throw new RadioDirectoryFailure(failed.reason, 'network', detail);
      }
      return await discover();
    } catch (error) {
      if (known === null) throw error;
      return known;
    }
  }

  /** Each is asked once the one before has failed or been silent for a moment, and is still heard then. */
  async function firstAnswer(pathAndQuery: string, signal: AbortSignal): Promise<unknown> {
    const mirrors = await raceRadioAbort(hosts(), signal);
    const start = Math.floor(random() * mirrors.length);
    const inTurn = [...mirrors.slice(start), ...mirrors.slice(0, start)];
    const asked: Promise<unknown>[] = [];
    for (const host of inTurn.slice(0, MIRROR_ATTEMPTS)) {
      const latest = requests.getJson(`https://${host}${pathAndQuery}`, signal);
      asked.push(latest);
      const next = Promise.race([latest, Promise.any(asked)]);
      const heard = await within(next, SILENT_MS, { clock }).catch(error => {
        if (codeOf(error, null) === 'blocked-by-site-filter') throw error;
      });
      if (heard?.end === 'done') return heard.value;
    }
    return Promise.any(asked).catch(({ errors }: AggregateError) => {
      throw errors.at(-1);
    });
  }

  return Object.freeze({
    /** The first answer of a few mirrors; whatever else was asked ends with it. */
    async getJson(pathAndQuery: string, signal: AbortSignal, timeoutMs = Number.POSITIVE_INFINITY) {
      const ended = new AbortController();
      try {
        const answer = await raceRadioDeadline(
          firstAnswer(pathAndQuery, AbortSignal.any([signal, ended.signal])),
          { signal, timeoutMs, clock },
          'the directory did not answer in time',
        );
        mayBeOld = false;
        return answer;
      } catch (error) {
        mayBeOld ||= !signal.aborted;
        throw error;
      } finally {
        ended.abort();
      }
    },
    dispose: () => disposed.abort(),
  });
}

/** Whatever the list says, the directory's own domain is never left. */
function readMirrorHosts(servers: unknown): readonly string[] {
  if (!Array.isArray(servers)) refuse('network', 'server list is not a list');
  const names = servers
    .slice(0, MAX_MIRRORS * 4)
    .map(server => fieldsOf(server).name)
    .filter(name => typeof name === 'string')
    .map(name => name.trim().toLowerCase())
    .filter(name => MIRROR_HOST.test(name));
  if (names.length === 0) refuse('network', 'server list lists no mirror of the directory');
  return [...new Set(names)].slice(0, MAX_MIRRORS);
}

function shuffled<T>(items: readonly T[], random: () => number): readonly T[] {
  const left = [...items];
  return items.flatMap(() => left.splice(Math.floor(random() * left.length), 1));
}

const DISCOVERY_URL = `https://${RADIO_DIRECTORY.discoveryHost}/json/servers`;
const MIRROR_HOST = new RegExp(
  `^([a-z0-9]([a-z0-9-]{0,61}[a-z0-9])?\\.)+${RADIO_DIRECTORY.domain.replaceAll('.', '\\.')}$`,
);
const DISCOVERY_RETRY_AFTER_MS = 30_000;
const MIRROR_ATTEMPTS = 3;
/** Most answer sooner; those who run them are volunteers, and none should work in vain. */
const SILENT_MS = 2000;
const MAX_MIRRORS = 64;
