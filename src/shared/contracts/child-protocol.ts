import {
  isBoolean,
  isCode,
  isPlainRecord,
  isRecord,
  text,
  WITHOUT_CONTROLS,
  whole,
} from '../strict-read.ts';

/** What the main side and a local program say to each other on the program's message port. */
export const MESSAGE = Object.freeze({
  start: 'kelvora-local/start',
  health: 'kelvora-local/health',
  stop: 'kelvora-local/stop',
  ready: 'kelvora-local/ready',
  fatal: 'kelvora-local/fatal',
  stopping: 'kelvora-local/stopping',
});

export const CHILD_PROTOCOL = 1;

/** The one member of the record as which a byte array travels. */
export const BYTES_KEY = '$bytes';
export const MAX_DEPTH = 8;

export type StopReason = 'quit' | 'restart' | 'dependency' | 'failed';

/** Where a ready program listens. */
type ReadyRecord = Readonly<{ port?: number; endpoint?: string }>;
export type Peer = ReadyRecord & Readonly<{ hopSecret: Uint8Array }>;
export type Peers = Readonly<Record<string, Peer>>;

export type StartMessage = Readonly<{
  type: typeof MESSAGE.start;
  protocol: typeof CHILD_PROTOCOL;
  child: string;
  secrets: Readonly<{ hop: Uint8Array } & Record<string, Uint8Array>>;
  settings: Readonly<Record<string, string>>;
  peers: Peers;
}>;

export type MainMessage =
  | StartMessage
  | Readonly<{ type: typeof MESSAGE.health; id: number }>
  | Readonly<{ type: typeof MESSAGE.stop; reason: StopReason; graceMs: number }>;

export type ChildMessage =
  | (Readonly<{ type: typeof MESSAGE.ready }> & ReadyRecord)
  | Readonly<{ type: typeof MESSAGE.health; id: number; ok: boolean }>
  | Readonly<{ type: typeof MESSAGE.fatal; code: string }>
  | Readonly<{ type: typeof MESSAGE.stopping }>;

/** A copy fit for the port, which carries plain values only: byte arrays become base64 records. */
export function encodeForChannel(value: unknown): unknown {
  return encode(value, 0);
}

function encode(value: unknown, depth: number): unknown {
  if (depth > MAX_DEPTH) throw new Error('Message nested too deeply.');
  if (value instanceof Uint8Array) return { [BYTES_KEY]: base64(value) };
  if (Array.isArray(value)) return value.map(member => encode(member, depth + 1));
  if (!isRecord(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([name, member]) => [name, encode(member, depth + 1)]),
  );
}

function base64({ buffer, byteOffset, byteLength }: Uint8Array): string {
  return Buffer.from(buffer, byteOffset, byteLength).toString('base64');
}

const isPort = whole(1, 65_535);
const isEndpoint = text(260, { pattern: WITHOUT_CONTROLS });
const isPingId = whole(Number.MIN_SAFE_INTEGER);

/**
 * Reads a message of a local program. Members beyond the known ones are left out, since the
 * programs may say more than this side reads; a known member of a wrong form gives null.
 */
export function parseChildMessage(raw: unknown): ChildMessage | null {
  if (!isPlainRecord(raw)) return null;
  const { type, port, endpoint, id, ok, code } = raw;
  switch (type) {
    case MESSAGE.ready: {
      if (port !== undefined && !isPort(port)) return null;
      if (endpoint !== undefined && !isEndpoint(endpoint)) return null;
      return {
        type,
        ...(port === undefined ? {} : { port }),
        ...(endpoint === undefined ? {} : { endpoint }),
      };
    }
    case MESSAGE.health:
      return isPingId(id) && isBoolean(ok) ? { type, id, ok } : null;
    case MESSAGE.fatal:
      return isCode(code) ? { type, code } : null;
    case MESSAGE.stopping:
      return { type };
    default:
      return null;
  }
}
