import { join } from 'node:path';
import { safely } from '../shared/guarded.ts';
import { type Cookies, sessionCookies } from './cookies.ts';
import type { Download } from './downloads.ts';
import { type Cancellable, emitter, type Heard, heard } from './events.ts';
import type { Host } from './host.ts';
import type { Network } from './network/network.ts';
import type { SessionProxy } from './network/session-proxy.ts';
import type { Page } from './pages.ts';
import { answerScheme, type SchemeHandler } from './private-schemes.ts';
import type { ClientHints, StorageKind } from './protocol/records.ts';
import { type HeaderRule, type RequestFilter, requestRules } from './request-rules.ts';
import type { ScreenChooser, ScreenRequest, SharedScreen } from './screen-sharing.ts';

export type { Cookie, CookieCause, Cookies, NewCookie, StoredCookie } from './cookies.ts';
export type { Download } from './downloads.ts';
export type { SchemeAnswer, SchemeHandler, SchemeRequest } from './private-schemes.ts';
export type { ClientHints, StorageKind } from './protocol/records.ts';
export type { HeaderRule, RequestFacts, RequestFilter } from './request-rules.ts';

export type Sessions = ReturnType<typeof createSessions>['sessions'];

export interface Session extends Heard<SessionEvents> {
  readonly partition: string;
  readonly cookies: Cookies;

  /** Each of these hooks stands alone: a later one replaces it, null takes it away. */
  setCertificateJudge(judge: CertificateJudge | null): void;
  /** Without one, nothing that it asks of the net goes out. */
  setPeerJudge(judge: PeerJudge): void;
  /** False: nothing of it goes out, not from its workers either. Asked anew for every connection. */
  setNetRule(rule: () => boolean): void;
  setRequestFilter(filter: RequestFilter): void;
  /** `urls`: such as `https://host/*`. A rule that throws cancels the request. */
  setHeaderRule(urls: readonly string[], rule: HeaderRule): void;
  /** Of a private scheme that the program was made with; its pages can load what it answers. */
  setSchemeHandler(scheme: string, handler: SchemeHandler | null): void;
  /** Without a handler everything is refused. */
  setPermissionHandler(handler: PermissionHandler | null): void;
  /** Stands around every handler, also one set later; answers the removal. */
  wrapPermissionHandler(wrap: PermissionWrap): () => void;
  /**
   * Says which screen a page shares, once `display-capture` is granted. Without one, no page of the
   * session is shown any.
   */
  setScreenChooser(chooser: ScreenChooser | null): void;

  /** Ends all that it has open to the net; what its pages and workers ask for next begins anew. */
  cutConnections(): void;
  /** Ends what its pages have left at work, unless a page that still lives shares its process. */
  endWorkers(): void;
  /** Rejects when the mode could not be set. */
  setProxy(mode: 'direct' | 'system'): Promise<void>;
  /** `DIRECT`, or the computer's proxy such as `PROXY host:port`. */
  resolveProxy(url: string): Promise<string>;
  /** How its browser names itself to sites and pages: as the engine does, until it is set. */
  userAgent(): string;
  setUserAgent(text: string): void;
  /** Changes the `Sec-CH-UA` headers and `navigator.userAgentData`. Does nothing before Qt 6.8. */
  setClientHints(hints: ClientHints): void;
  /** All that its pages have stored, and the cache. Rejects while it has a page. */
  clearData(): Promise<void>;
  /** These kinds alone, while its pages live; without an origin of all sites. */
  clearStored(kinds: readonly StorageKind[], origin?: string): Promise<void>;
  /** What was kept of the net, so that it is asked for anew. */
  clearCache(): Promise<void>;
  /** None: no spell checking, as at the start. */
  setSpellingLanguages(languages: readonly string[]): void;
}

interface SessionEvents {
  /** Prevented, nothing is saved and no dialog opens. */
  download: readonly [event: Cancellable, item: Download, page: Page | null];
}

interface CertificateRequest {
  readonly hostname: string;
  /** The server's own certificate as PEM. */
  readonly certificate: { readonly data: string };
}

/** Whether to trust it: asked about every certificate that the engine does not trust by itself. */
export type CertificateJudge = (request: CertificateRequest) => boolean;

/**
 * True admits the address that would answer, of which there may be several for a name. Asked before
 * anything is sent, also for WebSockets and workers; never for the address of the computer's proxy.
 */
export type PeerJudge = (address: string) => boolean;

