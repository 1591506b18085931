/*
 * Rewrites raw header lists, flat runs of name and value, in both directions between client and
 * program. Unwanted names are filtered out first, and the front's own values are then put beside
 * what is left.
 */
import {
  LOCAL_HOP_HEADER,
  LOCAL_HOST,
  LOCAL_SECRET_HEADER,
  LOOPBACK_ADDRESS,
} from '../../../shared/contracts/local-constants.ts';
import {
  connectionListed,
  HOP_BY_HOP,
  type RawHeaders,
  withoutHeaders,
} from '../../../shared/raw-headers.ts';

/** What a program is sent: the client's own headers, the front's word on where it came from. */
export function upstreamRequestHeaders(
  headers: RawHeaders,
  { upgrade, hopValue }: { readonly upgrade: boolean; readonly hopValue: string },
): string[] {
  const sent = withoutHeaders(headers, REFUSED_OF_CLIENT, connectionListed(headers));
  if (upgrade) sent.push('Connection', 'Upgrade', 'Upgrade', 'websocket');
  // The client's versions of these names were removed above, so the program finds the front's
  // values and none that the client chose.
  sent.push(
    ...['X-Forwarded-Proto', 'https'],
    ...['X-Forwarded-Host', LOCAL_HOST],
    ...['X-Forwarded-For', LOOPBACK_ADDRESS],
    ...[LOCAL_HOP_HEADER, hopValue],
  );
  return sent;
}

/** What the page gets of a program's headers; `upgrade` for an answer that switches protocols. */
export function clientResponseHeaders(
  headers: RawHeaders,
  { upgrade }: { readonly upgrade: boolean },
): string[] {
  if (!upgrade) return withoutHeaders(headers, OWN_SECRETS, HOP_BY_HOP, connectionListed(headers));
  return [
    ...['Upgrade', 'websocket', 'Connection', 'Upgrade'],
    ...withoutHeaders(headers, OWN_SECRETS, REWRITTEN_AT_SWITCH),
  ];
}

/**
 * Dropped in both directions: a client cannot supply its own hop value, and a program that echoes
 * its request headers does not show either secret to the page.
 */
const OWN_SECRETS: ReadonlySet<string> = new Set([LOCAL_SECRET_HEADER, LOCAL_HOP_HEADER]);

const CLIENT_FORWARDING = [
  'forwarded',
  'x-forwarded-for',
  'x-forwarded-host',
  'x-forwarded-proto',
  'x-forwarded-port',
  'x-forwarded-prefix',
  'x-real-ip',
];

const REFUSED_OF_CLIENT: ReadonlySet<string> = new Set([
  ...HOP_BY_HOP,
  ...CLIENT_FORWARDING,
  ...OWN_SECRETS,
]);

/**
 * The front writes its own Upgrade and Connection at a switch, so the program's would stand there
 * twice. `Sec-WebSocket-Accept` is not listed, since the client checks the handshake by it.
 */
const REWRITTEN_AT_SWITCH: ReadonlySet<string> = new Set([
  'connection',
  'upgrade',
  'keep-alive',
  'transfer-encoding',
  'te',
  'trailer',
  'proxy-connection',
]);
