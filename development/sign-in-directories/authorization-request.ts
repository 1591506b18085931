import type { AccountWay } from '../../src/main/local/account/service/account-ways.ts';
import type { DirectoryDoor } from './directory-doors.ts';

/** A program's request to have somebody sign in, as the browser brings it. */
export interface AuthorizationRequest {
  readonly clientId: string;
  readonly redirectUri: string;
  readonly state: string;
  readonly nonce: string;
  readonly challenge: string;
  readonly scope: string;
  readonly ways: readonly AccountWay[];
  /** The person must type their credentials, even if this browser knows them. */
  readonly login: boolean;
}

export type ReadRequest =
  | { readonly kind: 'good'; readonly request: AuthorizationRequest }
  /** Nobody knows to whom the browser would be sent: the person reads it here. */
  | { readonly kind: 'untrusted'; readonly why: string }
  | { readonly kind: 'wrong'; readonly redirectUri: string; readonly state: string };

/** A program on a computer listens at any port of its own, and at no path. */
const LOOPBACK_RETURN = /^http:\/\/(?:localhost|127\.0\.0\.1):\d{1,5}$/;
const CHALLENGE = /^[\w-]{43}$/;

export function readAuthorization(
  { ways: clients, scopes }: DirectoryDoor,
  query: URLSearchParams,
): ReadRequest {
  const member = (name: string) => {
    const [value = '', ...more] = query.getAll(name);
    return more.length === 0 ? value : '';
  };
  const clientId = member('client_id');
  const redirectUri = member('redirect_uri');
  const state = member('state');
  const ways = clients.get(clientId);
  if (ways === undefined)
    return { kind: 'untrusted', why: 'This directory knows no such program.' };
  if (!LOOPBACK_RETURN.test(redirectUri))
    return { kind: 'untrusted', why: 'The program has not registered this return address.' };

  const scope = member('scope');
  const asked = scope.split(' ');
  const right =
    state !== '' &&
    member('nonce') !== '' &&
    member('response_type') === 'code' &&
    member('response_mode') === 'query' &&
    member('code_challenge_method') === 'S256' &&
    CHALLENGE.test(member('code_challenge')) &&
    asked.includes('openid') &&
    asked.every(one => scopes.includes(one)) &&
    ['login', 'select_account'].includes(member('prompt'));
  if (!right) return { kind: 'wrong', redirectUri, state };
  const [nonce, challenge] = [member('nonce'), member('code_challenge')];
  const login = member('prompt') === 'login';
  const request = { clientId, redirectUri, state, nonce, challenge, scope, ways, login };
  return { kind: 'good', request };
}
