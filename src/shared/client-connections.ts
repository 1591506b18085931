import type { Socket } from 'node:net';

export type ClientConnections = ReturnType<typeof clientConnections>;

/**
 * The open connections to a server of ours. Of those that have not yet shown its secret only so many
 * are kept, the newest, so that a flood of strangers displaces nobody but strangers.
 */
export function clientConnections(maxUnproven: number, onLetGo: () => void) {
  const sockets = new Set<Socket>();
  const unproven = new Map<string, Socket>();

  return Object.freeze({
    admit(socket: Socket) {
      const client = clientOf(socket);
      sockets.add(socket);
      unproven.delete(client);
      unproven.set(client, socket);
      socket.once('close', () => {
        sockets.delete(socket);
        if (unproven.get(client) === socket) unproven.delete(client);
      });
      for (const [name, oldest] of unproven) {
        if (unproven.size <= maxUnproven) break;
        unproven.delete(name);
        cut(oldest);
        onLetGo();
      }
    },
    /**
     * Shows the HTTP server, which reads the socket already, the first head that arrives, and the rest
     * only once that has passed the gate. It takes apart in one turn all that comes together, and a
     * stranger may send thousands of requests ahead.
     */
    holdBack(socket: Socket) {
      const client = clientOf(socket);
      const [show] = socket.listeners('data') as ((bytes: Buffer) => void)[];
      if (show === undefined) throw new Error('The HTTP server does not read this connection.');
      let last = '';
      const showHead = (bytes: Buffer) => {
        const text = last + bytes.toString('latin1');
        const at = text.indexOf(HEAD_END);
        if (at < 0) {
          // The end may come in two pieces.
          last = text.slice(1 - HEAD_END.length);
          show(bytes);
          return;
        }
        const end = at + HEAD_END.length - last.length;
        socket.off('data', showHead).on('data', show);
        show(bytes.subarray(0, end));
        if (unproven.has(client) || !socket.writable) socket.off('data', show);
        else if (end < bytes.length) socket.unshift(bytes.subarray(end));
      };
      socket.off('data', show).on('data', showHead);
    },
    /** A request of this client passed the gate: it is never let go to make room for another. */
    prove(socket: Socket) {
      unproven.delete(clientOf(socket));
    },
    cutAll() {
      for (const socket of sockets) cut(socket);
    },
  });
}

const HEAD_END = '\r\n\r\n';

/** The same for a connection and for the encrypted one inside it. */
function clientOf({ remoteAddress, remotePort }: Socket): string {
  return `${remoteAddress}:${remotePort}`;
}

/** With a reset: what the system still holds for the other side does not go out either. */
export function cut(socket: Socket): void {
  socket.resetAndDestroy();
}
