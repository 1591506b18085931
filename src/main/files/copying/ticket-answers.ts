/*
 * Turns the page session's fetch into the one that ticket fetches use. Statuses other than
 * redirects pass through as answers, errors included, and only a limit answer gets its waiting
 * time read from the headers.
 */
import {
  COPY_TICKET_STATUS,
  COPY_TICKET_URL_PREFIX,
} from '../../../shared/contracts/copy-to-this-computer.ts';
import { LOCAL_ORIGIN } from '../../../shared/contracts/local-constants.ts';
import { type RawHeaders, single } from '../../../shared/raw-headers.ts';
import type { SessionFetch } from '../../local/session/session-fetch.ts';
import type { FetchTicket } from './ticket-fetches.ts';

/** Fetches files in the name of the pages' session. A redirect is no answer. */
export function pageSessionTicketFetch(fetch: SessionFetch, now: () => number): FetchTicket {
  return async (url, signal) => {
    if (!url.startsWith(COPY_TICKET_URL_PREFIX)) throw new Error('LOCAL_COPY_ADDRESS_REFUSED');
    // The session's fetch takes the address without its origin, so the ticket prefix has to begin
    // with LOCAL_ORIGIN.
    const { status, headers, body, cancel } = await fetch(url.slice(LOCAL_ORIGIN.length), signal);
    if (status >= 300 && status < 400) {
      // The caller gets only the error, so the body must be given up here.
      cancel();
      throw new Error('The answer leads elsewhere.');
    }
    const retryAfterMs = status === COPY_TICKET_STATUS.limit ? retryAfter(headers, now()) : null;
    return { status, body, cancel, retryAfterMs };
  };
}

/** Seconds, or the date until when to wait. */
function retryAfter(headers: RawHeaders, now: number): number | null {
  const asked = single(headers, 'retry-after')?.trim();
  if (!asked) return null;
  // "120" becomes 120000 ms; a date already past becomes 0.
  if (/^\d{1,6}$/.test(asked)) return Number(asked) * 1000;
  const until = Date.parse(asked);
  return Number.isNaN(until) ? null : Math.max(0, until - now);
}