export interface PermissionRequest {
  readonly page: Page;
  /** Such as `media`, `display-capture`, `clipboard-read`. */
  readonly permission: string;
  readonly requestingUrl: string;
  /** For `media`. */
  readonly mediaTypes: readonly ('audio' | 'video')[];
  /** The person did something in the page a moment ago. */
  readonly byPerson?: boolean | undefined;
}

export type PermissionHandler = (request: PermissionRequest) => boolean | Promise<boolean>;
type PermissionWrap = (handler: PermissionHandler) => PermissionHandler;

/** What the rest of the layer does with sessions, beside what everybody may. */
export type SessionKeeper = ReturnType<typeof createSessions>;

interface SessionPorts {
  readonly host: Host;
  readonly network: Network;
  readonly proxy: Pick<SessionProxy, 'admit'>;
  /** Where sessions that are kept have their folders. */
  readonly folder: () => string;
  readonly now: () => number;
}

const KEPT = 'persist:';
const STORED: readonly StorageKind[] = ['cookies', 'local', 'databases', 'workers', 'caches'];

export function createSessions(ports: SessionPorts) {
  const { host, folder } = ports;
  const byPartition = new Map<string, Control>();
  const byNumber: Control[] = [];
  const controls = new WeakMap<Session, Control>();
  /** Known soon after the first session is there, long before a page from outside may open. */
  let engineAgent = '';
  const announcements = emitter<{ created: readonly [session: Session] }>();

  host.answer(
    'session.request',
    args => byNumber[args.session]?.rules.judge(args) ?? { cancel: true },
  );
  host.answer('session.certificate', ({ session, host: hostname, certificate }) => {
    const request = { hostname, certificate: { data: certificate } };
    return byNumber[session]?.trusts(request) ?? false;
  });
  host.on('scheme.asked', asked => {
    void answerScheme(host, asked, byNumber[asked.session]?.schemeHandler(asked.url));
  });
  host.on('cookies.changed', ({ session, changes }) => byNumber[session]?.cookies.changed(changes));

  function fromPartition(partition: string): Session {
    const known = byPartition.get(partition);
    if (known !== undefined) return known.session;
    const number = byNumber.length;
    const name = partition.startsWith(KEPT) ? partition.slice(KEPT.length) : null;
    const control = openSession(ports, {
      number,
      partition,
      folder: name === null ? null : join(folder(), 'Partitions', folderName(name)),
      engineAgent: () => engineAgent,
    });
    if (number === 0) {
      host.call('session.user-agent', { session: number, text: null }).then(
        text => {
          engineAgent = text;
        },
        () => {},
      );
    }
    byPartition.set(partition, control);
    byNumber.push(control);
    controls.set(control.session, control);
    announcements.tell('created', control.session);
    return control.session;
  }

  const controlOf = (session: Session) => {
    const control = controls.get(session);
    if (control === undefined) throw new TypeError('Not a session of this desktop.');
    return control;
  };

  return Object.freeze({
    sessions: Object.freeze({
      ...heard(announcements),
      /** Belongs to pages that name no other. */
      get default() {
        return fromPartition('');
      },
      /** The same object for the same name; `persist:` before it keeps the data on disk. */
      fromPartition,
    }),
    numberOf: (session: Session) => controlOf(session).number,
    permits: (request: PermissionRequest) => controlOf(request.page.session).permits(request),
    screenFor: (request: ScreenRequest) => controlOf(request.page.session).screenFor(request),
    rulesOf: (session: Session) => controlOf(session).rules,
    /** It has a handler for the address's private scheme. */
    answers: (session: Session, url: string) => controlOf(session).schemeHandler(url) !== undefined,
    tellDownload(session: number, event: Cancellable, item: Download, page: Page | null) {
      byNumber[session]?.events.tell('download', event, item, page);
    },
  });
}

/** With a dot at its end, a name could be another's on some systems, or lead out of the folder. */
function folderName(partition: string): string {
  return encodeURIComponent(partition).replace(/\.$/, '%2E');
}

type Control = ReturnType<typeof openSession>;

interface SessionMaking {
  readonly number: number;
  readonly partition: string;
  readonly folder: string | null;
  readonly engineAgent: () => string;
}

