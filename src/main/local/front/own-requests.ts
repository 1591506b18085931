import { LOCAL_HOST } from '../../../shared/contracts/local-constants.ts';
import type { RawHeaders } from '../../../shared/raw-headers.ts';
import { upstreamRequestHeaders } from './front-headers.ts';
import type { FrontProgram } from './front-programs.ts';
import type { ProgramConnection } from './program-connection.ts';

export interface OwnRequest {
  readonly target: string;
  readonly headers: RawHeaders;
  /** Ends the answer's body too. */
  readonly signal?: AbortSignal | undefined;
}

export interface FetchedAnswer {
  readonly status: number;
  readonly headers: RawHeaders;
  /** Read once. Each piece stands in memory that later ones use again; fails when not all comes. */
  readonly body: AsyncIterable<Buffer>;
  /** Nobody reads the rest. */
  cancel(): void;
}

/** So many pieces may wait for their reader before the program is held back. */
const MOST_WAITING = 16;
const LEAST_REUSED = 64 * 1024;

/**
 * What the main side itself fetches from a program. It shows no secret and speaks no TLS, which keep
 * others of this computer out: here it would talk to itself, at half the speed.
 */
export function ownRequests() {
  const underWay = new Set<(reason: Error) => void>();
  return Object.freeze({
    fetch(
      { hopValue, connections }: FrontProgram,
      { target, headers, signal }: OwnRequest,
    ): Promise<FetchedAnswer> {
      return new Promise((resolve, reject) => {
        let program: ProgramConnection | null = null;
        const pieces = waitingPieces(() => program?.resume());
        const cut = (reason: Error) => {
          abandon();
          over();
          pieces.fail(reason);
          reject(reason);
        };
        const cancel = () => cut(new Error('Nobody waits for the answer.'));
        const over = () => {
          underWay.delete(cut);
          signal?.removeEventListener('abort', cancel);
        };
        underWay.add(cut);
        signal?.addEventListener('abort', cancel);

        const sent = upstreamRequestHeaders(['Host', LOCAL_HOST, ...headers], {
          upgrade: false,
          hopValue,
        });
        const abandon = connections.ask(
          { method: 'GET', target, headers: sent, body: 'none' },
          {
            memory: pieces.memory,
            sending(connection) {
              program = connection;
            },
            drained() {},
            head: ({ status, headers }) =>
              resolve({ status, headers, body: pieces.read(), cancel }),
            data(bytes) {
              if (pieces.add(bytes) >= MOST_WAITING) program?.pause();
            },
            end() {
              program = null;
              over();
              pieces.end();
            },
            failed: () => cut(new Error('The program did not answer whole.')),
          },
        );
        if (signal?.aborted) cancel();
      });
    },
    cutAll() {
      for (const cut of underWay) cut(new Error('The workspace is locked.'));
    },
  });
}

/** Fresh memory for every piece of a long answer would cost more than all the rest of its way. */
function waitingPieces(wantsMore: () => void) {
  const waiting: Buffer[] = [];
  const free: Buffer[] = [];
  let ended: 'whole' | Error | null = null;
  let wake = () => {};

  function settle(how: 'whole' | Error) {
    ended ??= how;
    wake();
  }

  /** Several pieces may stand in one memory, and a small one may be the runtime's own, for all. */
  function release({ buffer }: Buffer) {
    const isOurs = buffer.byteLength >= LEAST_REUSED && waiting[0]?.buffer !== buffer;
    if (isOurs) free.push(Buffer.from(buffer));
  }

  return {
    memory: () => free.pop(),
    add(bytes: Buffer): number {
      waiting.push(bytes);
      wake();
      return waiting.length;
    },
    end: () => settle('whole'),
    fail(reason: Error) {
      if (ended === null) waiting.length = 0;
      settle(reason);
    },
    async *read() {
      for (;;) {
        const piece = waiting.shift();
        if (piece) {
          yield piece;
          release(piece);
          if (waiting.length < MOST_WAITING / 2) wantsMore();
        } else if (ended === 'whole') return;
        else if (ended) throw ended;
        else {
          await new Promise<void>(resolve => {
            wake = resolve;
          });
        }
      }
    },
  };
}
