import { addAbortSignal, Readable } from 'node:stream';
import { LOCAL_HOST } from '../../../shared/contracts/local-constants.ts';
import type { RawHeaders } from '../../../shared/raw-headers.ts';
import { upstreamRequestHeaders } from './front-headers.ts';
import type { FrontProgram } from './front-programs.ts';
import type { ProgramConnection } from './program-connection.ts';

export interface OwnRequest {
  readonly target: string;
  readonly headers: RawHeaders;
  readonly signal?: AbortSignal | undefined;
}

export interface FetchedAnswer {
  readonly status: number;
  readonly headers: RawHeaders;
  /** Fails when not all of it comes. Whoever does not read it to its end destroys it. */
  readonly body: Readable;
}

/** So many pieces may wait for their reader before the program is held back. */
const MOST_WAITING = 16;

/**
 * What the main side itself fetches from a program. It shows no secret and speaks no TLS, which keep
 * others of this computer out: here it would talk to itself, at half the speed.
 */
export function ownRequests() {
  const underWay = new Set<Readable>();
  return Object.freeze({
    fetch(
      { hopValue, connections }: FrontProgram,
      { target, headers, signal }: OwnRequest,
    ): Promise<FetchedAnswer> {
      return new Promise((resolve, reject) => {
        let program: ProgramConnection | null = null;
        let abandon = () => {};
        const body = new Readable({
          // Else those that wait would be joined, by copying them all.
          objectMode: true,
          highWaterMark: MOST_WAITING,
          read: () => program?.resume(),
          destroy(error, done) {
            underWay.delete(body);
            abandon();
            reject(error ?? new Error('Nobody waits for the answer.'));
            done(error);
          },
        });
        underWay.add(body);
        // Whoever does not read it has no use for its failure.
        body.on('error', () => {});
        if (signal) addAbortSignal(signal, body);
        const own = ['Host', LOCAL_HOST, ...headers];
        const sent = upstreamRequestHeaders(own, { upgrade: false, hopValue });
        abandon = connections.ask(
          { method: 'GET', target, headers: sent, body: 'none' },
          {
            sending(connection) {
              program = connection;
            },
            drained() {},
            head: ({ status, headers }) => resolve({ status, headers, body }),
            data(bytes) {
              if (!body.push(bytes)) program?.pause();
            },
            end() {
              program = null;
              body.push(null);
            },
            failed: () => void body.destroy(new Error('The program did not answer whole.')),
          },
        );
        if (body.destroyed) abandon();
      });
    },
    cutAll() {
      for (const body of underWay) body.destroy(new Error('The workspace is locked.'));
    },
  });
}
