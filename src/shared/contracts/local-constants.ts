import { BUILD_VALUES } from '../build-values.ts';

/** The private name under which the workspace's pages are served; no name service resolves it. */
export const LOCAL_HOST = BUILD_VALUES.localHost;
export const LOCAL_ORIGIN = `https://${LOCAL_HOST}`;
/** For what is served there but is no page: a link may open it as one, and it runs nothing. */
export const NO_PAGE_POLICY = "default-src 'none'; sandbox";

/** The sessions of the workspace's own pages and of the shell's cards; both are in memory only. */
export const LOCAL_PAGE_PARTITION = 'kelvora-local';
export const SHELL_WINDOW_PARTITION = 'kelvora-local-shell';
/**
 * The session of the pages that each show one of the user's files. It is in memory only, and separate so that no
 * such page ever shares a process with the workspace's own page.
 */
export const FILE_PAGE_PARTITION = 'kelvora-local-files';

/** Carries the per-run secret from the page session to the front. */
export const LOCAL_SECRET_HEADER = 'x-kelvora-local-secret';
/** Carries a local program's per-launch secret from the front to it. */
export const LOCAL_HOP_HEADER = 'x-kelvora-local-hop';

/** Beside the working copies it names what the pages have under way, or had when they went. */
export const UNFINISHED_TASKS_FILE = '7d2c1f0e-3a54-4c9b-8f61-52b9e0a7d318';

export const LOOPBACK_ADDRESS = '127.0.0.1';
export const SECRET_BYTES = 32;
export const HOST_RESOLVER_RULES_SWITCH = 'host-resolver-rules';

export function secretHeaderValue(secret: Uint8Array): string {
  return Buffer.from(secret.buffer, secret.byteOffset, secret.byteLength).toString('base64url');
}

/** A wiped secret is all zeros, so it is refused wherever it might still be used. */
export function isUsableSecret(value: unknown): value is Uint8Array {
  return (
    value instanceof Uint8Array && value.length >= SECRET_BYTES && value.some(byte => byte !== 0)
  );
}

export function requireRequestSecret(value: unknown): asserts value is Uint8Array {
  if (!isUsableSecret(value)) {
    throw new Error('A 32-byte request secret is required, and a wiped one is refused.');
  }
}
