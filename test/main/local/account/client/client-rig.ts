/*
 * Builds the computer on which the client tests run: a disk, a browser, a network and a played
 * service, all in memory and wired together as the client's ports. Each `run()` makes a new client
 * over the same state, so a later run finds what an earlier one stored. Tests steer it by changing
 * fields of the returned objects, which the ports read at the time of use.
 */
import {
  DEFAULT_TIMING,
  MICROSOFT_SIGN_IN,
} from '../../../../../src/main/local/account/account-build.ts';
import type { DoorSignIn } from '../../../../../src/main/local/account/account-client.ts';
import type {
  BrowserSignInCode,
  SignInSteps,
} from '../../../../../src/main/local/account/browser/sign-in-results.ts';
import type { AccountClientPorts } from '../../../../../src/main/local/account/client/client-core.ts';
import { vimraAccountClient } from '../../../../../src/main/local/account/client/vimra-account-client.ts';
import { signCompactJws } from '../../../../../src/main/local/account/service/encoding.ts';
import type { AccountRecord } from '../../../../../src/main/local/account/stored/sign-in-record.ts';
import type { LoggedEvent } from '../../../../../src/main/local/log/event-line.ts';
import type { SignInWay } from '../../../../../src/shared/contracts/local-window-contract.ts';
import { manualClock } from '../../../../support/manual-clock.ts';
import { DEVICE_KEY } from '../session-rig.ts';
import { ORIGIN, playedService } from './played-service.ts';

const client = (way: 'google' | 'apple') => ({ way, clientId: way, domainHint: null });
const MICROSOFT = { ...MICROSOFT_SIGN_IN, clientId: 'microsoft', authorizeUrl: '', tokenUrl: '' };

/** A computer whose disk, browser and account service outlive the runs of its program. */
export function computer({ ways = ['google', 'microsoft'] as readonly SignInWay[] } = {}) {
  // One clock serves the client's scheduler, the played service and the token times, so moving it
  // moves them all together.
  const clock = manualClock();
  const service = playedService(clock);
  const heard: string[] = [];
  const doors: DoorSignIn[] = [];
  const network = { online: true, isOnline: () => network.online };

  const disk = {
    record: null as AccountRecord | null,
    key: null as typeof DEVICE_KEY | null,
    way: null as SignInWay | null,
    /** What the key store or the disk says to every use. */
    fault: null as Error | null,
    // The key and record ports call this first, so a fault leaves what is stored unchanged.
    // `lastWay` does not call it.
    use() {
      if (disk.fault) throw disk.fault;
    },
  };
  const browser = {
    opened: [] as string[],
    /** What the person does there; absent, they sign in at once. */
    visit: async (_signal: AbortSignal): Promise<BrowserSignInCode | null> => null,
    authTime: null as number | null,
    email: 'noa@example.org',
  };

  async function visited(
    place: string,
    { signal, ...steps }: SignInSteps & { readonly signal: AbortSignal },
  ) {
    // Noted before the visit, so `opened` also counts visits that are cancelled later.
    browser.opened.push(place);
    steps.onBrowserOpened?.();
    const code = await browser.visit(signal);
    // Read after the visit, because a test may let time pass during it. The token is dated in
    // whole seconds: 1,700,000,000,900 ms gives 1,700,000,000.
    const seconds = Math.floor(clock.now() / 1000);
    const times = { issuedAtSeconds: seconds, expiresAtSeconds: seconds + 3600 };
    const claims = { iat: seconds, exp: seconds + 3600, email: browser.email };
    const idToken = signCompactJws({}, claims, () => new Uint8Array(64));
    // `null` stands for success here, and a code is passed on as the refusal.
    return code === null
      ? ({ ok: true, idToken, accessToken: idToken, ...times, authTime: browser.authTime } as const)
      : ({ ok: false, code } as const);
  }

  // A way missing from `ways` gets `null` as its settings. By default that is Apple, which a
  // sign-in then answers with `sign-in-way-unavailable`.
  const ports: AccountClientPorts = {
    settings: {
      serviceOrigin: ORIGIN,
      timing: DEFAULT_TIMING,
      doorF: {
        google: ways.includes('google') ? client('google') : null,
        apple: ways.includes('apple') ? client('apple') : null,
      },
      doorM: ways.includes('microsoft') ? MICROSOFT : null,
    },
    service: service.client,
    browser: {
      async directory(visit) {
        const { client: through, authentication } = visit;
        // An email sign-in has no client, so it is noted with its authentication, as in `email
        // usual`. A Google one is noted as `google`.
        const result = await visited(through?.way ?? `email ${authentication}`, visit);
        return result.ok ? { ...result, nonceSalt: '' } : result;
      },
      microsoft: visit => visited('microsoft', visit),
    },
    deviceKeys: {
      async load() {
        disk.use();
        return disk.key ? { state: 'ok', value: disk.key } : { state: 'absent' };
      },
      async loadOrCreate() {
        disk.use();
        // Must be read before the key is set, or it would be false even for a new key.
        const created = disk.key === null;
        disk.key = DEVICE_KEY;
        return { key: DEVICE_KEY, created, replacedBecause: null };
      },
      async remove() {
        disk.use();
        disk.key = null;
      },
    },
    records: {
      async load() {
        disk.use();
        return disk.record ? { state: 'ok', value: disk.record } : { state: 'absent' };
      },
      async save(record) {
        disk.use();
        disk.record = record;
      },
      async remove() {
        disk.use();
        disk.record = null;
      },
    },
    lastWay: {
      read: async () => disk.way,
      async write(way) {
        disk.way = way;
      },
    },
    registration: () => ({ name: 'Windows computer', platform: 'windows', appVersion: '1.0.0' }),
    network,
    scheduler: { ...clock, random: () => 0.5 },
    // Leaves out absent fields, so a held sign-in that ran out reads `sign-in-held-dropped
    // expired`.
    log: ({ event, code, count }: LoggedEvent) =>
      heard.push([event, code, count].filter(said => said !== undefined).join(' ')),
    onDoorSignedIn: fact => doors.push(fact),
  };

  return {
    clock,
    service,
    disk,
    browser,
    network,
    /** The log, and what the listeners were told. */
    heard,
    doors,
    // `change` replaces whole ports: whoever passes `service` has to pass all of it.
    run(change: Partial<AccountClientPorts> = {}) {
      const made = vimraAccountClient({ ...ports, ...change });
      // Listens before the caller gets the client, so nothing it tells is missed. A change that
      // leaves nobody signed in is noted with its reason alone.
      made.onChange((signIn, reason) =>
        heard.push(`told: ${reason}${signIn ? ` ${signIn.accountId}` : ''}`),
      );
      return made;
    },
  };
}

/** The code of a refusal, or "ok". */
export function said(
  answer: { readonly ok: true } | { readonly ok: false; readonly code: string },
) {
  return answer.ok ? 'ok' : answer.code;
}
