/*
 * Spends a grant's refresh token on one request for new tokens and settles what the answer means:
 * a token held in memory, a pause, or a connection that needs reconnecting. An answer that changes
 * the record goes through `grants.write` before memory follows, so a connect or disconnect that
 * came meanwhile wins. Failures and pauses live in the `Grant` passed in, which is changed in
 * place. The pause is set here but not checked here.
 */
import { refused } from '../../../../shared/coded-error.ts';
import { spanFrom } from '../../../../shared/spans.ts';
import { formRequest } from '../../account/service/account-http.ts';
import { googleScope } from '../channel/account-facts.ts';
import type { TokenAsk } from '../channel/common-messages.ts';
import { CODES_OF } from '../connection-codes.ts';
import type { ConnectionKind } from '../connection-kind.ts';
import type { ProviderError } from '../providers/provider-errors.ts';
import type { StoredAccount } from '../stored/stored-account.ts';
import { calm, type Grant, type Grants } from './grants.ts';
import { type RenewalRequest, renewalRequestOf } from './renewal-request.ts';
import {
  approvedScopesOf,
  MAX_TOKEN_ANSWER_BYTES,
  readTokenAnswer,
  type TokenAnswer,
  type TokenFailure,
  type Tokens,
} from './token-answer.ts';
import type { TokenKeeperPorts } from './token-keeper.ts';
import { backoffDelayMs, retrySeconds } from './waits.ts';

/**
 * Renews a grant once; answers null, or why there is no token. A token is held only when all that
 * came with it is on the disk, and only where `mayHold` still says so then.
 */
