import { type Fields, oneOf, readRecord } from '../../../../shared/strict-read.ts';
import type { Clock } from '../../../../shared/timers.ts';
import { isServiceRefusalCode, rateLimitKindOf, SERVICE_REFUSAL_STATUS } from './account-codes.ts';
import {
  type AccountHttpTransport,
  httpDateMs,
  singleHeader,
  type TransportAnswer,
  type TransportRequest,
} from './account-http.ts';
import type { ProofKey, ServiceOutcome, UnansweredCall } from './account-service.ts';
import { buildDeviceProof } from './device-proof.ts';
import { edgeHolds } from './edge-holds.ts';
import { parseJsonObject } from './encoding.ts';
import type { ServiceRoute } from './service-routes.ts';
import { isServerNonce } from './text-forms.ts';

export interface ServiceExchangeOptions {
  readonly origin: string;
  readonly transport: AccountHttpTransport;
  /** For each attempt. */
  readonly timeoutMs: number;
  /** By its wall time the transport stamps its answers. */
  readonly clock: Pick<Clock, 'now' | 'elapsed'>;
}

export interface ServiceCall<Value> {
  readonly route: ServiceRoute;
  /** Takes the success answer's body, or answers null. */
  readonly read: (body: Fields, status: number) => Value | null;
  readonly body?: Fields | undefined;
  /** A token of the sign-in; a request has this, the session's token or neither. */
  readonly bearer?: string | undefined;
  /** The token of this computer's session. */
  readonly session?: string | undefined;
  readonly signal?: AbortSignal | undefined;
}

/** A clock that is less wrong than this is not why a proof was refused. */
const OFFSET_RETRY_THRESHOLD_MS = 20_000;

/** Speaks with the service: proves each request, and learns its nonce and clock from the answers. */
export function serviceExchange({
  origin,
  transport,
  timeoutMs,
  clock: { now, elapsed },
}: ServiceExchangeOptions) {
  const holds = edgeHolds(now);
  let latestNonce: string | null = null;
  let learned = { offsetMs: 0, clockBeganMs: 0 };
  const clockBeganMs = () => now() - elapsed();
  /** A clock that was set since it was found wrong is right now, as far as anybody knows. */
  const clockOffsetMs = () =>
    Math.abs(clockBeganMs() - learned.clockBeganMs) < OFFSET_RETRY_THRESHOLD_MS
      ? learned.offsetMs
      : 0;
  const serviceTimeMs = () => now() + clockOffsetMs();

  function learn(answer: TransportAnswer): Lesson | null {
    const nonce = singleHeader(answer, 'dpop-nonce');
    if (!isServerNonce(nonce)) return null;
    latestNonce = nonce;
    const dateMs = httpDateMs(singleHeader(answer, 'date') ?? '');
    if (dateMs === null) return { nonce, offsetMs: null };
    // The header names a whole second: its middle is the best guess.
    const offsetMs = dateMs + 500 - answer.receivedAtMs;
    learned = { offsetMs, clockBeganMs: clockBeganMs() };
    return { nonce, offsetMs };
  }

  async function call<Value>(
    key: ProofKey,
    asked: ServiceCall<Value>,
  ): Promise<ServiceOutcome<Value>> {
    const { route, body, session, signal } = asked;
    const held = holds.secondsLeft(route.edge);
    if (held !== null) return edgeBlocked(held);

    const url = origin + route.path;
    const bytes = Buffer.from(body === undefined ? '' : JSON.stringify(body));

    async function attempt(
      nonce: string | null,
      isRepeat: boolean,
    ): Promise<ServiceOutcome<Value>> {
      const sentOffsetMs = clockOffsetMs();
      const proof = buildDeviceProof(key, {
        method: route.method,
        url,
        body: bytes,
        nonce,
        sessionToken: session ?? null,
        nowSeconds: Math.floor(serviceTimeMs() / 1000),
      });
      const outcome = await transport.send({
        method: route.method,
        url,
        headers: headersOf(asked, proof),
        body: body && bytes,
        maxAnswerBytes: route.maxAnswerBytes,
        timeoutMs,
        signal,
      });
      if (outcome.kind === 'failed') {
        return { ok: false, kind: 'failed', reason: outcome.reason, sent: outcome.sent };
      }
      if (isEdgeBlock(outcome)) return edgeBlocked(holds.refused(route.edge));
      holds.passed();
      const lesson = learn(outcome);
      const result = interpret(asked, outcome, lesson !== null);
      if (result.ok) {
        return { ...result, serverTimeMs: outcome.receivedAtMs + clockOffsetMs() };
      }
      // Judged by what this attempt sent and its own answer taught: other requests under way change
      // the shared nonce and clock meanwhile.
      const again = !isRepeat && lesson && curedBy(lesson, result, nonce, sentOffsetMs);
      return again ? attempt(lesson.nonce, true) : result;
    }

    return attempt(latestNonce, false);
  }

  return Object.freeze({ call, edgeHoldSeconds: holds.secondsLeft, serviceTimeMs });
}

