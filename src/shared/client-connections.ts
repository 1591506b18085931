import type { Socket } from 'node:net';

export interface ClientConnections {
  admit(socket: Socket): void;
  /**
   * Shows the HTTP server, which reads the socket already, the first head that arrives, and the rest
   * only once that has passed the gate. It takes apart in one turn all that comes together, and a
   * stranger may send thousands of requests ahead.
   */
  holdBack(socket: Socket): void;
  /** A request of this client passed the gate: it is never let go to make room for another. */
  prove(port: number | undefined): void;
  cutAll(): void;
}

/**
 * The open connections to a server of ours. Of those that have not yet shown its secret only so many
 * are kept, the newest, so that a flood of strangers displaces nobody but strangers.
 */
export function clientConnections(maxUnproven: number, onLetGo: () => void): ClientConnections {
  const sockets = new Set<Socket>();
  /** By the client's port, which is its own among all on the loopback address. */
  const unproven = new Map<number, Socket>();

  return Object.freeze({
    admit(socket: Socket) {
      const { remotePort } = socket;
      sockets.add(socket);
      socket.once('close', () => {
        sockets.delete(socket);
        if (remotePort !== undefined && unproven.get(remotePort) === socket) {
          unproven.delete(remotePort);
        }
      });
      if (remotePort === undefined) return;
      unproven.delete(remotePort);
      unproven.set(remotePort, socket);
      for (const [port, oldest] of unproven) {
        if (unproven.size <= maxUnproven) break;
        unproven.delete(port);
        cut(oldest);
        onLetGo();
      }
    },
    holdBack(socket: Socket) {
      const [show] = socket.listeners('data') as ((bytes: Buffer) => void)[];
      if (show === undefined) throw new Error('The HTTP server does not read this connection.');
      const showHead = (bytes: Buffer) => {
        const end = bytes.indexOf(HEAD_END) + HEAD_END.length;
        if (end < HEAD_END.length) {
          show(bytes);
          return;
        }
        socket.off('data', showHead).on('data', show);
        show(bytes.subarray(0, end));
        const isStranger = socket.remotePort === undefined || unproven.has(socket.remotePort);
        if (isStranger || !socket.writable) socket.off('data', show);
        else if (end < bytes.length) socket.unshift(bytes.subarray(end));
      };
      socket.off('data', show).on('data', showHead);
    },
    prove(port: number | undefined) {
      if (port !== undefined) unproven.delete(port);
    },
    cutAll() {
      for (const socket of sockets) cut(socket);
    },
  });
}

const HEAD_END = '\r\n\r\n';

/** With a reset: what the system still holds for the other side does not go out either. */
export function cut(socket: Socket): void {
  socket.resetAndDestroy();
}