function openSession(
  { host, network, proxy, now }: SessionPorts,
  { number, partition, folder, engineAgent }: SessionMaking,
) {
  let usesProxy = true;
  let peerJudge: PeerJudge = () => false;
  let netRule = () => true;
  const { login, cut } = proxy.admit(() => ({
    usesProxy,
    isOffline: safely(() => netRule() !== true, true),
    admits: address => safely(() => peerJudge(address) === true, false),
  }));
  host.tell('session.create', { session: number, folder, login });
  const events = emitter<SessionEvents>();
  const cookies = sessionCookies(host, number, now);
  const rules = requestRules();
  const schemes = new Map<string, SchemeHandler>();
  const wraps = new Set<{ readonly around: PermissionWrap }>();
  let judge: CertificateJudge | null = null;
  let permission: PermissionHandler | null = null;
  let chooser: ScreenChooser | null = null;
  let watchesRequests = false;
  let ownAgent: string | null = null;

  /** Only sessions with rules pay for a question at every request. */
  function watchRequests() {
    if (watchesRequests) return;
    watchesRequests = true;
    host.tell('session.watch-requests', { session: number });
  }

  const session: Session = Object.freeze({
    ...heard(events),
    partition,
    cookies: cookies.cookies,
    setCertificateJudge(next: CertificateJudge | null) {
      judge = next;
    },
    setRequestFilter(filter: RequestFilter) {
      rules.setFilter(filter);
      watchRequests();
    },
    setHeaderRule(urls: readonly string[], rule: HeaderRule) {
      rules.setHeaderRule(urls, rule);
      watchRequests();
    },
    setSchemeHandler(scheme: string, handler: SchemeHandler | null) {
      if (handler) schemes.set(scheme, handler);
      else schemes.delete(scheme);
      host.tell('session.scheme', { session: number, scheme, on: handler !== null });
    },
    setPermissionHandler(handler: PermissionHandler | null) {
      permission = handler;
    },
    wrapPermissionHandler(around: PermissionWrap) {
      const entry = { around };
      wraps.add(entry);
      return () => {
        wraps.delete(entry);
      };
    },
    setScreenChooser(next: ScreenChooser | null) {
      chooser = next;
      host.tell('session.share-screens', { session: number, on: next !== null });
    },
    setPeerJudge(next: PeerJudge) {
      peerJudge = next;
    },
    setNetRule(next: () => boolean) {
      netRule = next;
    },
    cutConnections: cut,
    endWorkers: () => host.tell('session.end-workers', { session: number }),
    async setProxy(mode: 'direct' | 'system') {
      usesProxy = mode === 'system';
    },
    async resolveProxy(url: string) {
      const named = usesProxy ? await network.proxyFor(url) : null;
      if (named === null) return 'DIRECT';
      return `${named.kind === 'http' ? 'PROXY' : 'SOCKS5'} ${named.host}:${named.port}`;
    },
    userAgent: () => ownAgent ?? engineAgent(),
    setUserAgent(text: string) {
      ownAgent = text;
      host.tell('session.user-agent', { session: number, text });
    },
    setClientHints: (hints: ClientHints) =>
      host.tell('session.client-hints', { session: number, hints }),
    async clearData() {
      // First what may be refused: a page that lives on is still signed in.
      if (await host.call('session.clear', { session: number })) {
        await host.call('session.clear-stored', { session: number, origin: null, kinds: STORED });
        await host.call('session.clear-cache', { session: number });
      }
      await cookies.cookies.clear();
    },
    async clearStored(kinds: readonly StorageKind[], origin?: string) {
      await host.call('session.clear-stored', { session: number, origin: origin ?? null, kinds });
    },
    async clearCache() {
      await host.call('session.clear-cache', { session: number });
    },
    setSpellingLanguages: (languages: readonly string[]) =>
      host.tell('session.spelling', { session: number, languages }),
  });

  /** What the wraps refuse is refused at the end too, however long the choice took. */
  async function permits(
    request: PermissionRequest,
    choose?: () => Promise<boolean>,
  ): Promise<boolean> {
    const handler = [...wraps].reduce<PermissionHandler>(
      (inner, { around }) => around(inner),
      async asked =>
        (await permission?.(asked)) === true && (choose === undefined || (await choose())),
    );
    try {
      return (await handler(request)) === true;
    } catch {
      return false;
    }
  }

  return {
    session,
    number,
    events,
    cookies,
    rules,
    schemeHandler: (url: string) => schemes.get(url.slice(0, url.indexOf(':'))),
    trusts: (request: CertificateRequest) => safely(() => judge?.(request) === true, false),
    permits: (request: PermissionRequest) => permits(request),
    async screenFor(request: ScreenRequest) {
      const { page, requestingUrl, userGesture: byPerson } = request;
      const wanted = { permission: 'display-capture', mediaTypes: [] };
      const asked = { page, requestingUrl, byPerson, ...wanted };
      const choice: { made: SharedScreen | null } = { made: null };
      const isPermitted = await permits(asked, async () => {
        choice.made = (await chooser?.(request)) ?? null;
        return choice.made !== null;
      });
      return isPermitted ? choice.made : null;
    },
  };
}
