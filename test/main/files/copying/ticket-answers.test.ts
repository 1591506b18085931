/*
 * Checks how a copy ticket is fetched: which cookies go out, which addresses are asked at all, and
 * how a redirect or a Retry-After header is read. A test builds a session fetch over an in-memory
 * session and a stub transport that records the request and gives a fixed status and headers, then
 * wraps it in the ticket fetch with a clock that stands at NOW.
 */
import { Readable } from 'node:stream';
import { expect, it } from 'vitest';
import { pageSessionTicketFetch } from '../../../../src/main/files/copying/ticket-answers.ts';
import type { OwnRequest } from '../../../../src/main/local/front/own-requests.ts';
import { createSessionFetch } from '../../../../src/main/local/session/session-fetch.ts';
import { COPY_TICKET_URL_PREFIX } from '../../../../src/shared/contracts/copy-to-this-computer.ts';
import { LOCAL_ORIGIN } from '../../../../src/shared/contracts/local-constants.ts';
import { memorySession } from '../../../support/memory-session.ts';

const NOW = Date.UTC(2026, 0, 1);
const { signal } = new AbortController();

async function fetching(status: number, headers: readonly string[] = []) {
  const { session } = memorySession();
  const asked: OwnRequest[] = [];
  await session.cookies.set({ url: LOCAL_ORIGIN, name: 'auth_token', value: 'a' });
  // Belongs to another origin, so it must be absent from the headers that the first test compares
  // in full.
  await session.cookies.set({ url: 'https://example.org', name: 'other', value: 'b' });
  const fetch = createSessionFetch(session, {
    async fetch(request) {
      asked.push(request);
      return { status, headers, body: Readable.from([]), cancel() {} };
    },
  });
  return { asked, fetchTicket: pageSessionTicketFetch(fetch, () => NOW) };
}

it('asks with the cookies of the workspace alone, and for nothing but tickets', async () => {
  const { asked, fetchTicket } = await fetching(200);
  await fetchTicket(`${COPY_TICKET_URL_PREFIX}t`, signal);
  const target = '/api/local-files/copy-to-computer/t';
  expect(asked).toEqual([{ target, headers: ['Cookie', 'auth_token=a'], signal }]);
  // The right origin is not enough: an address outside the ticket prefix is refused.
  await expect(fetchTicket(`${LOCAL_ORIGIN}/ws/notes`, signal)).rejects.toThrow('ADDRESS_REFUSED');
});

it('takes a redirect for no answer', async () => {
  const { fetchTicket } = await fetching(302, ['Location', '/']);
  await expect(fetchTicket(COPY_TICKET_URL_PREFIX, signal)).rejects.toThrow();
});

// Seconds become milliseconds, with blanks around them ignored; a date is measured against NOW,
// and one already past gives 0, not a negative wait. Text that is neither, such as "soon", gives
// null.
it.each([
  ['2', 2000],
  [' 30 ', 30_000],
  [new Date(NOW + 10_000).toUTCString(), 10_000],
  [new Date(NOW - 10_000).toUTCString(), 0],
  ['soon', null],
  ['', null],
])('a server that asks to wait for "%s" is waited for so long', async (asked, wait) => {
  const { fetchTicket } = await fetching(429, ['Retry-After', asked]);
  const { retryAfterMs } = await fetchTicket(COPY_TICKET_URL_PREFIX, signal);
  expect(retryAfterMs).toBe(wait);
});
