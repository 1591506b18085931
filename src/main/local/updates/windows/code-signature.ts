import { safely } from '../../../../shared/guarded.ts';
import { isBoolean, isString, nullable, readRecord } from '../../../../shared/strict-read.ts';
import type { UpdatePublisher } from '../feed/update-build.ts';
import { parseStrictJson } from '../signed/strict-json.ts';
import { isThumbprint, type UpdateFile } from '../signed/update-manifest.ts';
import { LocalUpdateError } from '../update-error.ts';
import {
  powershellArguments,
  powershellSingleQuoted,
  type RunScript,
} from './power-shell-script.ts';

/** The build names the publisher, and the signed manifest the certificates. */
export interface ExpectedSigner extends Pick<UpdateFile, 'signer'> {
  readonly publisher: UpdatePublisher;
}

/**
 * Passes an installer that Windows takes for the publisher's own. The code
 * `LOCAL_UPDATE_SIGNATURE_UNCHECKABLE` says nothing about the file; every other condemns it.
 */
export async function checkWindowsSignature(
  file: string,
  expected: ExpectedSigner,
  run: RunScript,
): Promise<void> {
  const args = powershellArguments(signatureReadingScript(file));
  const output = await run(args, { timeoutMs: SIGNATURE_CHECK_TIMEOUT_MS }).catch(() => {
    throw new LocalUpdateError('LOCAL_UPDATE_SIGNATURE_UNCHECKABLE', 'run');
  });
  judgeWindowsSignature(parseObservedSignature(output), expected);
}

const SIGNATURE_CHECK_TIMEOUT_MS = 30_000;

/** Written as bytes: the console's own encoding would spoil a publisher's name. */
function signatureReadingScript(file: string): string {
  return `
$ErrorActionPreference = 'Stop'
$signature = Get-AuthenticodeSignature -LiteralPath ${powershellSingleQuoted(file)}
$certificate = $signature.SignerCertificate
$observed = [ordered]@{
  status = [string]$signature.Status
  signatureType = [string]$signature.SignatureType
  subject = if ($certificate) { [string]$certificate.Subject } else { $null }
  thumbprint = if ($certificate) { [string]$certificate.Thumbprint } else { $null }
  timestamped = $null -ne $signature.TimeStamperCertificate
}
$bytes = [Text.Encoding]::UTF8.GetBytes((ConvertTo-Json -Compress -InputObject $observed))
$output = [Console]::OpenStandardOutput()
$output.Write($bytes, 0, $bytes.Length)
$output.Flush()
`;
}

type ObservedSignature = ReturnType<typeof parseObservedSignature>;

function parseObservedSignature(output: string) {
  const observed = readRecord(
    safely(() => parseStrictJson(output.trim(), { maxDepth: 2 }), null),
    {
      status: isString,
      signatureType: isString,
      subject: nullable(isString),
      thumbprint: nullable(isThumbprint),
      timestamped: isBoolean,
    },
  );
  if (!observed) throw new LocalUpdateError('LOCAL_UPDATE_SIGNATURE_UNCHECKABLE', 'output');
  return observed;
}

function judgeWindowsSignature(
  { status, signatureType, subject, thumbprint, timestamped }: ObservedSignature,
  { publisher, signer }: ExpectedSigner,
) {
  if (status !== 'Valid') {
    const detail = KNOWN_STATUSES.includes(status) ? status : 'other';
    throw new LocalUpdateError('LOCAL_UPDATE_SIGNATURE_NOT_VALID', detail);
  }
  if (signatureType !== 'Authenticode') {
    throw new LocalUpdateError('LOCAL_UPDATE_SIGNATURE_NOT_VALID', 'not-authenticode');
  }
  if (subject === null || !subjectMatches(subject, publisher)) {
    throw new LocalUpdateError('LOCAL_UPDATE_SIGNER_SUBJECT');
  }
  if (thumbprint === null || !signer?.thumbprints.includes(thumbprint)) {
    throw new LocalUpdateError('LOCAL_UPDATE_SIGNER_THUMBPRINT');
  }
  if (!timestamped) throw new LocalUpdateError('LOCAL_UPDATE_SIGNER_NOT_TIMESTAMPED');
}

/** What Windows says of a bad signature, as far as a log may name it. */
const KNOWN_STATUSES: readonly string[] = [
  'NotSigned',
  'HashMismatch',
  'NotTrusted',
  'NotSupportedFileFormat',
  'Incompatible',
  'UnknownError',
];

/** Two common names would leave open who signed it. */
function subjectMatches(
  subject: string,
  { commonName, organization, country }: UpdatePublisher,
): boolean {
  const names = parseDistinguishedName(subject);
  const isOnly = (type: string, wanted: string) => {
    const [value, ...more] = names?.get(type) ?? [];
    return value === wanted && more.length === 0;
  };
  return isOnly('CN', commonName) && isOnly('O', organization) && isOnly('C', country);
}

/**
 * Reads a certificate's subject as Windows writes it: types in upper case, each with its values in
 * their order. Null for any doubt, so that no value can pass for another element.
 */
function parseDistinguishedName(text: string): ReadonlyMap<string, readonly string[]> | null {
  if (text.length > MAX_NAME_LENGTH) return null;
  const names = new Map<string, string[]>();
  const element = new RegExp(ELEMENT);
  let isMore = true;
  while (isMore) {
    const found = element.exec(text);
    if (!found) return null;
    const [, type = '', quoted, plain = '', separator] = found;
    const value = quoted?.replaceAll('""', '"') ?? plain.trim();
    const key = type.toUpperCase();
    names.set(key, [...(names.get(key) ?? []), value]);
    isMore = separator === ',';
  }
  return names;
}

const MAX_NAME_LENGTH = 2048;
/** A type, then a value that is quoted only where the quote follows at once, then a comma or the end. */
const ELEMENT = /\s*([a-z][a-z0-9.]*)\s*=(?:"((?:[^"]|"")*)" *|([^",]*))(,|$)/iy;
