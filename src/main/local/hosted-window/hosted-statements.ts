/*
 * Answers a hosting page's request for a signed statement. A request passes the sender check, the
 * reading of its fields, and then the limits on calls under way, on its window's minute and on the
 * minute of all windows together. What remains goes to the account service, and its answer is
 * checked again before the page gets it. Refusals are logged on their way out, and the counters
 * live in the closure, shared by all calls of one handler.
 */
import type { ChannelEvent } from '../../../platform/channels.ts';
import type { Page } from '../../../platform/pages.ts';
import { refused } from '../../../shared/coded-error.ts';
import type {
  HOSTED_STATEMENT_REFUSALS,
  HostedStatementAnswer,
  HostedStatementRequest,
} from '../../../shared/contracts/hosted-statement.ts';
import {
  isAnything,
  isUuid,
  nullable,
  oneOf,
  readRecord,
  text,
  whole,
} from '../../../shared/strict-read.ts';
import { type Clock, systemClock, within } from '../../../shared/timers.ts';
import { readStatementClaims } from '../account/service/answers/signed-statement.ts';
import { isRequestId, isThumbprint } from '../account/service/text-forms.ts';
import type { PartContext } from '../parts/part.ts';
import { isHostingPage } from './hosting-page.ts';
import { minuteLimit } from './minute-limit.ts';

interface HostedStatementsPorts {
  readonly pageSession: object;
  readonly requestStatement: PartContext['requestHostedStatement'];
  readonly isUnlocked: () => boolean;
  readonly clock?: Clock | undefined;
  /** The cause is a word of a closed list too. */
  readonly log: (outcome: 'issued' | HostedRefusalCode, cause?: string) => void;
}

const HOSTED_STATEMENT_AUDIENCE = 'sagemoor';

const HOSTED_STATEMENT_LIMITS = Object.freeze({
  perWindowPerMinute: 10,
  perWindowInFlight: 2,
  allWindowsPerMinute: 20,
  /** The partner's page waits for 15 s. */
  timeoutMs: 12_000,
});

/**
 * Has the account service vouch to the partner service for the person, in a statement that only
 * the asking window can use. Never rejects.
 */
export function hostedStatements({
  pageSession,
  requestStatement,
  isUnlocked,
  clock = systemClock,
  log,
}: HostedStatementsPorts) {
  // Held weakly, so that a window's counters can go with its page.
  const windows = new WeakMap<Page, ReturnType<typeof askingWindow>>();
  const waitForAll = minuteLimit();

  // The cause stays in the log; the page gets the code and, when busy, the seconds to wait.
  function refuse(code: HostedRefusalCode, cause?: string, retryAfterSeconds?: number) {
    log(code, cause);
    return refused(code, retryAfterSeconds);
  }

  function windowOf(page: Page) {
    const window = windows.get(page) ?? askingWindow();
    windows.set(page, window);
    return window;
  }

  // Takes the service's answer through four gates: in time, still unlocked, granted, and made for
  // this very request. A rejection is left to the caller, which turns it into `failed`.
  async function ask({ windowJkt, requestId }: HostedStatementRequest) {
    const work = requestStatement(HOSTED_STATEMENT_AUDIENCE, windowJkt, requestId);
    const raced = await within(work, HOSTED_STATEMENT_LIMITS.timeoutMs, { clock });
    if (raced.end !== 'done') return refuse('unavailable', 'timeout');
    // The workspace may have been locked during the wait. Then even a statement that was granted
    // is dropped.
    if (!isUnlocked()) return refuse('locked', 'after');
    const result = raced.value;
    if (!result.ok) {
      const { code, cause } = hostedRefusalOf(result.code);
      const { retryAfterSeconds: wait } = result;
      // Only `busy` carries a wait. One that is missing or outside 1 to 3600 becomes 1, so a wait
      // of 7200 is told as 1.
      return code === 'busy'
        ? refuse(code, cause, isShortWait(wait) ? wait : 1)
        : refuse(code, cause);
    }
    const { statement } = result;
    if (!isForWindow(statement, windowJkt, requestId)) return refuse('failed', 'statement');
    log('issued');
    return { ok: true, statement } as const;
  }

  return async (
    event: ChannelEvent,
    ...given: readonly unknown[]
  ): Promise<HostedStatementAnswer> => {
    if (!isHostingPage(event, pageSession)) return refuse('sender-refused');
    const request = readRequest(given);
    if (typeof request === 'string') return refuse(request);

    const { perWindowInFlight, perWindowPerMinute, allWindowsPerMinute } = HOSTED_STATEMENT_LIMITS;
    const window = windowOf(event.sender);
    // Comes before the minute limits, which record a start when they let it pass: a third call at
    // once costs the window none of its ten.
    if (window.inFlight >= perWindowInFlight) return refuse('busy', 'in-flight', 1);
    const ownWait = window.waitFor(clock.elapsed(), perWindowPerMinute);
    if (ownWait > 0) return refuse('busy', 'window', ownWait);
    // Asked last, so that a window over its own limit takes nothing from the others: one window
    // can use at most ten of the shared twenty. A start refused here has already counted for its
    // window.
    const wait = waitForAll(clock.elapsed(), allWindowsPerMinute);
    if (wait > 0) return refuse('busy', 'all', wait);

    // Nothing is awaited between the check of this number and its raising, so two calls cannot
    // both take the last place.
    window.inFlight += 1;
    try {
      // The `await` is needed: without it the place would be given back at once, and a rejection
      // would slip past the `catch`.
      return await ask(request);
    } catch {
      return refuse('failed', 'unexpected');
    } finally {
      window.inFlight -= 1;
    }
  };
}

