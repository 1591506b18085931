import type { Socket } from 'node:net';

/** Passes on every byte both ways until either side is over. */
export function joinSockets(one: Socket, other: Socket): void {
  passOn(one, other);
  passOn(other, one);
}

/** Copies one way, and ends the other side when this one is over, its last bytes delivered. */
function passOn(from: Socket, to: Socket): void {
  from.setTimeout(0);
  from.setKeepAlive(true);
  from.pipe(to);
  from.on('error', () => to.destroy());
  from.on('close', () => to.destroySoon());
}
