import type { TransportOutcome } from '../../../../src/main/local/account/service/account-http.ts';
import { changeOrder } from '../../../../src/main/local/connections/stored/change-order.ts';
import type { MailProvider } from '../../../../src/main/local/mail/mail-channel-protocol.ts';
import {
  type MailSettingsOverrides,
  resolveMailSettings,
} from '../../../../src/main/local/mail/mail-provider-settings.ts';
import type { MailRecord } from '../../../../src/main/local/mail/mail-record.ts';
import {
  createMailTokenKeeper,
  type MailTokenAsk,
} from '../../../../src/main/local/mail/mail-token-renewal.ts';
import { LocalShellError } from '../../../../src/main/local/vault/shell-error.ts';
import { manualClock } from '../../../support/manual-clock.ts';
import { mailRecord } from './mail-records.ts';

const GOOGLE_CLIENT = {
  googleClientId: 'a-client',
  googleDesktopClientSecret: 'its-second-value',
};

export type Wait = 'read' | 'request' | 'write';
export type KeeperRig = ReturnType<typeof keeperRig>;

/** A token keeper over a disk in memory and a provider that answers as it is told. */
export function keeperRig(
  record: MailRecord = mailRecord(),
  google: MailSettingsOverrides = GOOGLE_CLIENT,
) {
  const clock = manualClock();
  const order = changeOrder();
  const disk = new Map<MailProvider, MailRecord>([[record.provider, record]]);
  const requests: { readonly url: string; readonly form: Record<string, string> }[] = [];
  const log: string[] = [];
  const lost: string[] = [];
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
  const settings = resolveMailSettings(google, { allowLoopbackHttp: true });

  const keeper = createMailTokenKeeper({
    settings,
    order,
    scheduler: { ...clock, random: () => 0.5 },
    network: { isOnline: () => play.online },
    onNeedsReconnect: (provider, accountId) => lost.push(`${provider} ${accountId}`),
    log: ({ event, provider, code }) => log.push([event, provider, code].filter(Boolean).join(' ')),
    store: {
      async read(provider) {
        const kept = disk.get(provider);
        await play.within('read');
        if (play.keyStoreIsAway) throw new LocalShellError('LOCAL_KEYSTORE_UNAVAILABLE');
        if (play.fileIsDamaged) return { kind: 'unreadable', failure: 'damaged' };
        return kept ? { kind: 'ok', record: kept } : { kind: 'absent' };
      },
      async write(next) {
        await play.within('write');
        if (play.diskIsFull) throw new Error('The disk is full.');
        disk.set(next.provider, next);
      },
    },
    transport: {
      async send({ url, body }) {
        const form = Object.fromEntries(new URLSearchParams(Buffer.from(body ?? []).toString()));
        const answer = play.answer(requests.push({ url, form }));
        await play.within('request');
        return answer;
      },
    },
  });

  return {
    clock,
    order,
    disk,
    requests,
    log,
    lost,
    play,
    keeper,
    ask: (changes: Partial<MailTokenAsk> = {}) => {
      const { provider, accountId } = record;
      const ask = { provider, accountId, purpose: 'mail', minValidityMs: 60_000 } as const;
      return keeper.accessToken({ ...ask, ...changes }, clock.now() + 20_000);
    },
    /** As the channel does it. */
    connect: (next: MailRecord) =>
      order.run(next.provider, () => {
        order.begin(next.provider);
        disk.set(next.provider, next);
      }),
    async disconnect() {
      await order.run(record.provider, async () => {
        order.begin(record.provider);
        await play.within('write');
        disk.delete(record.provider);
      });
      keeper.forget(record.provider);
    },
  };
}

export const refreshToken = (request: number) => `refresh-token-after-${request}`;
export const accessToken = (request: number) => `access-token-${request}-`.padEnd(20, 'x');

/** Of an hour, where nothing else is said. */
export function tokens(members: Record<string, unknown> = {}): TransportOutcome {
  const shared = { token_type: 'Bearer', access_token: accessToken(0), expires_in: 3600 };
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
