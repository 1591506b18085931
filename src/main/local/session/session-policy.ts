import { X509Certificate } from 'node:crypto';
import type { CertificateJudge, RequestFacts, Session } from '../../../platform/sessions.ts';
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
 * Lets a further session connect to the front. Null until `applyLocalSessionPolicy` has been
 * called.
 */
let admitToFront: ((session: Session) => void) | null = null;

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
  admitToFront = admitted => {
    admitted.setCertificateJudge(judge);
    admitted.setHeaderRule(LOCAL_REQUEST_URL_PATTERNS, request =>
      localRequestHeaders(request, secretValue),
    );
  };
  admitToFront(session);
  holder = session;
}

/**
 * Lets the pages that show the user's files load them from the front. The request filter of their session must
 * refuse everything else that the front would serve.
 */
export function admitFilePagesToFront(session: Session): void {
  if (admitToFront === null) throw new Error('The workspace has no session yet.');
  admitToFront(session);
}

function createLocalCertificateVerifier(
  pin: string,
  otherHosts: CertificateJudge = () => false,
): CertificateJudge {
  if (!pin) throw new Error('A certificate pin is required.');
  return request =>
    request.hostname === LOCAL_HOST
      ? certificateMatchesPin(request.certificate.data, pin)
      : otherHosts(request);
}

export function certificateMatchesPin(pem: string, pin: string): boolean {
  return safely(() => {
    const certificate = new X509Certificate(pem);
    const name = certificate.checkHost(LOCAL_HOST, { subject: 'never', wildcards: false });
    return name === LOCAL_HOST && samePin(spkiPinOf(certificate.publicKey), pin);
  }, false);
}

type AskedFor = Pick<RequestFacts, 'url' | 'initiatorOrigin'>;

/** No page sends a value of its own for either of them. */
export function localRequestHeaders(request: AskedFor, secretValue: string) {
  const secret = shouldCarryLocalSecret(request) ? secretValue : '';
  return { [LOCAL_SECRET_HEADER]: secret, [LOCAL_HOP_HEADER]: '' };
}

/** Only what the main side or a page of the private origin itself asks of the private host. */
function shouldCarryLocalSecret({ url, initiatorOrigin }: AskedFor): boolean {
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
