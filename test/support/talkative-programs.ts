/*
 * Wraps the real process launcher so that messages in both directions are also printed on the
 * program's output. Private values found in them are collected in `told`, which the launched
 * programs share, so a test can check that none of them turns up where the output ends. Real
 * output still reaches the same listeners.
 */
import { inspect } from 'node:util';
import { childProcessLauncher } from '../../src/main/local/programs/child-process-launcher.ts';
import type {
  OutputStream,
  ProcessHandle,
  ProcessLauncher,
} from '../../src/main/local/programs/process-launcher.ts';
import { listenerList } from '../../src/shared/listeners.ts';
import { isRecord } from '../../src/shared/strict-read.ts';

/** The true local programs, which print all that they hear and say, as a careless one could. */
export function talkativePrograms() {
  const inner = childProcessLauncher();
  /** What their messages told of the person's mailboxes. */
  const told = new Set<string>();

  function launch(record: Parameters<ProcessLauncher['launch']>[0]): ProcessHandle {
    const handle = inner.launch(record);
    const output = listenerList<[OutputStream, Uint8Array]>();
    const print = (message: unknown) => {
      const values = privateValues(message);
      for (const value of values) told.add(value);
      // The same values again as the code of a `LOCAL_MAIL_SYNC` line, so a reader that goes by
      // that prefix meets them too.
      const codes = values.map(value => `LOCAL_MAIL_SYNC event=accounts code=${value}`);
      const lines = [JSON.stringify(message), inspect(message, { depth: 9 }), ...values, ...codes];
      const text = Buffer.from(`${lines.join('\n')}\nLOCAL_MAIL_SYNC event=round outcome=ok\n`);
      // Two chunks cut the text in mid-line, so a listener must join them itself. An odd length
      // loses nothing: for 101 bytes, 50.5 is cut down to 50 in both calls.
      const half = text.length / 2;
      for (const stream of ['stdout', 'stderr'] as const) {
        for (const chunk of [text.subarray(0, half), text.subarray(half)]) {
          output.tell(stream, chunk);
        }
      }
    };
    return {
      get pid() {
        return handle.pid;
      },
      send(message) {
        print(message);
        return handle.send(message);
      },
      // Printing happens once for each registered listener, and before that listener hears the
      // message.
      onMessage: listener =>
        handle.onMessage(message => {
          print(message);
          listener(message);
        }),
      onExit: handle.onExit,
      onOutput(listener) {
        output.add(listener);
        handle.onOutput(listener);
      },
      kill: handle.kill,
    };
  }
  return { told, launcher: Object.freeze<ProcessLauncher>({ kind: inner.kind, launch }) };
}

const PRIVATE = ['accessToken', 'accountId', 'address', 'displayName', 'directoryId'];

/**
 * Walks nested records and arrays and keeps strings by field name: `{ accounts: [{ address: 'x',
 * port: 1 }] }` gives `['x']`. A bare string inside an array has no name and is left out.
 */
function privateValues(message: unknown): string[] {
  if (!isRecord(message)) return [];
  return Object.entries(message).flatMap(([name, value]) => {
    if (typeof value === 'string') return PRIVATE.includes(name) ? [value] : [];
    return Array.isArray(value) ? value.flatMap(privateValues) : privateValues(value);
  });
}
