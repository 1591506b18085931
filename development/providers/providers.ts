/*
 * Plays the sign-in, token, profile and revoke endpoints of Microsoft and Google on one local
 * server. A request's path is looked up as a place, and a commanded fault waiting for that route
 * may take the request over. Otherwise a browser is handled by the authorization desk of the
 * matching door, while the program gets JSON. A code from the desk becomes a grant, and the
 * grant's refresh token later brings new access tokens. Grants can outlive the run in a file;
 * access tokens, codes and waiting faults are held in memory.
 */
import { randomBytes } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { text } from 'node:stream/consumers';
import { PROVIDER_ORIGINS } from '../../src/main/local/connections/providers/provider-addresses.ts';
import type { ProviderError } from '../../src/main/local/connections/providers/provider-errors.ts';
import type { ConnectionProvider } from '../../src/shared/contracts/connection-providers.ts';
import { parseJson } from '../../src/shared/strict-read.ts';
import { faults } from '../faults.ts';
import { serve, tokenOf, writeJson } from '../http.ts';
import { answerBrowser, authorizationDesk } from '../sign-in-directories/authorization-desk.ts';
import type { PeopleBook } from '../sign-in-directories/people-book.ts';
import { microsoftTenantOf, tokenSigner } from '../sign-in-tokens.ts';
import {
  misbehave,
  type ProviderCommand,
  type ProviderFault,
  type ProviderRoute,
  readProviderCommand,
} from './commands.ts';
import { type Grant, openGrants } from './grants.ts';
import { GOOGLE_CLIENT_VALUE, PROVIDER_DOORS } from './provider-doors.ts';

interface ProvidersOptions {
  readonly people: PeopleBook;
  /** Where the grants are kept; without it they are forgotten with the run. */
  readonly file?: string | undefined;
}

export type Providers = Awaited<ReturnType<typeof openProviders>>;

