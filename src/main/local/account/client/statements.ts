/*
 * Requests statements through the session route, after checking the form of the input and two
 * local limits: how many may be under way at once and how many may begin within a minute. Both
 * counters live as long as the returned function.
 */
import type { AccountRefusal, AccountStatement } from '../account-client.ts';
import { failed } from '../account-failures.ts';
import { isApplicationName, isRequestId, isThumbprint } from '../service/text-forms.ts';
import type { ClientCore } from './client-core.ts';
import type { WithSession } from './session-routes.ts';

const WINDOW_MS = 60_000;

/** Statements for the backend and hosted windows, within this computer's own limits. */
export function statementRequests(core: ClientCore, withSession: WithSession) {
  const { log, scheduler, settings } = core;
  const { statementsPerMinute, statementsInFlight } = settings.timing;
  // Starting at negative infinity makes the first request open a window of its own.
  let window = { startMs: Number.NEGATIVE_INFINITY, count: 0 };
  let inFlight = 0;

  return async (
    audience: string,
    windowJkt: string,
    requestId: string | null = null,
  ): Promise<AccountStatement | AccountRefusal> => {
    if (core.closed()) return failed('closed');
    const wellFormed =
      isApplicationName(audience) &&
      isThumbprint(windowJkt) &&
      (requestId === null || isRequestId(requestId));
    // Malformed requests are turned away before they count against the limits.
    if (!wellFormed) return failed('invalid-request');

    const now = scheduler.elapsed();
    if (now - window.startMs >= WINDOW_MS) window = { startMs: now, count: 0 };
    if (inFlight >= statementsInFlight) return failed('rate-limited', 1, 'short');
    if (window.count >= statementsPerMinute) {
      // A window begun at 10,000 ms and asked at 25,500 ms has 44,500 ms left, which is rounded up
      // to 45 seconds so that the caller doesn't return too early.
      const left = Math.ceil((window.startMs + WINDOW_MS - now) / 1000);
      return failed('rate-limited', Math.max(1, left), 'short');
    }
    // Counted before the wait, so requests made meanwhile see it; a refused one still uses up its
    // place in the minute.
    window.count += 1;
    inFlight += 1;
    const answer = await withSession(({ key, token, record: { accountId, deviceId } }) =>
      core.service.issueStatement(key, token, {
        accountId,
        deviceId,
        audience,
        windowJkt,
        requestId,
      }),
    );
    inFlight -= 1;
    if (!answer.ok) {
      log({ event: 'statement-refused', code: answer.code });
      return answer;
    }
    log({ event: 'statement-issued' });
    return { ok: true, ...answer.value };
  };
}
