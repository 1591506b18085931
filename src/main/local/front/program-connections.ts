import {
  type ProgramAnswer,
  ProgramConnection,
  type ProgramRequest,
} from './program-connection.ts';

export type ProgramConnections = ReturnType<typeof programConnections>;

const MOST_CONNECTIONS = 256;

interface Exchange {
  readonly request: ProgramRequest;
  readonly answer: ProgramAnswer;
  connection: ProgramConnection | null;
}

/** The kept connections to one program; a free one goes after `idleMs` without use. */
export function programConnections(port: number, idleMs: number) {
  const all = new Set<ProgramConnection>();
  const free: ProgramConnection[] = [];
  const waiting = new Set<Exchange>();
  let closed = false;

  const owner = {
    freed(connection: ProgramConnection) {
      free.push(connection);
      serveNext();
    },
    gone(connection: ProgramConnection) {
      all.delete(connection);
      const at = free.indexOf(connection);
      if (at >= 0) free.splice(at, 1);
      serveNext();
    },
  };

  function serveNext() {
    const [next] = waiting;
    if (next === undefined || closed) return;
    const connection = takeConnection();
    if (connection === undefined) return;
    waiting.delete(next);
    next.connection = connection;
    connection.send(next.request, next.answer);
  }

  /** The one used last, so that those not needed fall idle and go. */
  function takeConnection(): ProgramConnection | undefined {
    const kept = free.pop();
    if (kept !== undefined || all.size >= MOST_CONNECTIONS) return kept;
    const connection = new ProgramConnection(port, idleMs, owner);
    all.add(connection);
    return connection;
  }

  return Object.freeze({
    /** Sends the request as soon as a connection is free; answers how to give it up. */
    ask(request: ProgramRequest, answer: ProgramAnswer) {
      const exchange: Exchange = { request, answer, connection: null };
      waiting.add(exchange);
      serveNext();
      return () => {
        waiting.delete(exchange);
        exchange.connection?.abandon(answer);
      };
    },
    /** Final. Cuts every connection: what was asked and not yet answered has failed. */
    close() {
      closed = true;
      for (const connection of all) connection.cut();
      for (const { answer } of waiting) answer.failed();
      waiting.clear();
    },
  });
}
