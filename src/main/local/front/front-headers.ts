import {
  LOCAL_HOP_HEADER,
  LOCAL_HOST,
  LOCAL_SECRET_HEADER,
  LOOPBACK_ADDRESS,
} from '../../../shared/contracts/local-constants.ts';
import { eachHeader, headerValues, type RawHeaders } from './raw-headers.ts';

/** What a program is sent: the client's own headers, the front's word on where it came from. */
export function upstreamRequestHeaders(
  headers: RawHeaders,
  { upgrade, hopValue }: { readonly upgrade: boolean; readonly hopValue: string },
): string[] {
  const listed = connectionListed(headers);
  const sent: string[] = [];
  eachHeader(headers, (lowerName, name, value) => {
    if (REFUSED_OF_CLIENT.has(lowerName) || listed.has(lowerName)) return;
    sent.push(name, value);
  });
  if (upgrade) sent.push('Connection', 'Upgrade', 'Upgrade', 'websocket');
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
  const dropped = upgrade ? REWRITTEN_AT_SWITCH : HOP_BY_HOP;
  const listed = upgrade ? NONE : connectionListed(headers);
  const sent = upgrade ? ['Upgrade', 'websocket', 'Connection', 'Upgrade'] : [];
  eachHeader(headers, (lowerName, name, value) => {
    if (OWN_SECRETS.has(lowerName) || dropped.has(lowerName) || listed.has(lowerName)) return;
    sent.push(name, value);
  });
  return sent;
}

/** The names that a message's own "connection" headers declare as meant for one hop only. */
export function connectionListed(headers: RawHeaders): ReadonlySet<string> {
  const values = headerValues(headers, 'connection');
  if (values.length === 0) return NONE;
  const names = values.flatMap(value => value.split(','));
  return new Set(names.map(name => name.trim().toLowerCase()).filter(name => name !== ''));
}

const NONE: ReadonlySet<string> = new Set();
const OWN_SECRETS: ReadonlySet<string> = new Set([LOCAL_SECRET_HEADER, LOCAL_HOP_HEADER]);

const HOP_BY_HOP: ReadonlySet<string> = new Set([
  'connection',
  'keep-alive',
  'proxy-connection',
  'te',
  'trailer',
  'transfer-encoding',
  'upgrade',
  'proxy-authorization',
  'proxy-authenticate',
]);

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

const REWRITTEN_AT_SWITCH: ReadonlySet<string> = new Set([
  'connection',
  'upgrade',
  'keep-alive',
  'transfer-encoding',
  'te',
  'trailer',
  'proxy-connection',
]);
