import { deepFreeze } from '../../../shared/deep-freeze.ts';
import { isSafeTransport, isServiceOrigin } from '../../../shared/service-origin.ts';
import {
  type Guard,
  hasExactly,
  isUuid,
  listOf,
  oneOf,
  text,
} from '../../../shared/strict-read.ts';
import {
  type RefuseSetting,
  refusingSettings,
  resolveTiming,
} from '../configuration/checked-settings.ts';
import type { AccountSection } from '../configuration/development-config.ts';
import {
  DEFAULT_SCOPES,
  DEFAULT_TIMING,
  DOOR_F_DOMAIN_HINT,
  type DoorFWay,
  doorFDefaultClientId,
  doorMDefaultClientId,
  MICROSOFT_SIGN_IN,
  TIMING_RANGES,
  VIMRA_ACCOUNT_DIRECTORY,
} from './account-build.ts';

/** Where and how people sign in, checked once at the start. */
export type AccountSettings = ReturnType<typeof resolveAccountSettings>;

export type ReturnAddressHost = 'localhost' | '127.0.0.1';
export type SignInPrompt = 'select_account' | 'login';

/** The configuration's account section, and what only a development start or a test gives. */
export interface AccountSettingsInput extends AccountSection {
  readonly timing?: Readonly<Record<string, unknown>> | undefined;
  readonly doorF?: Readonly<Partial<Record<DoorFWay, string>>> | undefined;
  readonly doorM?: Readonly<{ clientId?: string; loginOrigin?: string }> | undefined;
}

const refuse: RefuseSetting = refusingSettings(
  'AccountSettingsError',
  'ACCOUNT_SETTING_INVALID',
  'Vimra account',
);

/** The first setting out of form is the one that the error names. */
export function resolveAccountSettings(
  input: AccountSettingsInput,
  context: { readonly allowLoopbackHttp: boolean },
) {
  const allowLoopbackHttp = context.allowLoopbackHttp === true;
  const pinned = VIMRA_ACCOUNT_DIRECTORY;

  const { serviceOrigin } = input;
  const service = parseAddress(serviceOrigin, 'serviceOrigin', allowLoopbackHttp);
  insist(service.origin === serviceOrigin, 'serviceOrigin');
  const tenantId = read(input.tenantId ?? pinned.tenantId, isUuid, 'tenantId');
  const clientId = read(input.clientId ?? pinned.clientId, isUuid, 'clientId');
  const authorityHost = read(input.authorityHost ?? pinned.authorityHost, isHost, 'authorityHost');
  const authority = input.authority ?? pinned.authority;
  const { host, origin } = parseAddress(authority, 'authority', allowLoopbackHttp);
  insist(host === authorityHost && authority === `${origin}/${tenantId}`, 'authority');
  const platformIssuer = input.platformIssuer ?? pinned.platformIssuer;
  const issuer = parseAddress(platformIssuer, 'platformIssuer', false);
  insist(issuer.pathname.includes(tenantId), 'platformIssuer');
  const scopes = read(input.scopes ?? DEFAULT_SCOPES, areScopes, 'scopes');
  const returnAddressHost = read(
    input.returnAddressHost ?? 'localhost',
    oneOf(['localhost', '127.0.0.1']),
    'returnAddressHost',
  );
  const prompt = read(
    input.prompt ?? 'select_account',
    oneOf(['select_account', 'login']),
    'prompt',
  );
  const timing = resolveTiming(input.timing, DEFAULT_TIMING, TIMING_RANGES, refuse);
  const doorF = resolveDoorF(input.doorF, clientId);
  const otherClients = [clientId, doorF.google?.clientId, doorF.apple?.clientId];
  const doorM = resolveDoorM(input.doorM, otherClients, allowLoopbackHttp);

  return deepFreeze({
    serviceOrigin,
    /** The sign-in directory's address of its tenant, without a slash at the end. */
    authority,
    authorityOrigin: origin,
    authorityHost,
    tenantId,
    platformIssuer,
    clientId,
    scopes: [...scopes],
    returnAddressHost,
    prompt,
    ...endpoints(authority),
    timing,
    /** The ways in are doors, in the log too: E by email, F by Google or Apple, M by Microsoft. */
    doorF,
    doorM,
  } as const);
}

