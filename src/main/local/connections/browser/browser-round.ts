import { randomText } from '../../../../shared/secret-bytes.ts';
import type { Fields } from '../../../../shared/strict-read.ts';
import { type Clock, systemClock, within } from '../../../../shared/timers.ts';
import type { ReturnAddressHost } from '../../account/account-settings.ts';
import {
  type AskedValues,
  isPinnedAuthorizationAddress,
} from '../../account/browser/authorization-address.ts';
import type { ReturnedCode } from '../../account/browser/exchange-code.ts';
import { RETURN_ERROR_UNKNOWN } from '../../account/browser/judge-return.ts';
import {
  type LoopbackReturn,
  openLoopbackReturn,
  type ReturnOutcome,
} from '../../account/browser/loopback-return.ts';
import { pkcePair } from '../../account/browser/pkce-pair.ts';
import type { LoopbackReturnOptions } from '../../account/browser/return-options.ts';
import {
  type AccountHttpTransport,
  formRequest,
  httpDateMs,
  jsonObjectOf,
  singleHeader,
  type TransportOutcome,
} from '../../account/service/account-http.ts';
import {
  isOverloaded,
  MAX_TOKEN_ANSWER_BYTES,
  readTokenAnswer,
  type TokenAnswer,
} from '../tokens/token-answer.ts';

/** What differs from provider to provider in asking a person's leave. */
export interface BrowserDoor {
  /** Nothing but this page is opened. */
  readonly authorizeUrl: string;
  readonly exchangeUrl: string;
  readonly returnAddressHost: ReturnAddressHost;
  address(values: AskedValues): string;
  /** Where more than a code comes back. */
  readonly openReturn?: OpenReturn;
  /** Judges what came back beside the code; a reason refuses all of it before the code is used. */
  refuseReturn?(also: Readonly<Record<string, string>>): string | null;
  /** What is sent with the code, in this order. */
  form(returned: ReturnedCode): Readonly<Record<string, string>>;
}

/** Waits on this computer for the browser's return. */
export type OpenReturn = (
  wait: LoopbackReturnOptions,
  clock: Clock,
) => Promise<Pick<LoopbackReturn, 'redirectUri' | 'outcome' | 'close'>>;

export interface BrowserRoundOptions {
  /** When all of it must be over, by the clock's elapsed time. */
  readonly deadlineAtMs: number;
  readonly signal: AbortSignal;
  readonly transport: AccountHttpTransport;
  readonly openExternal: (address: string) => Promise<void>;
  readonly timing: { readonly requestTimeoutMs: number };
  readonly clock?: Clock | undefined;
  /** How far the person is. */
  readonly onStep: (step: 'connect-browser-opened' | 'connect-returned') => void;
}

/** What the person's leave brought. */
export interface BrowserGrant {
  readonly answer: TokenAnswer;
  /** From then on the access token's life counts. */
  readonly sentAtMs: number;
  readonly nonce: string;
  /** By the provider's clock, which made the tokens: the computer's own may be wrong by hours. */
  readonly nowSeconds: number;
  /** Asks the provider about the account, within the time that is left. */
  readProfile(url: string, accessToken: string): Promise<AccountProfile>;
}

/** Why there is no grant; mailboxes and drives have codes of their own for it. */
interface RoundFailure {
  readonly ok: false;
  readonly failure:
    | 'CONNECT_CANCELLED'
    | 'CONNECT_TIMEOUT'
    | 'ADMIN_APPROVAL_REQUIRED'
    | 'BLOCKED_BY_ORGANISATION'
    | 'PROVIDER_UNAVAILABLE'
    | 'FAILED';
  readonly reason: string;
}

/** The longest that the system may take to hand an address to the browser. */
const OPEN_BROWSER_LIMIT_MS = 30_000;
/** With less than this nobody could sign in. */
const LEAST_TIME_MS = 1000;

/**
 * Asks the person's leave in their own browser. What came of it is judged by `take`; whatever the
 * end, the listener is closed by then and nothing of the round is kept.
 */
