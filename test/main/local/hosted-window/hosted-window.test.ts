/*
 * Checks two calls that a hosting page can make: one fetches a signed statement for a partner, the
 * other opens an address in the person's browser. Both first look at the sender and its frame,
 * then at the arguments, and both limit how often they may be used, measured on a manual clock.
 * Statements are also compared with the request before they are passed on. Refusals and failures
 * come back as plain results instead of exceptions, and the log gets short outcomes.
 */
import { describe, expect, it, test, vi } from 'vitest';
import { signCompactJws } from '../../../../src/main/local/account/service/encoding.ts';
import { hostedOpenExternal } from '../../../../src/main/local/hosted-window/hosted-open-external.ts';
import { hostedStatements } from '../../../../src/main/local/hosted-window/hosted-statements.ts';
import type { PartContext } from '../../../../src/main/local/parts/part.ts';
import type { Frame } from '../../../../src/platform/bridge/messages.ts';
import type { ChannelEvent } from '../../../../src/platform/channels.ts';
import type { Page } from '../../../../src/platform/pages.ts';
import { LOCAL_HOST, LOCAL_ORIGIN } from '../../../../src/shared/contracts/local-constants.ts';
import { manualClock } from '../../../support/manual-clock.ts';

const UUID = '0b0e7c52-37c5-4f4e-9d1c-0a4f6e0c7c11';
/**
 * A SHA-256 thumbprint of 32 bytes takes 43 characters in base64url; a key of 42 is refused below
 * as an invalid request.
 */
const JKT = 'j'.repeat(43);
const REQUEST = { audience: 'sagemoor', windowJkt: JKT, requestId: null };
/**
 * The life from iat to exp is 60 seconds, the longest that passes: one second more and the
 * statement is kept back.
 */
const CLAIMS = {
  iss: 'https://account.example.org',
  aud: 'sagemoor',
  sub: UUID,
  deviceId: UUID,
  edition: 'local',
  cnf: { jkt: JKT },
  iat: 1_800_000_000,
  exp: 1_800_000_060,
  jti: UUID,
};
const HEADER = { alg: 'ES256', typ: 'vimra-account-assertion+jwt', kid: 'k1' };
/**
 * The same object serves as the expected session and as the session of the sender, so a page that
 * carries another object counts as an embedded view.
 */
const PRIVATE = { sessionOf: 'the workspace' };

/**
 * Given members replace the defaults, so a case names just the claim or header member in which it
 * differs.
 */
const statementOf = (claims: object = {}, header: object = {}) =>
  signCompactJws({ ...HEADER, ...header }, { ...CLAIMS, ...claims }, () => Buffer.alloc(64));

/**
 * The defaults describe a sender that is accepted: the top frame, at the local origin, in the
 * expected session and not destroyed. A case overrides one of these traits to be refused.
 */
function hostingPage(frame: Partial<Frame> = {}, page: object = {}): ChannelEvent {
  const sender = { session: PRIVATE, isDestroyed: () => false, ...page } as unknown as Page;
  const senderFrame = { url: `${LOCAL_ORIGIN}/partner`, origin: LOCAL_ORIGIN, top: true, ...frame };
  return { sender, senderFrame };
}

/** Nobody else has anything answered. */
const STRANGERS: readonly [string, ChannelEvent][] = [
  ['a frame in the page', hostingPage({ top: false })],
  [
    'the partner',
    hostingPage({ url: 'https://sagemoor.example/', origin: 'https://sagemoor.example' }),
  ],
  ['a blank page', hostingPage({ url: 'about:blank' })],
  ['an embedded view', hostingPage({}, { session: {} })],
  ['a page that is gone', hostingPage({}, { isDestroyed: () => true })],
];

