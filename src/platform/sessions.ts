import type { Cancellable, Heard } from './events.ts';
import type { Page } from './pages.ts';

export interface Sessions extends Heard<{ created: readonly [session: Session] }> {
  /** Belongs to pages that name no other. */
  readonly default: Session;
  /** The same object for the same name; `persist:` before it keeps the data on disk. */
  fromPartition(name: string): Session;
}

export interface Session extends Heard<SessionEvents> {
  readonly partition: string;
  readonly cookies: Cookies;

  /** Each of these hooks stands alone: a later one replaces it, null takes it away. */
  setCertificateJudge(judge: CertificateJudge | null): void;
  /** True lets the request go. A filter that throws cancels. */
  setRequestFilter(allows: ((request: RequestFacts) => boolean) | null): void;
  /** `urls`: such as `https://host/*`. A rule that throws cancels. */
  setHeaderRule(urls: readonly string[], rule: HeaderRule | null): void;
  /** Without a handler everything is refused. */
  setPermissionHandler(handler: PermissionHandler | null): void;
  /** Stands around every handler, also one set later; answers the removal. */
  wrapPermissionHandler(wrap: (handler: PermissionHandler) => PermissionHandler): () => void;

  /** Rejects when the mode could not be set. */
  setProxy(mode: 'direct' | 'system'): Promise<void>;
  /** `DIRECT`, or `PROXY host:port`. */
  resolveProxy(url: string): Promise<string>;
  /** None: no spell checking, as at the start. */
  setSpellingLanguages(languages: readonly string[]): void;
  clear(what: 'cookies' | 'cache' | 'storage'): Promise<void>;
}

export interface SessionEvents {
  /** Prevented, nothing is saved and no dialog opens. */
  download: readonly [event: Cancellable, item: Download, page: Page | null];
}

/** 0: trust it. -2: refuse it. -3: the engine decides. */
export type CertificateVerdict = 0 | -2 | -3;

export interface CertificateRequest {
  readonly hostname: string;
  /** The server's own certificate as PEM. */
  readonly certificate: { readonly data: string };
}

export type CertificateJudge = (request: CertificateRequest) => CertificateVerdict;

export interface RequestFacts {
  readonly url: string;
  readonly method: string;
  readonly type: 'main-frame' | 'sub-frame' | 'other';
  /** Absent only when the main side started the request; an opaque origin is `null` as a text. */
  readonly initiatorOrigin?: string;
}

/**
 * Answers the headers to send. The engine may show only a part of the page's own headers, or none;
 * those keep their values unless the answer names them.
 */
export type HeaderRule = (
  request: RequestFacts & { readonly requestHeaders: Readonly<Record<string, string>> },
) => Readonly<Record<string, string>>;

export interface PermissionRequest {
  readonly page: Page;
  /** Such as `media`, `display-capture`, `clipboard-read`, `openExternal`. */
  readonly permission: string;
  readonly requestingUrl: string;
  /** For `media`. */
  readonly mediaTypes: readonly ('audio' | 'video')[];
  /** For `openExternal`: the address that another program would open. */
  readonly externalUrl?: string;
}

export type PermissionHandler = (request: PermissionRequest) => boolean | Promise<boolean>;

export interface Cookies extends Heard<CookieEvents> {
  /** The change is told before this resolves. */
  set(cookie: NewCookie): Promise<void>;
  remove(url: string, name: string): Promise<void>;
}

export interface NewCookie {
  readonly url: string;
  readonly name: string;
  readonly value: string;
  readonly path?: string;
  readonly secure?: boolean;
  readonly httpOnly?: boolean;
  readonly sameSite?: 'strict' | 'lax' | 'none';
  /** Seconds since the epoch; absent: it ends with the session. */
  readonly expirationDate?: number;
}

export interface CookieEvents {
  /** A replaced cookie is first removed with `overwrite`, then added. */
  changed: readonly [cookie: Cookie, cause: CookieCause, removed: boolean];
}

export interface Cookie {
  readonly name: string;
  readonly value: string;
  readonly domain: string;
  readonly path: string;
}

export type CookieCause = 'explicit' | 'overwrite' | 'expired' | 'expired-overwrite';

export interface Download extends Heard<DownloadEvents> {
  readonly url: string;
  readonly suggestedName: string;
  readonly mediaType: string;
  /** Null: unknown. */
  readonly totalBytes: number | null;
  /** Before the `download` listeners return: how the Save dialog opens. */
  setSaveDialog(options: { readonly title: string; readonly defaultPath: string }): void;
  /** Before the `download` listeners return: saves there without a dialog. */
  setSavePath(path: string): void;
  /** "" until it is chosen. */
  savePath(): string;
  cancel(): void;
}

export interface DownloadEvents {
  progress: readonly [received: number];
  done: readonly [state: 'completed' | 'cancelled' | 'interrupted'];
}