/** Microsoft and Google, as far as connected mailboxes and drives speak with them, played on this computer. */
export async function openProviders({ people, file }: ProvidersOptions) {
  const signer = tokenSigner();
  const grants = await openGrants(file);
  const orders = faults<ProviderFault>();
  // Lets the profile route find the person behind a bearer token. It starts empty in each run, so
  // after a restart the program has to renew with a refresh token first.
  const accessTokens = new Map<string, Grant>();
  const nowSeconds = () => Math.floor(Date.now() / 1000);
  const doors = PROVIDER_DOORS.map(door => ({
    ...door,
    desk: authorizationDesk(door, people, nowSeconds),
  }));
  /** The program knocks as one client for mailboxes and, at Google, as another for drives. */
  const doorOf = (provider: ConnectionProvider, asked: URLSearchParams) => {
    // Undefined when this provider has no door for the client_id. The authorize route reads that
    // member from the query, the token route from the posted form.
    const own = doors.filter(door => door.provider === provider);
    return own.find(({ clientId }) => clientId === asked.get('client_id'));
  };

  function command(given: ProviderCommand) {
    // Ending grants acts on the stored refresh tokens at once. Other commands are queued until
    // answer takes them for a request on their route.
    if (given.do === 'end-grants') void grants.clear();
    else orders.add(given);
  }

  // Mints a token of 32 random bytes, 43 characters in base64url, and remembers its grant. The
  // answered scope comes from the grant passed in, so renew can hand over a narrowed copy.
  function accessFor(grant: Grant) {
    const accessToken = randomBytes(32).toString('base64url');
    accessTokens.set(accessToken, grant);
    const scope = echoOf(grant);
    return { token_type: 'Bearer', access_token: accessToken, expires_in: 3599, scope };
  }

  async function exchange(
    { provider, desk, idToken }: (typeof doors)[number],
    form: URLSearchParams,
  ) {
    const allowed = desk.redeem(form);
    if (allowed === null) return INVALID_GRANT;
    const { request, person, scope, authTime } = allowed;
    const at = { nonce: request.nonce, nowSeconds: nowSeconds(), authTime };
    // This scope is what the person left to the program, which can be less than the request asked
    // for.
    const grant = { provider, person, scope };
    // The origin comes from serve further down, so this function must not run before the server
    // has been opened.
    const identity = idToken(signer, person, at, origin);
    return ok({
      ...accessFor(grant),
      refresh_token: await grants.add(grant),
      ...(identity !== null && { id_token: identity }),
    });
  }

  /** At Microsoft each renewal brings a new refresh token, and its first use ends the one before. */
  async function renew(provider: ConnectionProvider, directory: string, form: URLSearchParams) {
    const presented = form.get('refresh_token') ?? '';
    const grant = grants.of(presented);
    // An unknown token ends here too, because undefined equals neither provider's name.
    if (grant?.provider !== provider) return INVALID_GRANT;
    // Google's answer carries no refresh token: the program goes on using the one it presented.
    if (provider === 'google') return ok(accessFor(grant));
    if (directory !== microsoftTenantOf(grant.person)) return INVALID_GRANT;
    const scope = form.get('scope') ?? '';
    // A renewal may narrow the scope but not widen it. With a grant of "a b", asking for "a"
    // passes and asking for "a c" gives invalid_scope.
    if (!scope.split(' ').every(name => grant.scope.split(' ').includes(name)))
      return refusal('invalid_scope');
    // Say R1 is presented and R2 comes back, marked as replacing R1. R1 still works, so a program
    // that lost the answer can ask again. When R2 is first presented, R1 is removed and R3 is
    // handed out.
    if (grant.replaces !== undefined) await grants.remove(grant.replaces);
    const renewed = { ...grant, replaces: presented };
    // The access token gets the narrowed scope, while the new refresh token keeps the whole scope
    // of the grant for later renewals.
    return ok({ ...accessFor({ ...grant, scope }), refresh_token: await grants.add(renewed) });
  }

  async function answerProgram(
    { route, provider, directory }: Place,
    request: IncomingMessage,
    form: URLSearchParams,
  ): Promise<Answer> {
    if (route === 'profile') {
      const grant = accessTokens.get(tokenOf(request, 'Bearer'));
      // A token of the other provider is refused just like an unknown one.
      if (grant?.provider !== provider) return refusal('invalid_token', 401);
      const { subject: id, name: displayName, email: mail } = grant.person;
      return provider === 'microsoft'
        ? ok({ id, displayName, mail, userPrincipalName: mail })
        : ok({ user: { permissionId: id, emailAddress: mail, displayName } });
    }
    // Answered before the client is checked, because the token alone names the grant to remove.
    if (route === 'revoke')
      return (await grants.remove(form.get('token') ?? '')) ? ok({}) : refusal('invalid_token');
    const door = doorOf(provider, form);
    // A missing client_secret reads as null and is compared strictly with the door's value. An
    // unknown client and a wrong secret get the same answer.
    if (!door || door.clientValue !== form.get('client_secret'))
      return refusal('invalid_client', 401);
    // Any other grant type goes to exchange, where the desk's redeem accepts authorization_code
    // alone.
    return form.get('grant_type') === 'refresh_token'
      ? renew(provider, directory, form)
      : exchange(door, form);
  }

  async function answer(request: IncomingMessage, response: ServerResponse) {
    const { pathname, searchParams } = new URL(request.url ?? '', 'http://providers');
    // The stream can be read once, so the body is taken here for both the JSON command and the
    // form.
    const body = await text(request);
    if (pathname === '/development') {
      const given = readProviderCommand(parseJson(body));
      if (given) command(given);
      writeJson(response, given ? 200 : 400, { done: given !== null });
      return;
    }
    const place = placeOf(pathname);
    if (place === null) return writeJson(response, 404, {});
    // Null tells the desk that the browser merely opened the page; a form means that a choice was
    // posted.
    const form = request.method === 'POST' ? new URLSearchParams(body) : null;
    // Taken after the 404 check, so a request for an unknown path does not use up a fault.
    const fault = orders.take(place.route);
    // A commanded refusal is handed to the desk as if the person had chosen that error. The
    // request is still checked, and the browser returns to the program with the error. Other
    // faults are acted out by misbehave.
    if (place.route === 'authorize' && (fault === null || fault.do === 'refuse')) {
      const choice = fault ? new URLSearchParams({ error: fault.error }) : form;
      const door = doorOf(place.provider, searchParams);
      if (!door) return writeJson(response, 400, { error: 'unauthorized_client' });
      answerBrowser(response, await door.desk.authorize(searchParams, choice));
    } else if (fault) {
      misbehave(response, fault);
    } else {
      const { status, content } = await answerProgram(
        place,
        request,
        form ?? new URLSearchParams(),
      );
      writeJson(response, status, content);
    }
  }

  const { origin, close } = await serve((request, response) => {
    // A failure while answering breaks the connection instead of becoming an unhandled rejection
    // or leaving the client waiting.
    answer(request, response).catch(() => response.destroy());
  });
  // One server stands in for four hosts, so the paths in PLACES must differ between the providers.
  const origins = {
    microsoftLoginOrigin: origin,
    microsoftGraphOrigin: origin,
    googleAccountsOrigin: origin,
    googleOAuthOrigin: origin,
  };
  return Object.freeze({
    origin,
    /** With them a run of the program finds these providers. */
    settings: {
      mail: {
        ...origins,
        googleIssuer: origin,
        googleDesktopClientSecret: GOOGLE_CLIENT_VALUE,
      },
      files: {
        ...origins,
        googleDriveApiOrigin: origin,
        googleDriveDesktopClientSecret: GOOGLE_CLIENT_VALUE,
      },
    },
    /** Also taken as JSON, posted to `/development`. */
    command,
    /** How many of the commanded faults still wait for their request. */
    faultsLeft: orders.left,
    close,
  });
}