export async function browserRound<Result>(
  door: BrowserDoor,
  options: BrowserRoundOptions,
  take: (grant: BrowserGrant) => Promise<Result>,
): Promise<Result | RoundFailure> {
  const { signal, transport, timing, onStep, clock = systemClock } = options;
  const { openReturn = openLoopbackReturn } = door;
  const timeLeft = () => options.deadlineAtMs - clock.elapsed();
  if (signal.aborted) return CANCELLED;
  if (timeLeft() <= LEAST_TIME_MS) return LATE;

  const [state, nonce] = [randomText(), randomText()];
  const { verifier, challenge } = pkcePair();
  const host = door.returnAddressHost;
  const wait = { state, timeoutMs: timeLeft(), signal, host, purpose: 'connection' } as const;
  const listener = await openReturn(wait, clock).catch(() => null);
  if (listener === null) return ENDS.failed;
  const limits = (maxAnswerBytes: number) => {
    const timeoutMs = Math.max(1, Math.min(timing.requestTimeoutMs, timeLeft()));
    return { maxAnswerBytes, timeoutMs, signal };
  };
  try {
    const { redirectUri } = listener;
    const address = door.address({ redirectUri, state, nonce, codeChallenge: challenge });
    if (!isPinnedAuthorizationAddress(door.authorizeUrl, address))
      return failed('FAILED', 'request');
    // Given up or late meanwhile: no page opens for which nobody waits.
    if (signal.aborted) return CANCELLED;
    if (timeLeft() <= 0) return LATE;
    const limit = Math.min(OPEN_BROWSER_LIMIT_MS, timeLeft());
    const opening = (async () => options.openExternal(address))();
    const opened = await within(opening, limit, { clock, signal }).catch(() => null);
    if (opened?.end === 'aborted') return CANCELLED;
    if (opened?.end !== 'done') return failed('FAILED', 'browser-unavailable');
    onStep('connect-browser-opened');

    const returned = await listener.outcome;
    if (returned.kind !== 'code') return failureOfReturn(returned);
    onStep('connect-returned');
    if (signal.aborted) return CANCELLED;
    if (timeLeft() <= 0) return LATE;
    const reason = door.refuseReturn?.(returned.also ?? {}) ?? null;
    if (reason !== null) return failed('FAILED', reason);

    const sentAtMs = clock.now();
    const form = door.form({ code: returned.code, redirectUri, verifier });
    const outcome = await transport.send(
      formRequest(door.exchangeUrl, form, limits(MAX_TOKEN_ANSWER_BYTES)),
    );
    if (signal.aborted) return CANCELLED;
    const result = await take({
      answer: readTokenAnswer(outcome, clock.now()),
      sentAtMs,
      nonce,
      nowSeconds: Math.floor((answeredAtMs(outcome) ?? clock.now()) / 1000),
      async readProfile(url, accessToken) {
        if (timeLeft() <= 0) return 'unavailable';
        const headers = { authorization: `Bearer ${accessToken}`, accept: 'application/json' };
        return readAccountProfile(
          await transport.send({
            method: 'GET',
            url,
            headers,
            ...limits(MAX_PROFILE_ANSWER_BYTES),
          }),
        );
      },
    });
    return signal.aborted ? CANCELLED : result;
  } finally {
    await listener.close();
  }
}

function answeredAtMs(outcome: TransportOutcome): number | null {
  return outcome.kind === 'answer' ? httpDateMs(singleHeader(outcome, 'date') ?? '') : null;
}

function failureOfReturn(outcome: Exclude<ReturnOutcome, { readonly kind: 'code' }>): RoundFailure {
  if (outcome.kind !== 'error') return ENDS[outcome.kind];
  const failure = RETURN_ERRORS.get(outcome.error);
  return failure ? failed(failure, outcome.error) : failed('FAILED', RETURN_ERROR_UNKNOWN);
}

const RETURN_ERRORS: ReadonlyMap<string, RoundFailure['failure']> = new Map([
  ['access_denied', 'CONNECT_CANCELLED'],
  ['consent_required', 'ADMIN_APPROVAL_REQUIRED'],
  ['admin_policy_enforced', 'BLOCKED_BY_ORGANISATION'],
  ['temporarily_unavailable', 'PROVIDER_UNAVAILABLE'],
  ['server_error', 'PROVIDER_UNAVAILABLE'],
]);

const CANCELLED = failed('CONNECT_CANCELLED', 'cancelled');
const LATE = failed('CONNECT_TIMEOUT', 'timeout');
const ENDS = Object.freeze({
  timeout: LATE,
  aborted: CANCELLED,
  failed: failed('FAILED', 'listener-failed'),
});

function failed(failure: RoundFailure['failure'], reason: string): RoundFailure {
  return Object.freeze({ ok: false, failure, reason });
}

const MAX_PROFILE_ANSWER_BYTES = 65_536;

/**
 * What a provider tells of the signed-in account, its members of any form. Null for an answer that
 * is none; "unavailable" where asking later may help.
 */
type AccountProfile = Fields | 'unavailable' | null;

function readAccountProfile(outcome: TransportOutcome): AccountProfile {
  if (outcome.kind === 'failed')
    return outcome.reason === 'address-not-allowed' ? null : 'unavailable';
  if (isOverloaded(outcome)) return 'unavailable';
  return outcome.status === 200 ? jsonObjectOf(outcome) : null;
}
