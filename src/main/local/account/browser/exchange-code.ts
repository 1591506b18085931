import { type Outcome, refused } from '../../../../shared/coded-error.ts';
import type { Fields } from '../../../../shared/strict-read.ts';
import {
  type AccountHttpTransport,
  formRequest,
  jsonObjectOf,
  singleHeader,
} from '../service/account-http.ts';

export interface ReturnedCode {
  readonly code: string;
  /** The same as in the authorization address. */
  readonly redirectUri: string;
  readonly verifier: string;
}

interface CodeExchange extends ReturnedCode {
  readonly tokenUrl: string;
  readonly clientId: string;
  readonly scopes: readonly string[];
  readonly timeoutMs: number;
  readonly signal: AbortSignal;
}

interface ExchangedTokens {
  readonly tokens: Fields;
  /** The time on the directory's clock, as its header says it. */
  readonly date: string | null;
}

/** Gets the tokens for a code that the browser brought back. */
export async function exchangeCode(
  transport: AccountHttpTransport,
  { tokenUrl, clientId, scopes, timeoutMs, signal, ...returned }: CodeExchange,
): Promise<Outcome<ExchangedTokens, 'sign-in-cancelled' | 'sign-in-failed'>> {
  const form = codeForm(clientId, scopes, returned);
  const limits = { maxAnswerBytes: MAX_TOKEN_ANSWER_BYTES, timeoutMs, signal };
  const answer = await transport.send(formRequest(tokenUrl, form, limits));
  if (answer.kind === 'failed')
    return refused(answer.reason === 'aborted' ? 'sign-in-cancelled' : 'sign-in-failed');
  const tokens = answer.status === 200 ? jsonObjectOf(answer) : null;
  if (tokens === null) return refused('sign-in-failed');
  return { ok: true, tokens, date: singleHeader(answer, 'date') };
}

/** What a directory of Microsoft's kind takes from a program that can keep no secret. */
export function codeForm(
  clientId: string,
  scopes: readonly string[],
  { code, redirectUri, verifier }: ReturnedCode,
) {
  return {
    client_id: clientId,
    grant_type: 'authorization_code',
    code,
    redirect_uri: redirectUri,
    code_verifier: verifier,
    scope: scopes.join(' '),
  };
}

const MAX_TOKEN_ANSWER_BYTES = 65_536;
