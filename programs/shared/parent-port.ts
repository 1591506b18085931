import { BYTES_KEY, MAX_DEPTH } from '../../src/shared/contracts/child-protocol.ts';
import { listenerList } from '../../src/shared/listeners.ts';
import { hasExactly, isRecord } from '../../src/shared/strict-read.ts';

/** The message port between a local program and the main side that started it. */
export type ParentPort = ReturnType<typeof parentPort>;

type ParentProcess = Pick<NodeJS.Process, 'on' | 'send'>;

export function parentPort(parent: ParentProcess = process) {
  const heard = listenerList<[unknown]>();
  const gone = listenerList();
  parent.on('message', (message: unknown) => heard.tell(decodeFromChannel(message)));
  parent.on('disconnect', () => gone.tell());
  return Object.freeze({
    /** Plain values only; a message to a main side that is gone is lost. */
    post(message: unknown) {
      // Without the callback a closed channel would raise an error event that ends the program.
      parent.send?.(message, undefined, undefined, () => {});
    },
    /** Hears every message with its byte arrays restored; answers the removal. */
    onMessage: heard.add,
    /** The main side is gone: nobody is left to serve. */
    onGone: gone.add,
  });
}

/** Brings back the byte arrays, which travel as base64 records. */
function decodeFromChannel(value: unknown, depth = 0): unknown {
  if (depth > MAX_DEPTH) return undefined;
  if (Array.isArray(value)) return value.map(member => decodeFromChannel(member, depth + 1));
  if (!isRecord(value)) return value;
  if (hasExactly(value, [BYTES_KEY]) && typeof value[BYTES_KEY] === 'string') {
    // A copy of its own: small buffers share one pool, where a wiped key would leave neighbours.
    return Uint8Array.from(Buffer.from(value[BYTES_KEY], 'base64'));
  }
  return Object.fromEntries(
    Object.entries(value).map(([name, member]) => [name, decodeFromChannel(member, depth + 1)]),
  );
}
