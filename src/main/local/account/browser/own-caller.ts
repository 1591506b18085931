import { readFileSync } from 'node:fs';
import type { Socket } from 'node:net';
import { safely } from '../../../../shared/guarded.ts';

/**
 * Whether a caller from this computer is the person's own program. Others who use it can read in the
 * list of processes which return is awaited, and would bring one of their own account. Only Linux
 * tells whose a connection is.
 */
export function isOwnCaller({ remotePort, localPort }: Socket): boolean {
  if (process.platform !== 'linux') return true;
  const read = (name: string) => safely(() => readFileSync(`/proc/net/${name}`, 'latin1'), '');
  // A caller at the older address may stand in the list of the newer ones.
  const connections = read('tcp') + read('tcp6');
  if (connections === '') return true;
  const ends = `:${inHex(remotePort)} \\S+:${inHex(localPort)} `;
  const callers = [
    ...connections.matchAll(new RegExp(`${ends}(?:\\S+ +){4}(\\d+) +\\d+ (\\d+)`, 'g')),
  ];
  // Who has hung up has no socket any more, and passes for the user 0.
  const isOwn = ([, user, socket]: RegExpExecArray) =>
    Number(user) === process.geteuid?.() && socket !== '0';
  return callers.length > 0 && callers.every(isOwn);
}

const inHex = (port = 0) => port.toString(16).toUpperCase().padStart(4, '0');
