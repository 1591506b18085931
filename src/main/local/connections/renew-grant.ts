import { type Refusal, refused } from '../../../shared/coded-error.ts';
import { spanFrom } from '../../../shared/spans.ts';
import { formRequest } from '../account/service/account-http.ts';
import { CALM, type Grant, type Grants } from './grants.ts';
import {
  approvedScopesOf,
  MAX_TOKEN_ANSWER_BYTES,
  readTokenAnswer,
  type TokenAnswer,
  type Tokens,
} from './token-answer.ts';
import type { GrantRules, KeptConnection, TokenAsk, TokenKeeperPorts } from './token-keeper.ts';
import { backoffDelayMs, retrySeconds } from './waits.ts';

/** What is sent to renew a grant, and the scopes that it should go on covering. */
export interface RenewalRequest {
  readonly url: string;
  readonly form: Readonly<Record<string, string>>;
  readonly scopes: readonly string[];
}

/**
 * Renews a grant once; answers null, or why there is no token. A token is held only when all that
 * came with it is on the disk, and only where `mayHold` still says so then.
 */
export type RenewGrant<Connection, Code extends string> = (
  record: Connection,
  grant: Grant<Connection>,
  mayHold: () => boolean,
) => Promise<Refusal<Code> | null>;

export function grantRenewal<
  Connection extends KeptConnection,
  Ask extends TokenAsk,
  Code extends string,
>(
  { codes, lostScopes, identityScopes, covers, renewalRequest }: GrantRules<Connection, Ask, Code>,
  { transport, scheduler, timing, onNeedsReconnect, log }: TokenKeeperPorts<Connection>,
  grants: Grants<Connection>,
): RenewGrant<Connection, Code> {
  async function send({ url, form }: RenewalRequest): Promise<TokenAnswer> {
    const { requestTimeoutMs: timeoutMs } = timing;
    const limits = { maxAnswerBytes: MAX_TOKEN_ANSWER_BYTES, timeoutMs };
    const outcome = await transport.send(formRequest(url, form, limits));
    return readTokenAnswer(outcome, scheduler.now());
  }

  /** Answers the seconds in which no further renewal goes out. */
  function backOff(grant: Grant<Connection>, retryAfterSeconds: number | null): number {
    grant.failuresInARow += 1;
    const random = scheduler.random();
    const delay = backoffDelayMs(grant.failuresInARow, timing, random, retryAfterSeconds);
    grant.pause = spanFrom(scheduler.now(), delay);
    return retrySeconds(delay);
  }

  function lose({ provider, accountId }: Connection, grant: Grant<Connection>, code: string) {
    Object.assign(grant, { ...CALM, token: null });
    log({ event: 'needs-reconnect', provider, code });
    onNeedsReconnect(provider, accountId);
    return refused(codes.reconnect);
  }

  return async (record, grant, mayHold) => {
    const { provider, accountId } = record;
    const request = renewalRequest(record);
    if (request === null) {
      log({ event: 'renewal-failed', provider, code: 'provider-not-offered' });
      return refused(codes.failed);
    }
    const sentAt = scheduler.now();
    const begun = scheduler.elapsed();
    const answer = await send(request);

    if (answer.kind === 'unavailable' || answer.kind === 'failed') {
      const isFailed = answer.kind === 'failed';
      const seconds = backOff(grant, isFailed ? null : answer.retryAfterSeconds);
      const code = isFailed ? codes.failed : codes.unavailable;
      const { error } = answer;
      log({ event: 'renewal-failed', provider, code: error === 'other' ? code : error });
      return isFailed ? refused(code) : refused(code, seconds);
    }
    if (answer.kind === 'reconnect') {
      const dead = { ...record, state: 'needs-reconnect' as const, refreshToken: null };
      if ((await grants.write(dead, grant)) === 'overtaken') return refused(codes.failed);
      grant.newer = null;
      return lose(record, grant, answer.error);
    }

    const refreshToken = answer.refreshToken ?? record.refreshToken;
    const asked = request.scopes;
    const echo = readEcho(asked, { ...answer, refreshToken }, identityScopes);
    const isCovered = covers(provider, echo.granted);
    const next = isCovered
      ? { ...record, refreshToken, grantedScopes: echo.granted }
      : { ...record, refreshToken, grantedScopes: asked, state: 'needs-reconnect' as const };
    const written = await grants.write(next, grant);
    if (written === 'overtaken') return refused(codes.failed);
    if (!isCovered) return lose(record, grant, lostScopes);
    // The next renewal presents the new refresh token, which only memory has so far.
    if (written === 'failed') return refused(codes.failed);

    Object.assign(grant, CALM);
    if (mayHold()) {
      const { accessToken, expiresInSeconds } = answer;
      const life = spanFrom(sentAt, expiresInSeconds * 1000);
      grant.token = { accountId, accessToken, life, grantedScopes: echo.granted };
    }
    const ms = Math.round(scheduler.elapsed() - begun);
    log({ event: 'renewal-succeeded', provider, ms });
    const remark = echo.isUnread ? 'scope-echo-unread' : 'grant-narrowed';
    if (echo.isUnread || echo.granted.length < asked.length) {
      log({ event: 'renewal-succeeded', provider, code: remark });
    }
    return null;
  };
}

/**
 * Which of the asked scopes a renewal left. An answer that names none of those that permit
 * anything is taken for one that does not speak of them.
 */
function readEcho(asked: readonly string[], tokens: Tokens, identityScopes: readonly string[]) {
  const echoed = approvedScopesOf(asked, tokens);
  const isIdentity = (scope: string) => identityScopes.includes(scope);
  const isUnread = tokens.scope !== null && echoed.every(isIdentity);
  const granted = isUnread
    ? asked
    : asked.filter(scope => isIdentity(scope) || echoed.includes(scope));
  return { granted, isUnread };
}