export function grantRenewal<Connection extends StoredAccount, Ask extends TokenAsk>(
  kind: ConnectionKind<Connection, Ask>,
  { settings, transport, scheduler, onNeedsReconnect, log }: TokenKeeperPorts<Connection>,
  grants: Grants<Connection>,
) {
  const { word, covers } = kind;
  const codes = CODES_OF[word];
  const { timing } = settings;

  async function send({ url, form }: RenewalRequest): Promise<TokenAnswer> {
    const { requestTimeoutMs: timeoutMs } = timing;
    const limits = { maxAnswerBytes: MAX_TOKEN_ANSWER_BYTES, timeoutMs };
    const outcome = await transport.send(formRequest(url, form, limits));
    return readTokenAnswer(outcome, scheduler.now());
  }

  /** Lets no further renewal go out for a while. */
  function putOff(answer: Exclude<TokenFailure, { kind: 'reconnect' }>, grant: Grant<Connection>) {
    const isFailed = answer.kind === 'failed';
    // A failed answer brings no wait of its own, so the delay then rests on the failures in a row.
    const asked = isFailed ? null : answer.retryAfterSeconds;
    grant.failuresInARow += 1;
    const delay = backoffDelayMs(grant.failuresInARow, timing, scheduler.random(), asked);
    grant.pause = spanFrom(scheduler.now(), delay);
    return isFailed
      ? refused(`${codes}_FAILED`)
      : refused(`${codes}_PROVIDER_UNAVAILABLE`, retrySeconds(delay));
  }

  // Runs only after a write that was not overtaken. After a failed write, `grant.newer` already
  // holds the record that needs reconnecting.
  function lose(
    { provider, accountId }: Connection,
    grant: Grant<Connection>,
    error: ProviderError | null,
  ) {
    // `calm` resets the failures and the pause but leaves the token, so that goes separately.
    grant.token = null;
    calm(grant);
    log({ event: 'needs-reconnect', provider, code: error ?? `${word}-scopes-missing` });
    onNeedsReconnect(provider, accountId);
    return refused(kind.codeOfEnd(error));
  }

  return async (record: Connection, grant: Grant<Connection>, mayHold: () => boolean) => {
    const { provider, accountId } = record;
    const tell = (event: 'renewal-succeeded' | 'renewal-failed', code: string) =>
      log({ event, provider, code });
    const request = renewalRequestOf(record, kind.renewableScopes(record), settings);
    if (request === null) {
      tell('renewal-failed', 'provider-not-offered');
      return refused(`${codes}_FAILED`);
    }
    // Taken before sending, so time on the way shortens the token's life: with 3600 seconds
    // granted and an answer after 2, 3598 remain.
    const sentAt = scheduler.now();
    const begun = scheduler.elapsed();
    const answer = await send(request);

    if (answer.kind === 'reconnect') {
      // A stored record may lack its refresh token only in this state; `frozenAccount` turns down
      // any other.
      const dead = { ...record, state: 'needs-reconnect' as const, refreshToken: null };
      if ((await grants.write(dead, grant)) === 'overtaken') return refused(`${codes}_FAILED`);
      return lose(record, grant, answer.error);
    }
    if (answer.kind !== 'tokens') {
      const refusal = putOff(answer, grant);
      tell('renewal-failed', answer.error === 'other' ? refusal.code : answer.error);
      return refusal;
    }
    // Asked before the write, so a refused answer leaves the record as it was and counts as one
    // more failure.
    const unusable = kind.refuseAnswer?.(provider, answer) ?? null;
    if (unusable !== null) {
      tell('renewal-failed', unusable);
      return putOff({ kind: 'failed', error: 'other' }, grant);
    }

    const refreshToken = answer.refreshToken ?? record.refreshToken;
    const { scopes } = request;
    const { granted, isUnread } = readEcho(scopes, { ...answer, refreshToken });
    const isCovered = covers(provider, granted);
    // Without the needed scopes the record keeps its refresh token and the scopes asked for; only
    // its state tells of the loss.
    const next = isCovered
      ? { ...record, refreshToken, grantedScopes: granted }
      : { ...record, refreshToken, grantedScopes: scopes, state: 'needs-reconnect' as const };
    const written = await grants.write(next, grant);
    if (written === 'overtaken') return refused(`${codes}_FAILED`);
    if (!isCovered) return lose(record, grant, null);
    // The next renewal presents the new refresh token, which only memory has so far.
    if (written === 'failed') return refused(`${codes}_FAILED`);

    // Comes after the write, so a failed one leaves the count and the pause standing.
    calm(grant);
    // Asked only now, since the answer may have changed during the waits above. Null is returned
    // even where no token is held.
    if (mayHold()) {
      const { accessToken, expiresInSeconds } = answer;
      const life = spanFrom(sentAt, expiresInSeconds * 1000);
      grant.token = { accountId, accessToken, life, grantedScopes: granted };
    }
    const ms = Math.round(scheduler.elapsed() - begun);
    log({ event: 'renewal-succeeded', provider, ms });
    if (isUnread) tell('renewal-succeeded', 'scope-echo-unread');
    else if (granted.length < scopes.length) tell('renewal-succeeded', 'grant-narrowed');
    return null;
  };
}

/**
 * Which of the asked scopes a renewal left. An answer that names none of those that permit
 * anything is taken for one that does not speak of them.
 */
function readEcho(asked: readonly string[], tokens: Tokens) {
  const echoed = approvedScopesOf(asked, tokens);
  const isIdentity = (scope: string) => IDENTITY_SCOPES.includes(scope);
  // True also when nothing asked for is echoed, since `every` holds for an empty list.
  const isUnread = tokens.scope !== null && echoed.every(isIdentity);
  // With openid, A and B asked for, an echo of openid alone keeps all three, while an echo of A
  // leaves openid and A.
  const granted = isUnread
    ? asked
    : asked.filter(scope => isIdentity(scope) || echoed.includes(scope));
  return { granted, isUnread };
}

/** They name the account and permit nothing: no renewal takes them away. */
const IDENTITY_SCOPES: readonly string[] = Object.freeze([
  'openid',
  'profile',
  'email',
  'offline_access',
  googleScope('userinfo.email'),
]);
