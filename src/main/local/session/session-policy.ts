import { X509Certificate } from 'node:crypto';
import type {
  CertificateJudge,
  CertificateVerdict,
  HeaderRule,
  Session,
} from '../../../platform/sessions.ts';
import {
  LOCAL_HOP_HEADER,
  LOCAL_HOST,
  LOCAL_ORIGIN,
  LOCAL_SECRET_HEADER,
  requireRequestSecret,
  secretHeaderValue,
} from '../../../shared/contracts/local-constants.ts';
import { safely } from '../../../shared/guarded.ts';
import { samePin, spkiPinOf } from '../vault/certificate/installation-certificate.ts';
import { LocalShellError } from '../vault/shell-error.ts';

const CERT_VERIFY_ACCEPT: CertificateVerdict = 0;
const CERT_VERIFY_REJECT: CertificateVerdict = -2;
/** The engine judges by its own authorities. */
const CERT_VERIFY_USE_CHROMIUM: CertificateVerdict = -3;

const LOCAL_REQUEST_URL_PATTERNS: readonly string[] = Object.freeze([
  `${LOCAL_ORIGIN}/*`,
  `wss://${LOCAL_HOST}/*`,
]);

interface LocalSessionPolicy {
  /** Of the installation's certificate, the only one trusted for the private host. */
  readonly pin: string;
  readonly requestSecret: Uint8Array;
  /** Judges every other host; without it the engine does. */
  readonly otherHosts?: CertificateJudge | undefined;
}

let holder: Session | null = null;

/**
 * Makes this session, and no other in the process, able to talk to the local front: it trusts the
 * installation's certificate and sends the request secret with the workspace's own requests.
 */
export function applyLocalSessionPolicy(
  session: Session | null | undefined,
  { pin, requestSecret, otherHosts }: LocalSessionPolicy,
  { defaultSession }: { readonly defaultSession: Session },
): void {
  if (!session || session === defaultSession) {
    throw new LocalShellError('LOCAL_SESSION_NOT_DEDICATED');
  }
  if (holder !== null && holder !== session) {
    throw new LocalShellError('LOCAL_SESSION_ALREADY_APPLIED');
  }
  requireRequestSecret(requestSecret);
  const judge = createLocalCertificateVerifier(pin, otherHosts);
  const secretValue = secretHeaderValue(requestSecret);
  session.setCertificateJudge(judge);
  session.setHeaderRule(LOCAL_REQUEST_URL_PATTERNS, request =>
    localRequestHeaders(request, secretValue),
  );
  holder = session;
}

function createLocalCertificateVerifier(
  pin: string,
  otherHosts?: CertificateJudge,
): CertificateJudge {
  if (!pin) throw new Error('A certificate pin is required.');
  return request => {
    if (request.hostname === LOCAL_HOST) {
      const isOurs = certificateMatchesPin(request.certificate.data, pin);
      return isOurs ? CERT_VERIFY_ACCEPT : CERT_VERIFY_REJECT;
    }
    if (otherHosts === undefined) return CERT_VERIFY_USE_CHROMIUM;
    const verdict = safely(() => otherHosts(request), CERT_VERIFY_REJECT);
    const isKnown = verdict === CERT_VERIFY_ACCEPT || verdict === CERT_VERIFY_USE_CHROMIUM;
    return isKnown ? verdict : CERT_VERIFY_REJECT;
  };
}

export function certificateMatchesPin(pem: string, pin: string): boolean {
  return safely(() => {
    const certificate = new X509Certificate(pem);
    const name = certificate.checkHost(LOCAL_HOST, { subject: 'never', wildcards: false });
    return name === LOCAL_HOST && samePin(spkiPinOf(certificate.publicKey), pin);
  }, false);
}

type HeaderedRequest = Parameters<HeaderRule>[0];

export function localRequestHeaders(
  request: Pick<HeaderedRequest, 'url' | 'initiatorOrigin' | 'requestHeaders'>,
  secretValue: string,
): Readonly<Record<string, string>> {
  const headers = Object.fromEntries(
    Object.entries(request.requestHeaders).filter(([name]) => !OWN_HEADERS.has(name.toLowerCase())),
  );
  if (shouldCarryLocalSecret(request)) headers[LOCAL_SECRET_HEADER] = secretValue;
  return headers;
}

/** Only what the main side or a page of the private origin itself asks of the private host. */
function shouldCarryLocalSecret({
  url,
  initiatorOrigin,
}: Pick<HeaderedRequest, 'url' | 'initiatorOrigin'>): boolean {
  if (!URL.canParse(url)) return false;
  const { protocol, host, username, password } = new URL(url);
  return (
    (protocol === 'https:' || protocol === 'wss:') &&
    host === LOCAL_HOST &&
    username === '' &&
    password === '' &&
    (initiatorOrigin === undefined || initiatorOrigin === LOCAL_ORIGIN)
  );
}

/** Whether the session reaches the private origin without a proxy; on any doubt it does not. */
export async function localAddressProxyDecision(
  session: Session,
): Promise<{ readonly direct: boolean; readonly decision: string }> {
  try {
    const decision = (await session.resolveProxy(`${LOCAL_ORIGIN}/`)).trim();
    return { direct: decision.toUpperCase() === 'DIRECT', decision };
  } catch {
    return { direct: false, decision: 'unknown' };
  }
}

const OWN_HEADERS: ReadonlySet<string> = new Set([LOCAL_SECRET_HEADER, LOCAL_HOP_HEADER]);
