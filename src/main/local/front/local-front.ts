import type { FrontEvent } from './front-counters.ts';
import type { FrontRoute } from './front-routes.ts';

export interface FrontMaterial {
  readonly certificatePem: string;
  readonly privateKeyPem: string;
  /** Made anew in every run; the page session sends its text with each request. */
  readonly requestSecret: Uint8Array;
}

export interface FrontUpstream {
  readonly port: number;
  /** Made anew at every launch of the program, which admits no request without it. */
  readonly hopSecret: Uint8Array;
}

export interface LocalFrontOptions {
  readonly routes: readonly FrontRoute[];
  readonly maxUnprovenConnections?: number;
  readonly upstreamIdleMs?: number;
  readonly handshakeTimeoutMs?: number;
  readonly maxConnections?: number;
  readonly headersTimeoutMs?: number;
  readonly onEvent?: (event: FrontEvent) => void;
}

/**
 * The one door to the workspace's programs: TLS on the loopback address, for the page session
 * alone. It begins locked, and serves nothing until it is open and unlocked.
 */
export interface LocalFront {
  /** Binds a free port of 127.0.0.1 and answers it. */
  listen(): Promise<number>;
  /** Takes the certificate and the request secret; each call replaces both. */
  open(material: FrontMaterial): void;
  /** Names the program's port and hop secret, or takes the program away. */
  setUpstream(name: string, upstream?: FrontUpstream): void;
  /** A lock is in force, and every connection cut, when the call returns. */
  setLocked(locked: boolean): void;
  /** Final; later calls share the same end. */
  close(): Promise<void>;
  counters(): Readonly<Record<string, number>>;
  readonly port: number;
  readonly isOpen: boolean;
  readonly isLocked: boolean;
}
