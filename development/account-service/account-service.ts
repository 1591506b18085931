import type { IncomingMessage, ServerResponse } from 'node:http';
import { SERVICE_REFUSAL_STATUS } from '../../src/main/local/account/service/account-codes.ts';
import { serialQueue } from '../../src/shared/queues.ts';
import { readUpTo } from '../../src/shared/read-up-to.ts';
import { isRecord, parseJson } from '../../src/shared/strict-read.ts';
import { systemClock, wait } from '../../src/shared/timers.ts';
import { openBook } from '../book.ts';
import { serve, tokenOf, writeJson } from '../http.ts';
import type { AccountEntry } from './account-book.ts';
import { accountsOf, type ServiceRules, USUAL_RULES } from './accounts.ts';
import { control, type FaultyRoute, type OtherAnswer, readCommand } from './commands.ts';
import { proofChecks } from './proofs.ts';
import { insist, Refusal } from './refusal.ts';
import { type RouteAnswer, type RouteName, routeAt, serviceRoutes } from './routes.ts';
import { sessions } from './sessions.ts';
import { type KnownDirectories, signInChecks } from './sign-in-checks.ts';
import { statements } from './statements.ts';

export interface AccountServiceOptions {
  readonly directories: KnownDirectories;
  /** A workspace stays bound to its service's address; by default any free port is taken. */
  readonly port?: number | undefined;
  /** Where the accounts are kept; without it they are forgotten with the run. */
  readonly file?: string | undefined;
  readonly rules?: Partial<ServiceRules> | undefined;
  readonly now?: (() => number) | undefined;
}

/**
 * The account service, played on this computer for development and tests. It checks what the true
 * one checks and remembers its people from run to run.
 */
export async function openAccountService({
  directories,
  port = 0,
  file,
  rules,
  now: systemNow = Date.now,
}: AccountServiceOptions) {
  const { entries, save } = await openBook<AccountEntry>('accounts', file);
  const { origin, close } = await serve(
    (request, response) => void answer(request, response),
    port,
  );

  const owner = control(entries, { ...USUAL_RULES, ...rules }, systemNow);
  const { now } = owner;
  const proofs = proofChecks(now);
  const accounts = accountsOf(entries, owner.rules, now);
  const signed = statements(origin, now);
  const routes = serviceRoutes({
    entries,
    accounts,
    sessions: sessions(entries, now),
    signIns: signInChecks(directories, now),
    statements: signed,
    rules: owner.rules,
    now,
  });

  function answerOf(request: IncomingMessage, bytes: Uint8Array): Answer {
    const { method = '', url = '', headers } = request;
    if (url === '/.well-known/jwks.json') {
      return doneOrFaulty('keys', () => ({ status: 200, body: signed.published }));
    }
    const body = jsonOf(request, bytes);
    if (url === '/development') {
      owner.command(readCommand(body, [...(Object.keys(routes) as RouteName[]), 'keys']));
      return { status: 200, body: { done: true } };
    }
    const { name, route, deviceId } = routeAt(routes, method, url);
    const session = tokenOf(request, 'DPoP');
    const jkt = proofs.check({
      proof: String(headers.dpop),
      method,
      url: origin + url,
      body: bytes,
      session,
    });
    // Taken only now, so that a proof's first try with an old nonce doesn't use it up.
    return doneOrFaulty(name, () => {
      accounts.endDue();
      return route.answer({ jkt, session, deviceId, bearer: tokenOf(request, 'Bearer'), body });
    });
  }

  function doneOrFaulty(route: FaultyRoute, answer: () => RouteAnswer): Answer {
    const fault = owner.takeFault(route);
    if (fault?.do === 'stay-silent') return 'silence';
    if (fault?.do === 'block-at-edge') return { status: 403, body: { code: 'blocked' } };
    if (fault?.do === 'refuse') throw new Refusal(fault.code, fault.retryAfterSeconds);
    const done = answer();
    if (fault?.do === 'answer-otherwise') {
      return { ...done, ...fault, body: { ...done.body, ...fault.members } };
    }
    if (fault?.do === 'fall-silent') return 'silence';
    return fault?.do === 'lose-answer' ? 'lost' : done;
  }

  // One request after the other, so that no two change an account at once.
  const queue = serialQueue();
  async function answer(request: IncomingMessage, response: ServerResponse) {
    response.sendDate = false;
    response.setHeader('date', new Date(now()).toUTCString());
    response.setHeader('dpop-nonce', proofs.nonce());
    try {
      const bytes = await readUpTo(MOST_BODY_BYTES, request, () => {
        throw new Refusal('body-too-large');
      });
      const done = await queue.run(async () => {
        try {
          return answerOf(request, bytes);
        } finally {
          await save();
        }
      });
      if (done === 'lost') response.destroy();
      else if (done !== 'silence') {
        await wait(systemClock, (done.afterSeconds ?? 0) * 1000);
        if (done.date !== undefined) response.setHeader('date', done.date);
        writeJson(response, done.status, done.body);
      }
    } catch (error) {
      if (!(error instanceof Refusal)) console.error('account service:', error);
      const { code, retryAfterSeconds } =
        error instanceof Refusal ? error : new Refusal('service-unavailable');
      if (retryAfterSeconds !== null) response.setHeader('retry-after', retryAfterSeconds);
      writeJson(response, SERVICE_REFUSAL_STATUS[code], { code });
    }
  }

  return Object.freeze({
    origin,
    /** By this clock the directories must sign, also once a command has changed it. */
    now,
    /** Also taken as JSON, posted to `/development`. */
    command: owner.command,
    faultsLeft: owner.faultsLeft,
    close,
  });
}

/** What goes back, or that nothing does. */
type Answer = (RouteAnswer & OtherAnswer) | 'silence' | 'lost';

const MOST_BODY_BYTES = 65_536;

/** The JSON object that the request brings, or null when it brings nothing. */
function jsonOf({ headers }: IncomingMessage, body: Uint8Array): object | null {
  if (body.length === 0) return null;
  insist(headers['content-type'] === 'application/json', 'unsupported-media-type');
  const value = parseJson(body);
  insist(isRecord(value), 'bad-request');
  return value;
}
