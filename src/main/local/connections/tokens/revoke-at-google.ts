/*
 * Sends a refresh token as a form to a revocation endpoint and sorts the outcome into revoked,
 * failed or unavailable. Status 200 settles it at once; everything else goes through the reader of
 * token answers, which tells overload and network trouble from refusals.
 */
import { type AccountHttpTransport, formRequest } from '../../account/service/account-http.ts';
import { readTokenAnswer } from './token-answer.ts';

type Revocation =
  | { readonly kind: 'revoked' | 'failed' }
  /** The wait is null when Google named none. */
  | { readonly kind: 'unavailable'; readonly retryAfterSeconds: number | null };

/** Has Google forget a grant; Microsoft has nothing of the kind. */
export async function revokeAtGoogle(
  { revokeUrl }: { readonly revokeUrl: string },
  transport: AccountHttpTransport,
  refreshToken: string,
  timeoutMs: number,
  nowMs: () => number,
): Promise<Revocation> {
  // A caller whose time is used up may pass zero or less; the transport still gets at least 1 ms.
  const limits = { maxAnswerBytes: MAX_ANSWER_BYTES, timeoutMs: Math.max(1, timeoutMs) };
  const outcome = await transport.send(formRequest(revokeUrl, { token: refreshToken }, limits));
  if (outcome.kind === 'answer' && outcome.status === 200) return { kind: 'revoked' };
  const answer = readTokenAnswer(outcome, nowMs());
  if (answer.kind === 'unavailable')
    return { kind: 'unavailable', retryAfterSeconds: answer.retryAfterSeconds };
  // Gone already.
  const isGone = answer.kind === 'failed' && answer.error === 'invalid_token';
  return { kind: isGone ? 'revoked' : 'failed' };
}

const MAX_ANSWER_BYTES = 16_384;