function askingWindow() {
  return { waitFor: minuteLimit(), inFlight: 0 };
}

/**
 * Reads twice, so that a wrong audience gets its own code before the other fields are judged: with
 * a malformed `windowJkt` beside it, the answer is still `audience-refused`.
 */
function readRequest(given: readonly unknown[]): HostedStatementRequest | HostedRefusalCode {
  const asked = { audience: isAnything, windowJkt: isAnything, requestId: isAnything };
  const read = given.length === 1 ? readRecord(given[0], asked) : null;
  if (read === null) return 'request-invalid';
  if (read.audience !== HOSTED_STATEMENT_AUDIENCE) return 'audience-refused';
  return readRecord(read, REQUEST) ?? 'request-invalid';
}

const REQUEST = {
  audience: oneOf([HOSTED_STATEMENT_AUDIENCE]),
  windowJkt: isThumbprint,
  requestId: nullable(isRequestId),
};

const isShortWait = whole(1, 3_600);

/** The partner checks the signature and the time. */
function isForWindow(statement: string, windowJkt: string, requestId: string | null): boolean {
  // The thumbprint and request id must be those of this request, so a statement made for another
  // window or an earlier request is refused.
  const expected = { windowJkt, requestId, ...CLAIMS };
  return readStatementClaims(statement, expected) !== null;
}

/**
 * The issuer must be a bare origin: a path, a query or even a closing slash fails the pattern.
 */
const CLAIMS = {
  iss: text(Number.POSITIVE_INFINITY, { pattern: /^https?:\/\/[^/?#\s]+$/ }),
  aud: oneOf([HOSTED_STATEMENT_AUDIENCE]),
  sub: isUuid,
  deviceId: isUuid,
};

type HostedRefusalCode = (typeof HOSTED_STATEMENT_REFUSALS)[number];

/** What the hosting page is told for the codes of the workspace's access and its account. */
const REFUSALS: Readonly<Record<string, HostedRefusalCode>> = Object.freeze({
  LOCAL_ACCESS_NOT_NOW: 'locked',
  LOCAL_ACCESS_LOCKED_MEANWHILE: 'locked',
  LOCAL_ACCESS_AUDIENCE_REFUSED: 'audience-refused',
  LOCAL_ACCOUNT_OTHER_ACCOUNT: 'other-account',
  'sign-in-needed': 'sign-in-needed',
  'not-signed-in': 'sign-in-needed',
  'session-refused': 'sign-in-needed',
  'renewal-refused': 'sign-in-needed',
  'sign-in-refused': 'sign-in-needed',
  'device-removed': 'device-removed',
  'account-suspended': 'account-suspended',
  'account-deleted': 'account-deleted',
  'signup-incomplete': 'signup-incomplete',
  'statements-off': 'switched-off',
  'application-unknown': 'switched-off',
  offline: 'offline',
  'service-unreachable': 'offline',
  'service-unavailable': 'unavailable',
  'service-answer-invalid': 'unavailable',
  'rate-limited': 'busy',
  'network-busy': 'busy',
  'invalid-request': 'request-invalid',
});

/** The cause is for the log, which takes no word that is not in the table. */
function hostedRefusalOf(code: string): {
  readonly code: HostedRefusalCode;
  readonly cause: string;
} {
  // Looks at the table's own keys only: a code such as `toString` would otherwise find what every
  // object inherits.
  const known = Object.hasOwn(REFUSALS, code) ? REFUSALS[code] : undefined;
  return known ? { code: known, cause: code } : { code: 'failed', cause: 'unknown' };
}
