import type { Fields } from '../../../../shared/strict-read.ts';
import type { AccountHttpTransport } from './account-http.ts';
import { parseJsonObject } from './encoding.ts';

/** What an account service says of the keys with which it signs statements; null: it says nothing. */
export type PublishedKeys = (issuer: string) => Promise<Fields | null>;

export function publishedKeys(transport: AccountHttpTransport): PublishedKeys {
  return async issuer => {
    const answer = await transport.send({
      method: 'GET',
      url: `${issuer}/.well-known/jwks.json`,
      headers: { accept: 'application/json' },
      maxAnswerBytes: 64 * 1024,
      timeoutMs: 10_000,
    });
    return answer.kind === 'answer' && answer.status === 200 ? parseJsonObject(answer.body) : null;
  };
}
