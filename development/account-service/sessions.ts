import { randomUUID } from 'node:crypto';
import type { SessionCredentials } from '../../src/main/local/account/service/answers/session-answers.ts';
import { sha256b64url } from '../../src/main/local/account/service/encoding.ts';
import { ACCOUNT_TOKEN_PREFIXES } from '../../src/shared/build-values.ts';
import { randomText } from '../../src/shared/secret-bytes.ts';
import type { AccountEntry, ComputerEntry } from './account-book.ts';
import { insist, Refusal } from './refusal.ts';

/** A computer of an account, with which a request speaks. */
export interface Caller {
  readonly account: AccountEntry;
  readonly computer: ComputerEntry;
}

const SESSION_SECONDS = 900;
const RENEWAL_DAYS = 90;
/** So long a handle may come again whose answer was lost. */
const REPEAT_SECONDS = 60;

export type Sessions = ReturnType<typeof sessions>;

export function sessions(accounts: readonly AccountEntry[], now: () => number) {
  // In memory only: after a restart of the service each computer renews its session.
  const open = new Map<string, Caller & { readonly chainId: string; readonly until: number }>();

  function credentials(caller: Caller, handle: string): SessionCredentials {
    const { chain } = caller.computer;
    insist(chain, 'session-refused');
    chain.handle = sha256b64url(handle);
    chain.expiresAt = new Date(now() + RENEWAL_DAYS * 86_400_000).toISOString();
    const sessionToken = ACCOUNT_TOKEN_PREFIXES.session + randomText();
    const until = now() + SESSION_SECONDS * 1000;
    open.set(sha256b64url(sessionToken), { ...caller, chainId: chain.chainId, until });
    return {
      sessionToken,
      sessionExpiresIn: SESSION_SECONDS,
      renewalHandle: handle,
      renewalExpiresAt: chain.expiresAt,
      renewalRepeatSeconds: REPEAT_SECONDS,
    };
  }

  function seen(caller: Caller) {
    insistLive(caller);
    caller.computer.lastSeenAt = new Date(now()).toISOString();
  }

  return Object.freeze({
    /** A new chain for this computer; its earlier one ends. */
    start(caller: Caller) {
      caller.computer.chain = { chainId: randomUUID(), handle: '', expiresAt: '', spent: null };
      return credentials(caller, ACCOUNT_TOKEN_PREFIXES.renewal + randomText());
    },

    /** Spends the handle, which gives the next one. */
    renew(handle: string, jkt: string) {
      const shown = sha256b64url(handle);
      const caller = callers(accounts).find(
        ({ computer: { chain } }) => chain?.handle === shown || chain?.spent?.handle === shown,
      );
      const chain = caller?.computer.chain;
      insist(chain && caller.computer.jkt === jkt, 'renewal-refused');
      seen(caller);
      if (chain.handle === shown) {
        insist(now() < Date.parse(chain.expiresAt), 'renewal-refused');
        chain.spent = { handle: shown, at: new Date(now()).toISOString() };
      } else if (now() > Date.parse(chain.spent?.at ?? '') + REPEAT_SECONDS * 1000) {
        // Somebody has a copy of the handle, and nobody can tell who is the rightful one.
        caller.computer.chain = null;
        throw new Refusal('renewal-refused');
      }
      return credentials(caller, ACCOUNT_TOKEN_PREFIXES.renewal + randomText());
    },

    /** Who speaks with this token, proved by the computer's own key. */
    callerOf(token: string, jkt: string): Caller {
      const session = open.get(sha256b64url(token));
      insist(session && session.computer.jkt === jkt, 'session-refused');
      seen(session);
      const current = session.computer.chain?.chainId === session.chainId;
      insist(current && now() < session.until, 'session-refused');
      return session;
    },
  });
}

function insistLive({ account, computer }: Caller) {
  insist(account.state !== 'suspended', 'account-suspended');
  insist(account.state !== 'deleted', 'account-deleted');
  insist(account.computers.includes(computer), 'device-removed');
}

function callers(accounts: readonly AccountEntry[]): readonly Caller[] {
  return accounts.flatMap(account =>
    [...account.computers, ...account.removedComputers].map(computer => ({ account, computer })),
  );
}
