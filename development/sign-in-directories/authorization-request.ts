import type { AccountWay } from '../../src/main/local/account/service/account-ways.ts';
import type { DriveFile } from '../providers/drive-files.ts';

/** What the programs that a provider knows may ask of its people. */
export interface AuthorizationRules {
  readonly title: string;
  readonly scopes: readonly string[];
  /** Those that the person may leave out. */
  readonly optional?: readonly string[];
  /** By the program's client: how its people's accounts are made. */
  readonly ways: ReadonlyMap<string, readonly AccountWay[]>;
  readonly prompts: readonly string[];
  /** Among which the person picks those that the program may open; nobody's identity is told then. */
  readonly files?: readonly DriveFile[];
  /** Google knows no such member. */
  readonly responseMode: 'query' | '';
}

/** A program's request to have somebody sign in, as the browser brings it. */
export interface AuthorizationRequest {
  readonly clientId: string;
  readonly redirectUri: string;
  readonly state: string;
  readonly nonce: string;
  readonly challenge: string;
  readonly scope: string;
  readonly optional: readonly string[];
  readonly ways: readonly AccountWay[];
  /** Of the types that the program asks for. */
  readonly files: readonly DriveFile[] | null;
  /** The person must type their credentials, even if this browser knows them. */
  readonly login: boolean;
}

type ReadRequest =
  | { readonly kind: 'good'; readonly request: AuthorizationRequest }
  /** Nobody knows to whom the browser would be sent: the person reads it here. */
  | { readonly kind: 'untrusted'; readonly why: string }
  | { readonly kind: 'wrong'; readonly redirectUri: string; readonly state: string };

/** A program on a computer listens at any port of its own, and at no path. */
const LOOPBACK_RETURN = /^http:\/\/(?:localhost|127\.0\.0\.1):\d{1,5}$/;
const CHALLENGE = /^[\w-]{43}$/;

export function readAuthorization(
  { ways: clients, scopes, optional = [], files, prompts, responseMode }: AuthorizationRules,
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
  const prompt = member('prompt');
  const nonce = member('nonce');
  const challenge = member('code_challenge');
  const isIdentified = nonce !== '' && asked.includes('openid');
  const picksFiles = member('trigger_onepick') === 'true';
  const types = member('mimetypes');
  const right =
    state !== '' &&
    (files ? picksFiles : isIdentified) &&
    member('response_type') === 'code' &&
    member('response_mode') === responseMode &&
    member('code_challenge_method') === 'S256' &&
    CHALLENGE.test(challenge) &&
    asked.every(one => scopes.includes(one)) &&
    (prompts.includes(prompt) || member('login_hint') !== '');
  if (!right) return { kind: 'wrong', redirectUri, state };
  return {
    kind: 'good',
    request: {
      clientId,
      redirectUri,
      state,
      nonce,
      challenge,
      scope,
      optional: optional.filter(name => asked.includes(name)),
      ways,
      files: files?.filter(({ type }) => types === '' || types.split(',').includes(type)) ?? null,
      login: prompt === 'login',
    },
  };
}
