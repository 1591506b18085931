/*
 * Gives a token keeper a disk, network, transport, clock and log that live in memory. A test turns
 * the switches in `play`, moves `clock`, and afterwards looks into `disk`, `requests`, `log` and
 * `lost`. Store and transport calls pass through `play.within`, so a test can act in the middle of
 * one.
 */
import type { TransportOutcome } from '../../../../../src/main/local/account/service/account-http.ts';
import { changeOrder } from '../../../../../src/main/local/connections/stored/change-order.ts';
import type { StoredAccount } from '../../../../../src/main/local/connections/stored/stored-account.ts';
import type { TokenKeeperPorts } from '../../../../../src/main/local/connections/tokens/token-keeper.ts';
import { LocalShellError } from '../../../../../src/main/local/vault/shell-error.ts';
import type { ConnectionProvider } from '../../../../../src/shared/contracts/connection-providers.ts';
import { manualClock } from '../../../../support/manual-clock.ts';

type Wait = 'read' | 'request' | 'write';

/** A disk in memory and a provider that answers as it is told, for a keeper of tokens. */
export function keeperPorts<Connection extends StoredAccount>(record: Connection) {
  const clock = manualClock();
  const order = changeOrder();
  const disk = new Map<ConnectionProvider, Connection>([[record.provider, record]]);
  const requests: { readonly url: string; readonly form: Record<string, string> }[] = [];
  const log: string[] = [];
  const lost: string[] = [];
  // The ports read these at each call, so a test may turn them while the keeper is running.
  const play = {
    online: true,
    diskIsFull: false,
    keyStoreIsAway: false,
    fileIsDamaged: false,
    answer: (request: number): TransportOutcome =>
      tokens({ access_token: accessToken(request), refresh_token: refreshToken(request) }),
    /** Runs within each wait, before the keeper goes on. */
    within: (_wait: Wait): unknown => undefined,
  };
  const ports: Omit<TokenKeeperPorts<Connection>, 'settings'> = {
    order,
    scheduler: { ...clock, random: () => 0.5 },
    network: { isOnline: () => play.online },
    onNeedsReconnect: (provider, accountId) => lost.push(`${provider} ${accountId}`),
    // `filter(Boolean)` drops a missing code, so such a line ends without a blank.
    log: ({ event, provider, code }) => log.push([event, provider, code].filter(Boolean).join(' ')),
    store: {
      async read(provider) {
        // Looked up before the wait, so a write that lands during it is not seen by this read. The
        // two switches below are looked at after it.
        const kept = disk.get(provider);
        await play.within('read');
        if (play.keyStoreIsAway) throw new LocalShellError('LOCAL_KEYSTORE_UNAVAILABLE');
        if (play.fileIsDamaged) return { kind: 'unreadable', failure: 'damaged' };
        return kept ? { kind: 'ok', record: kept } : { kind: 'absent' };
      },
      async write(next) {
        await play.within('write');
        // Thrown before `set`, so the former record stays on the disk.
        if (play.diskIsFull) throw new Error('The disk is full.');
        disk.set(next.provider, next);
      },
    },
    transport: {
      async send({ url, body }) {
        const form = Object.fromEntries(new URLSearchParams(Buffer.from(body ?? []).toString()));
        // `push` returns the new length, so the first request has number 1. The answer is settled
        // before the wait; a change of `play.answer` during it touches later requests only.
        const answer = play.answer(requests.push({ url, form }));
        await play.within('request');
        return answer;
      },
    },
  };

  return { clock, order, disk, requests, log, lost, play, ports };
}

export const refreshToken = (request: number) => `refresh-token-after-${request}`;
/**
 * Request 1 gives 'access-token-1-', which is 15 characters, padded with 'x' to 20. The reader of
 * token answers refuses an access token of 15.
 */
export const accessToken = (request: number) => `access-token-${request}-`.padEnd(20, 'x');

/** Of an hour, where nothing else is said. */
export function tokens(members: Record<string, unknown> = {}): TransportOutcome {
  const shared = { token_type: 'Bearer', access_token: accessToken(0), expires_in: 3600 };
  // Later members win. One given as `undefined` vanishes in `JSON.stringify`, which makes an
  // answer without it.
  return answered(200, { ...shared, ...members });
}

export function answered(
  status: number,
  body: unknown = {},
  headers: Record<string, string[]> = {},
): TransportOutcome {
  return {
    kind: 'answer',
    status,
    headers: { 'content-type': ['application/json'], ...headers },
    body: Buffer.from(JSON.stringify(body)),
    receivedAtMs: 0,
  };
}