/** An address to which what signs a person in may travel. */
function parseAddress(value: unknown, setting: string, allowLoopbackHttp: boolean): URL {
  const address = read(value, isAddress, setting);
  const url = new URL(address);
  // An empty query or fragment leaves no trace in the parsed address.
  const plain = !/[?#]/.test(address) && url.username === '' && url.password === '';
  insist(plain && isSafeTransport(url, allowLoopbackHttp), setting);
  return url;
}

/** Google and Apple accounts, which sign in through the directory. */
function resolveDoorF(input: unknown, doorEClient: string) {
  const clients = members(input, ['google', 'apple'], 'doorF');
  const google = doorFClient('google', clients.google, [doorEClient]);
  const apple = doorFClient('apple', clients.apple, [doorEClient, google?.clientId]);
  return { google, apple } as const;
}

export type DoorFClient = NonNullable<ReturnType<typeof doorFClient>>;

function doorFClient(way: DoorFWay, given: unknown, taken: readonly (string | undefined)[]) {
  const clientId = ownClient(given ?? doorFDefaultClientId(way), taken, `doorF.${way}`);
  return clientId === null
    ? null
    : ({ way, clientId, domainHint: DOOR_F_DOMAIN_HINT[way] } as const);
}

/** Microsoft accounts, which sign in at Microsoft itself. */
export type DoorM = NonNullable<ReturnType<typeof resolveDoorM>>;

function resolveDoorM(
  input: unknown,
  otherClients: readonly (string | undefined)[],
  allowLoopbackHttp: boolean,
) {
  const door = members(input, ['clientId', 'loginOrigin'], 'doorM');
  const clientId = ownClient(
    door.clientId ?? doorMDefaultClientId(),
    otherClients,
    'doorM.clientId',
  );
  if (clientId === null) return null;
  const { authoritySegment, issuerTemplate, scopes } = MICROSOFT_SIGN_IN;
  const isLoginOrigin: Guard<string> = (value): value is string =>
    value === MICROSOFT_SIGN_IN.loginOrigin ||
    // Any other can only be one that plays Microsoft on this computer.
    (isAddress(value) && value.startsWith('http:') && isServiceOrigin(value, allowLoopbackHttp));
  const loginOrigin = read(
    door.loginOrigin ?? MICROSOFT_SIGN_IN.loginOrigin,
    isLoginOrigin,
    'doorM.loginOrigin',
  );
  return {
    clientId,
    loginOrigin,
    authorityHost: new URL(loginOrigin).host,
    ...endpoints(`${loginOrigin}/${authoritySegment}`),
    scopes,
    issuerTemplate,
  } as const;
}

function endpoints(authority: string) {
  return {
    authorizeUrl: `${authority}/oauth2/v2.0/authorize`,
    tokenUrl: `${authority}/oauth2/v2.0/token`,
  };
}

/** A client that no other way signs in with; the empty text turns the way off. */
function ownClient(
  value: unknown,
  taken: readonly (string | undefined)[],
  setting: string,
): string | null {
  if (value === '') return null;
  const clientId = read(value, isUuid, setting);
  insist(!taken.includes(clientId), setting);
  return clientId;
}

function members<Name extends string>(
  value: unknown,
  names: readonly Name[],
  setting: string,
): Partial<Record<Name, unknown>> {
  if (value === undefined) return {};
  insist(hasExactly(value, [], names), setting);
  return value as Partial<Record<Name, unknown>>;
}

function read<T>(value: unknown, guard: Guard<T>, setting: string): T {
  insist(guard(value), setting);
  return value;
}

function insist(holds: boolean, setting: string): asserts holds {
  if (!holds) refuse(setting);
}

const isAddressText = text(300);
const isAddress: Guard<string> = (value): value is string =>
  isAddressText(value) && URL.canParse(value);
const isHost = text(259, { pattern: /^[a-z0-9.-]{1,253}(?::\d{1,5})?$/ });
const isScope = text(200, { pattern: /^[A-Za-z0-9:/._-]+$/ });
const isScopeList = listOf(isScope, 10);

/** The sign-in asks who the person is, and for the right to start a session at the service. */
const areScopes: Guard<readonly string[]> = (value): value is readonly string[] =>
  isScopeList(value) &&
  value.includes('openid') &&
  value.includes('profile') &&
  value.some(scope => scope.endsWith('/session.start'));
