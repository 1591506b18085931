import { type KeyObject, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { challengeOf } from '../../src/main/local/account/browser/pkce-pair.ts';
import { LOOPBACK_ADDRESS } from '../../src/shared/contracts/local-constants.ts';
import { oneOf, text } from '../../src/shared/strict-read.ts';
import { bodyOf, writeJson } from '../account-service/http.ts';
import { type Person, tokenSigner } from '../sign-in-tokens.ts';
import { type AuthorizationRequest, readAuthorization } from './authorization-request.ts';
import type { DirectoryDoor } from './directory-doors.ts';
import type { PeopleBook } from './people-book.ts';
import { messagePage, signInPage } from './sign-in-page.ts';

/** A sign-in directory, played on this computer: its page lets one choose who signs in. */
export interface SignInDirectory {
  readonly origin: string;
  /** By which the account service checks its tokens. */
  readonly publicKey: KeyObject;
  close(): Promise<void>;
}

export interface SignInDirectoryOptions {
  readonly door: DirectoryDoor;
  readonly people: PeopleBook;
  /** The account service's clock, which judges the tokens. */
  readonly now: () => number;
}

interface IssuedCode {
  readonly request: AuthorizationRequest;
  readonly person: Person;
  readonly authTime: number;
  readonly issuedAt: number;
}

const CODE_LIFE_SECONDS = 600;

export async function openSignInDirectory({
  door,
  people,
  now,
}: SignInDirectoryOptions): Promise<SignInDirectory> {
  const signer = tokenSigner();
  const codes = new Map<string, IssuedCode>();
  /** When each person last typed their credentials in this run's browser. */
  const logins = new Map<string, number>();
  const nowSeconds = () => Math.floor(now() / 1000);

  /** Shows the page, and answers where the browser goes once the person has chosen. */
  async function authorize(query: URLSearchParams, choice: URLSearchParams | null) {
    const read = readAuthorization(door, query);
    if (read.kind === 'untrusted') return { page: messagePage(door.title, read.why), status: 400 };
    if (read.kind === 'wrong') return back(read, { error: 'invalid_request' });
    const { request } = read;
    const error = choice?.get('error');
    if (error) return back(request, { error });
    const person = choice && (await chosen(request, choice));
    if (!person) {
      const known = people.of(request.ways);
      return { page: signInPage({ title: door.title, people: known, ways: request.ways, query }) };
    }
    const loginAt = request.login ? undefined : logins.get(person.subject);
    const authTime = loginAt ?? nowSeconds();
    logins.set(person.subject, authTime);
    const code = randomBytes(32).toString('base64url');
    codes.set(code, { request, person, authTime, issuedAt: nowSeconds() });
    return back(request, { code });
  }

  async function chosen({ ways }: AuthorizationRequest, choice: URLSearchParams) {
    const subject = choice.get('person');
    if (subject !== null) return people.of(ways).find(person => person.subject === subject);
    const [way, name, email] = ['way', 'name', 'email'].map(member => choice.get(member)?.trim());
    const complete = oneOf(ways)(way) && isName(name) && isEmail(email);
    return complete ? people.enter({ way, name, email }) : undefined;
  }

  /** A code is good once, for the program that asked for it and proves it. */
  function exchange(form: URLSearchParams) {
    const code = form.get('code') ?? '';
    const issued = codes.get(code);
    codes.delete(code);
    if (form.get('grant_type') !== 'authorization_code') return null;
    if (!issued || issued.issuedAt + CODE_LIFE_SECONDS <= nowSeconds()) return null;
    const { request, person, authTime } = issued;
    const proved =
      form.get('client_id') === request.clientId &&
      form.get('redirect_uri') === request.redirectUri &&
      form.get('scope') === request.scope &&
      challengeOf(form.get('code_verifier') ?? '') === request.challenge;
    if (!proved) return null;
    const tokens = door.tokens(signer, person, {
      nonce: request.nonce,
      nowSeconds: nowSeconds(),
      authTime,
    });
    return { token_type: 'Bearer', scope: request.scope, expires_in: 3600, ...tokens };
  }

  async function serve(request: IncomingMessage, response: ServerResponse) {
    response.sendDate = false;
    response.setHeader('date', new Date(now()).toUTCString());
    const { pathname, searchParams } = new URL(request.url ?? '', 'http://directory');
    const posted = request.method === 'POST';
    const form = new URLSearchParams(Buffer.from(await bodyOf(request)).toString());
    if (posted && pathname === `/${door.segment}/oauth2/v2.0/token`) {
      const tokens = exchange(form);
      writeJson(response, tokens ? 200 : 400, tokens ?? { error: 'invalid_grant' });
    } else if (pathname === `/${door.segment}/oauth2/v2.0/authorize`) {
      answerBrowser(response, await authorize(searchParams, posted ? form : null));
    } else {
      answerBrowser(response, { page: messagePage(door.title, 'Nothing lies here.'), status: 404 });
    }
  }

  const server = createServer((request, response) => {
    serve(request, response).catch(() => response.destroy());
  });
  server.listen(0, LOOPBACK_ADDRESS);
  await once(server, 'listening');
  return Object.freeze({
    origin: `http://${LOOPBACK_ADDRESS}:${(server.address() as AddressInfo).port}`,
    publicKey: signer.publicKey,
    close: () =>
      new Promise<void>(resolve => {
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  });
}

const isName = text(100);
const isEmail = text(200, { pattern: /^[^\s@]+@[^\s@]+$/ });

type BrowserAnswer =
  { readonly page: string; readonly status?: number } | { readonly location: string };

function back(
  { redirectUri, state }: { readonly redirectUri: string; readonly state: string },
  result: { readonly code: string } | { readonly error: string },
): BrowserAnswer {
  return { location: `${redirectUri}/?${new URLSearchParams({ ...result, state })}` };
}

function answerBrowser(response: ServerResponse, answer: BrowserAnswer) {
  if ('location' in answer) {
    // Also after a posted choice the browser goes on by a plain visit.
    response.writeHead(303, { location: answer.location }).end();
  } else {
    response.writeHead(answer.status ?? 200, { 'content-type': 'text/html; charset=utf-8' });
    response.end(answer.page);
  }
}
