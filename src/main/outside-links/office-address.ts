import { parseUrl, parseWebUrl } from '../web-safety/addresses.ts';
import { matchesDomainList } from '../web-safety/domain-list.ts';
import { OFFICE_DOCUMENT_DOMAINS } from '../web-safety/service-hosts.ts';

/** With what word or so an Office program is asked to open a document that lies on the web. */
const OFFICE_PROTOCOLS: readonly string[] = ['ms-word:', 'ms-excel:', 'ms-powerpoint:'];
const COMMAND = /^(?:ofe|nft)\|u\|/i;
const MAX_LENGTH = 8192;
/** All but printable ASCII, and what a command line would read as its own. */
const UNSAFE = /[^\x21-\x7e]|["`$;\\]/;

type OfficeAddressCheck =
  | { readonly ok: true; readonly uri: string }
  | { readonly ok: false; readonly reason: OfficeAddressRefusal };

type OfficeAddressRefusal =
  | 'not-office-protocol'
  | 'unsafe-characters'
  | 'unsupported-office-command'
  | 'non-canonical-url'
  | 'host-not-allowlisted';

export function isOfficeProtocolUri(address: string): boolean {
  return OFFICE_PROTOCOLS.includes(officeProtocolOf(address));
}

/** Such as `ms-word:ofe|u|https://…`: it starts a program, so it passes in one strict form only. */
export function validateOfficeUri(address: string): OfficeAddressCheck {
  if (!isOfficeProtocolUri(address)) return refuse('not-office-protocol');
  const uri = address.replaceAll("'", '%27');
  if (UNSAFE.test(uri)) return refuse('unsafe-characters');
  const { command, document } = partsOf(uri);
  if (command === '') return refuse('unsupported-office-command');
  const url = parseUrl(document);
  if (url?.protocol !== 'https:') return refuse('host-not-allowlisted');
  // What was checked must be what the program reads: behind a bar it would find further orders, such
  // as where to save.
  const isCanonical = withLowerCaseHost(document) === url.href && !document.includes('|');
  if (!isCanonical) return refuse('non-canonical-url');
  const isPlain = url.username === '' && url.password === '' && url.port === '';
  const isListed = matchesDomainList(url.hostname, OFFICE_DOCUMENT_DOMAINS);
  return isPlain && isListed && uri.length <= MAX_LENGTH
    ? { ok: true, uri }
    : refuse('host-not-allowlisted');
}

/** Without the document's path, which names it or opens it. */
export function redactOfficeUriForLog(address: string): string {
  if (!isOfficeProtocolUri(address)) return '<non-office-uri>';
  const { protocol, command, document } = partsOf(address);
  const url = command === '' ? null : parseWebUrl(document);
  return url !== null && /^[a-z0-9.-]+$/.test(url.hostname)
    ? `${protocol}${command}${url.protocol}//${url.hostname}/<redacted>`
    : `${protocol}<redacted>`;
}

function officeProtocolOf(address: string): string {
  return address.slice(0, address.indexOf(':') + 1);
}

function partsOf(address: string) {
  const protocol = officeProtocolOf(address);
  const rest = address.slice(protocol.length);
  const [command = ''] = COMMAND.exec(rest) ?? [];
  return { protocol, command, document: rest.slice(command.length) };
}

function withLowerCaseHost(url: string): string {
  return url.replace(/^https:\/\/[^/?#]*/i, start => start.toLowerCase());
}

function refuse(reason: OfficeAddressRefusal): OfficeAddressCheck {
  return { ok: false, reason };
}
