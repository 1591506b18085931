import {
  COPY_TICKET_STATUS,
  COPY_TICKET_URL_PREFIX,
  COPY_TO_THIS_COMPUTER_LIMITS,
} from '../../../shared/contracts/copy-to-this-computer.ts';
import type { Log } from '../../../shared/guarded.ts';
import { type Clock, settledStep, wait } from '../../../shared/timers.ts';
import { CopyEnded } from './copy-ended.ts';

const COPY_IDLE_MS = 60_000;
const COPY_FETCH_MIN_INTERVAL_MS = Math.ceil(
  1000 / COPY_TO_THIS_COMPUTER_LIMITS.ticketFetchesPerSecondMax,
);
const COPY_LIMIT_WAIT_MIN_MS = 1000;
const COPY_LIMIT_WAIT_MAX_MS = 30_000;
const COPY_LIMIT_RETRIES_MAX = 20;
const COPY_PAUSE_RETRY_DELAYS_MS = [1000, 2000, 4000];

interface TicketAnswer {
  readonly status: number;
  readonly body: AsyncIterable<Uint8Array>;
  /** Nobody reads the rest. */
  cancel(): void;
  /** How long it asks to wait; only beside a 429. */
  readonly retryAfterMs: number | null;
}

/** Rejects when no answer comes. Its signal ends the body too. */
export type FetchTicket = (url: string, signal: AbortSignal) => Promise<TicketAnswer>;

export interface TicketFetchPorts {
  readonly fetchTicket: FetchTicket;
  readonly clock: Clock;
  readonly log: Log;
}

/** An answer, and the watch over its silence while it is read. */
export interface FetchedItem {
  readonly answer: TicketAnswer;
  readonly silence: SilenceWatch;
}

/** The fetches of one copy, never faster than the backend allows; `stopped` ends each at once. */
export function ticketFetches({ fetchTicket, clock, log }: TicketFetchPorts, stopped: AbortSignal) {
  let lastBegun = Number.NEGATIVE_INFINITY;

  async function pause(ms: number) {
    await wait(clock, ms, stopped);
    stopped.throwIfAborted();
  }

  async function attempt(url: string): Promise<FetchedItem | null> {
    await pause(Math.max(0, lastBegun + COPY_FETCH_MIN_INTERVAL_MS - clock.elapsed()));
    lastBegun = clock.elapsed();
    const silence = silenceWatch(clock);
    silence.begin();
    try {
      const answer = await fetchTicket(url, AbortSignal.any([stopped, silence.signal]));
      return { answer, silence };
    } catch {
      stopped.throwIfAborted();
      return null;
    } finally {
      silence.end();
    }
  }

  return async (ticket: string): Promise<FetchedItem> => {
    let failures = 0;
    let limits = 0;
    for (;;) {
      const fetched = await attempt(COPY_TICKET_URL_PREFIX + ticket);
      if (fetched === null) {
        const delay = COPY_PAUSE_RETRY_DELAYS_MS[failures];
        if (delay === undefined) {
          throw new CopyEnded('interrupted', 'the file could not be fetched');
        }
        failures += 1;
        log(`local-files copy: the fetch failed; asking again (${failures})`);
        await pause(delay);
      } else if (fetched.answer.status === COPY_TICKET_STATUS.limit) {
        fetched.answer.cancel();
        limits += 1;
        if (limits > COPY_LIMIT_RETRIES_MAX) {
          throw new CopyEnded('interrupted', 'route 26 kept answering 429');
        }
        // So the log calls the address at which a ticket's file is fetched.
        log(`local-files copy: route 26's limit; waiting (${limits})`);
        const asked = fetched.answer.retryAfterMs ?? 0;
        await pause(Math.min(COPY_LIMIT_WAIT_MAX_MS, Math.max(COPY_LIMIT_WAIT_MIN_MS, asked)));
      } else return fetched;
    }
  };
}

type SilenceWatch = ReturnType<typeof silenceWatch>;

/** Gives up a server that says nothing for long; a slow disk on our side does not count. */
function silenceWatch(clock: Clock) {
  const silent = new AbortController();
  const silence = settledStep(clock, COPY_IDLE_MS, () => silent.abort());
  return Object.freeze({
    signal: silent.signal,
    begin: () => silence.later(),
    end: silence.cancel,
  });
}