describe('a statement for the partner', () => {
  // Each call builds an asker with its own clock, log and lock, so no used-up limit carries over
  // from one test to the next.
  function asked(
    answer: () => Promise<unknown> = async () => ({ ok: true, statement: statementOf() }),
  ) {
    const clock = manualClock();
    const log: string[] = [];
    const requestStatement = vi.fn(answer) as unknown as PartContext['requestHostedStatement'];
    let isUnlocked = true;
    const ask = hostedStatements({
      pageSession: PRIVATE,
      requestStatement,
      // Reads the variable anew at each call, which lets a test lock while a request is still
      // under way.
      isUnlocked: () => isUnlocked,
      clock,
      log: (...words) => log.push(words.filter(Boolean).join(' ')),
    });
    return { ask, clock, log, requestStatement, lock: () => (isUnlocked = false) };
  }

  it('goes to the page that asked, and nothing that came with it', async () => {
    // The nonce has to equal the id of the request. The two members after the statement must not
    // reach the page, and the exact comparison below would show them.
    const said = { ok: true, statement: statementOf({ nonce: 'r:1' }), authTime: 1, expiresIn: 60 };
    const { ask, log, requestStatement } = asked(async () => said);
    expect(await ask(hostingPage(), { ...REQUEST, requestId: 'r:1' })).toEqual({
      ok: true,
      statement: said.statement,
    });
    expect(requestStatement).toHaveBeenCalledWith('sagemoor', JKT, 'r:1');
    expect(log).toEqual(['issued']);
  });

  it.each(STRANGERS)('is refused to %s', async (_, event) => {
    const { ask, requestStatement } = asked();
    expect(await ask(event, REQUEST)).toEqual({ ok: false, code: 'sender-refused' });
    // A stranger is turned away before anything is requested, so it cannot cause a statement to be
    // made.
    expect(requestStatement).not.toHaveBeenCalled();
  });

  // The argument must come alone, with exactly the known members. In the last row the key is empty
  // too, yet the answer names the audience, so that is judged before the key.
  it.each<[string, readonly unknown[]]>([
    ['request-invalid', []],
    ['request-invalid', [REQUEST, null]],
    ['request-invalid', [{ ...REQUEST, more: 1 }]],
    ['request-invalid', [{ ...REQUEST, windowJkt: JKT.slice(1) }]],
    ['request-invalid', [{ ...REQUEST, requestId: 'r'.repeat(65) }]],
    ['audience-refused', [{ ...REQUEST, audience: 'vimra-local', windowJkt: '' }]],
  ])('is refused as %s for %j', async (code, given) => {
    expect(await asked().ask(hostingPage(), ...given)).toEqual({ ok: false, code });
  });

  // Each statement departs from a good one in a single point. The request carries no id, so a
  // nonce is already too much, and the last row keeps both dots but leaves nothing behind the
  // second.
  it.each<[string, string]>([
    ['61 s of life', statementOf({ exp: CLAIMS.exp + 1 })],
    ['an unasked claim', statementOf({ auth_time: CLAIMS.iat })],
    ["another window's key", statementOf({ cnf: { jkt: 'k'.repeat(43) } })],
    ['an unasked request', statementOf({ nonce: 'r:1' })],
    ['another receiver', statementOf({ aud: 'vimra-local' })],
    ['a path in its issuer', statementOf({ iss: 'https://account.example.org/' })],
    ['another type', statementOf({}, { typ: 'JWT' })],
    ['no signature', statementOf().replace(/[^.]+$/, '')],
  ])('is kept back with %s', async (_, statement) => {
    const { ask, log } = asked(async () => ({ ok: true, statement }));
    expect(await ask(hostingPage(), REQUEST)).toEqual({ ok: false, code: 'failed' });
    expect(log).toEqual(['failed statement']);
  });

  // Each row holds the refusal received, what the page is told, and the word that ends the log
  // line. A wait of 30 seconds is passed on, while 7200 is replaced by 1. The name "constructor"
  // exists on every plain object by inheritance, so a careless table lookup would find something
  // there instead of falling back to "failed".
  it.each<[object, object, string]>([
    [
      { code: 'LOCAL_ACCESS_LOCKED_MEANWHILE' },
      { code: 'locked' },
      'LOCAL_ACCESS_LOCKED_MEANWHILE',
    ],
    [{ code: 'statements-off', retryAfterSeconds: 5 }, { code: 'switched-off' }, 'statements-off'],
    [
      { code: 'rate-limited', retryAfterSeconds: 30 },
      { code: 'busy', retryAfterSeconds: 30 },
      'rate-limited',
    ],
    [
      { code: 'rate-limited', retryAfterSeconds: 7200 },
      { code: 'busy', retryAfterSeconds: 1 },
      'rate-limited',
    ],
    [{ code: 'constructor' }, { code: 'failed' }, 'unknown'],
  ])('that is refused with %j is told as %j', async (refusal, told, cause) => {
    const { ask, log } = asked(async () => ({ ok: false, ...refusal }));
    expect(await ask(hostingPage(), REQUEST)).toEqual({ ok: false, ...told });
    expect(log[0]).toMatch(new RegExp(` ${cause}$`));
  });

  it('comes to nothing when it is late, overtaken by a lock, or cannot be asked for', async () => {
    const never = asked(() => new Promise(() => {}));
    const late = never.ask(hostingPage(), REQUEST);
    // The request never settles, so only the time limit can end it; after 12 seconds of the manual
    // clock the page gets its answer.
    await never.clock.advance(12_000);
    expect(await late).toEqual({ ok: false, code: 'unavailable' });

    const locking = asked(async () => {
      // The lock falls after the question was accepted and before the statement is back, so the
      // state has to be looked at again on return.
      locking.lock();
      return { ok: true, statement: statementOf() };
    });
    expect(await locking.ask(hostingPage(), REQUEST)).toEqual({ ok: false, code: 'locked' });

    const broken = asked(() => Promise.reject(new Error('gone')));
    expect(await broken.ask(hostingPage(), REQUEST)).toEqual({ ok: false, code: 'failed' });
  });

  it('is asked for twice at a time and ten times a minute by one window, twenty times by all', async () => {
    const busy = (retryAfterSeconds: number) => ({ ok: false, code: 'busy', retryAfterSeconds });
    const slow = asked(() => new Promise(() => {}));
    const event = hostingPage();
    const first = [slow.ask(event, REQUEST), slow.ask(event, REQUEST)];
    // Two requests are still open, so a third from the same window is refused and never reaches
    // the source, as the count of two calls shows.
    expect(await slow.ask(event, REQUEST)).toEqual(busy(1));
    // Both open requests run into their time limit here, which lets the promises collected above
    // settle.
    await slow.clock.advance(12_000);
    await Promise.all(first);
    expect(slow.requestStatement).toHaveBeenCalledTimes(2);

    const { ask, clock } = asked();
    const windows = [hostingPage(), hostingPage(), hostingPage()] as const;
    const times = async (count: number, window: ChannelEvent) => {
      for (let at = 0; at < count; at += 1)
        expect(await ask(window, REQUEST)).toMatchObject({ ok: true });
    };
    await times(10, windows[0]);
    // The ten starts at 0 s count until 60 s. At 20.5 s that is 39.5 s away, which is rounded up
    // to a wait of 40.
    await clock.advance(20_500);
    expect(await ask(windows[0], REQUEST)).toEqual(busy(40));
    // These ten bring the total to twenty, so the third window is refused although it has not had
    // a statement yet.
    await times(10, windows[1]);
    // A start that the second limit refuses counts for its window all the same.
    for (let at = 0; at < 10; at += 1) expect(await ask(windows[2], REQUEST)).toEqual(busy(40));
    // Now it is 60 s: the starts of the first window have expired, and the total has room again.
    // The third window still carries its ten refused starts from 20.5 s, which count until 80.5 s,
    // and the remaining 20.5 s become 21.
    await clock.advance(39_500);
    expect(await ask(windows[2], REQUEST)).toEqual(busy(21));
    await times(1, windows[0]);
  });
});

