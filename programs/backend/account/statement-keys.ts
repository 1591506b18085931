import { createPublicKey, type KeyObject } from 'node:crypto';
import { STATEMENT_KEYS_MESSAGE } from '../../../src/shared/contracts/account-messages.ts';
import { P256_JWK } from '../../../src/shared/es256.ts';
import { isAnything, isRecord, listOf, readMembers } from '../../../src/shared/strict-read.ts';
import type { ParentPort } from '../../shared/parent-port.ts';

/** The service's key of that name, or null when it has none. Rejects when it cannot be asked. */
export type StatementKey = (issuer: string, kid: string) => Promise<KeyObject | null>;

/** This program has no way to the net: the main side asks the service, and always answers. */
export function statementKeys(port: Pick<ParentPort, 'post' | 'onMessage'>): StatementKey {
  const published = (issuer: string) =>
    new Promise<unknown>(resolve => {
      const forget = port.onMessage(message => {
        if (!isRecord(message) || message.type !== STATEMENT_KEYS_MESSAGE.answer) return;
        if (message.issuer !== issuer) return;
        forget();
        resolve(message.published);
      });
      port.post({ type: STATEMENT_KEYS_MESSAGE.ask, issuer });
    });

  return async (issuer, kid) => {
    const answer = await published(issuer);
    if (answer === null) throw new Error('The statement keys are not available.');
    const named = readMembers(answer, { keys: isList })?.keys.find(
      key => isRecord(key) && key.kid === kid,
    );
    const key = readMembers(named, P256_JWK);
    return key && createPublicKey({ key: { ...key }, format: 'jwk' });
  };
}

const isList = listOf(isAnything);