function headersOf(
  { body, bearer, session }: ServiceCall<unknown>,
  proof: string,
): TransportRequest['headers'] {
  return {
    accept: 'application/json',
    dpop: proof,
    ...(bearer !== undefined && { authorization: `Bearer ${bearer}` }),
    ...(session !== undefined && { authorization: `DPoP ${session}` }),
    ...(body && { 'content-type': 'application/json' }),
  };
}

interface Lesson {
  readonly nonce: string;
  readonly offsetMs: number | null;
}

/** Whether the refused proof would be taken now that its answer was heard. */
function curedBy(
  { nonce, offsetMs }: Lesson,
  result: UnansweredCall,
  sentNonce: string | null,
  sentOffsetMs: number,
): boolean {
  if (result.kind !== 'refused') return false;
  if (result.code === 'use-dpop-nonce') return nonce !== sentNonce;
  return (
    result.code === 'proof-refused' &&
    offsetMs !== null &&
    Math.abs(offsetMs - sentOffsetMs) >= OFFSET_RETRY_THRESHOLD_MS
  );
}

function interpret<Value>(
  { route, read }: ServiceCall<Value>,
  answer: TransportAnswer,
  fromService: boolean,
): { readonly ok: true; readonly value: Value } | UnansweredCall {
  const { status } = answer;
  const isRedirect = status >= 300 && status < 400;
  const readable = fromService && !isRedirect && isJson(singleHeader(answer, 'content-type'));
  const body = readable ? parseJsonObject(answer.body) : null;
  if (body === null) {
    return { ok: false, kind: 'failed', reason: 'not-service-answer', sent: true, status };
  }
  if (route.success.includes(status)) {
    const value = read(body, status);
    return value === null ? INVALID_ANSWER : { ok: true, value };
  }
  const code = readRecord(body, { code: isServiceRefusalCode })?.code;
  if (code === undefined || SERVICE_REFUSAL_STATUS[code] !== status) return INVALID_ANSWER;
  const waits = code === 'rate-limited' || code === 'service-unavailable';
  const retryAfterSeconds = waits ? retryAfterOf(answer) : null;
  return {
    ok: false,
    kind: 'refused',
    code,
    retryAfterSeconds,
    ...(code === 'rate-limited' && {
      rateLimit: rateLimitKindOf(route.longerLimit, retryAfterSeconds),
    }),
  };
}

const INVALID_ANSWER = Object.freeze({
  ok: false,
  kind: 'failed',
  reason: 'invalid-answer',
  sent: true,
} as const);

function retryAfterOf(answer: TransportAnswer): number | null {
  const seconds = singleHeader(answer, 'retry-after') ?? '';
  return /^\d{1,6}$/.test(seconds) ? Number(seconds) : null;
}

function isJson(mediaType: string | null): boolean {
  const [type, ...parameters] = (mediaType ?? '')
    .split(';')
    .map(piece => piece.trim().toLowerCase());
  return type === 'application/json' && parameters.every(oneOf(['', 'charset=utf-8']));
}

/** The edge refuses a whole network for a while: never the person, the account or the computer. */
function isEdgeBlock({ status, body }: TransportAnswer): boolean {
  return status === 403 && readRecord(parseJsonObject(body), { code: oneOf(['blocked']) }) !== null;
}

/** What the request carried was not used. */
function edgeBlocked(retryAfterSeconds: number): UnansweredCall {
  return { ok: false, kind: 'failed', reason: 'edge-blocked', sent: false, retryAfterSeconds };
}