describe("an address for the person's own browser", () => {
  function opening(openExternal: (address: string) => Promise<void> = async () => {}) {
    const opened = vi.fn(openExternal);
    const clock = manualClock();
    const log: string[] = [];
    const open = hostedOpenExternal({
      pageSession: PRIVATE,
      openExternal: opened,
      clock,
      log: outcome => log.push(outcome),
    });
    return { open, opened, clock, log };
  }

  // What is opened is the parsed form, with the host in lower case and the blank encoded. The long
  // address has 20 characters before its path of 4,076, which makes 4,096, the most that is
  // accepted.
  it.each([
    ['https://Example.org/a b', 'https://example.org/a%20b'],
    ['https://8.8.8.8/', 'https://8.8.8.8/'],
    [`https://example.org/${'a'.repeat(4_076)}`, `https://example.org/${'a'.repeat(4_076)}`],
  ])('is opened: %.40s', async (address, normal) => {
    const { open, opened } = opening();
    expect(await open(hostingPage(), address)).toEqual({ opened: true });
    expect(opened).toHaveBeenCalledWith(normal);
  });

  // The first address is one character over the limit. A final dot and another port do not
  // disguise the local host, and 0x7f.1 is another spelling of 127.0.0.1. In the last row the
  // address is fine, but a second argument spoils the call.
  it.each([
    [`https://example.org/${'a'.repeat(4_077)}`],
    ['http://example.org/'],
    ['file:///etc/passwd'],
    ['https://noa@example.org/'],
    [`${LOCAL_ORIGIN}/`],
    [`https://${LOCAL_HOST}.:8443/`],
    ['https://localhost/'],
    ['https://192.168.0.1/'],
    ['https://0x7f.1/'],
    ['https://[2606:4700::1111]/'],
    // Written back in hexadecimal, it cannot be told from any other address of its kind.
    ['https://[::ffff:8.8.8.8]/'],
    ['https://[::ffff:10.0.0.1]/'],
    [null],
    ['https://example.org/', 'more'],
  ])('is refused: %.40s', async (...given) => {
    const { open, opened, log } = opening();
    expect(await open(hostingPage(), ...given)).toEqual({ opened: false });
    expect(opened).not.toHaveBeenCalled();
    // The log names the outcome alone, without the address that was refused.
    expect(log).toEqual(['address-refused']);
  });

  test.each(STRANGERS)('is refused to %s', async (_, event) => {
    const { open, opened } = opening();
    // A stranger gets the same answer as a bad address, so the result does not tell which check
    // failed.
    expect(await open(event, 'https://example.org/')).toEqual({ opened: false });
    expect(opened).not.toHaveBeenCalled();
  });

  it('is opened ten times a minute, and one that fails counts', async () => {
    const { open, clock, log } = opening(() => Promise.reject(new Error('no browser')));
    const event = hostingPage();
    // Ten attempts reach the browser and fail, and the eleventh is stopped before it. The clock
    // stands still meanwhile, so after 60 seconds all ten have expired together.
    for (let at = 0; at < 11; at += 1) await open(event, 'https://example.org/');
    expect(log).toEqual([...Array(10).fill('failed'), 'busy']);
    await clock.advance(60_000);
    await open(event, 'https://example.org/');
    expect(log.at(-1)).toBe('failed');
  });
});