interface Place {
  readonly route: ProviderRoute;
  readonly provider: ConnectionProvider;
  /** Microsoft's accounts each have one. */
  readonly directory: string;
}

const PLACES: Readonly<Record<string, Omit<Place, 'directory'>>> = {
  '/oauth2/v2.0/authorize': { route: 'authorize', provider: 'microsoft' },
  '/oauth2/v2.0/token': { route: 'token', provider: 'microsoft' },
  '/v1.0/me': { route: 'profile', provider: 'microsoft' },
  '/o/oauth2/v2/auth': { route: 'authorize', provider: 'google' },
  '/token': { route: 'token', provider: 'google' },
  '/revoke': { route: 'revoke', provider: 'google' },
  '/drive/v3/about': { route: 'profile', provider: 'google' },
};

function placeOf(path: string): Place | null {
  // "/abc/oauth2/v2.0/token" gives the directory "abc" and looks up "/oauth2/v2.0/token". "/token"
  // does not match, so the directory stays empty and the whole path is looked up.
  const [, directory = '', rest = path] = /^\/([\w-]+)(\/oauth2\/v2\.0\/.*)$/.exec(path) ?? [];
  const place = PLACES[rest];
  return place ? { ...place, directory } : null;
}

/** As Microsoft tells them: with the address of the service that they open. */
function echoOf({ provider, scope }: Grant): string {
  if (provider === 'google') return scope;
  // "openid offline_access Mail.Read" becomes "openid" and "Mail.Read" with the Graph origin and a
  // slash before it. The dot decides which names get the prefix.
  return scope
    .split(' ')
    .filter(name => name !== 'offline_access')
    .map(name => (name.includes('.') ? `${PROVIDER_ORIGINS.microsoftGraphOrigin}/${name}` : name))
    .join(' ');
}

interface Answer {
  readonly status: number;
  readonly content: object;
}

function ok(content: object): Answer {
  return { status: 200, content };
}

function refusal(error: ProviderError, status = 400): Answer {
  return { status, content: { error } };
}

const INVALID_GRANT = refusal('invalid_grant');
