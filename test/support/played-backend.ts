/*
 * Joins a launched program's handle and its message port through two listener lists, one for each
 * direction, so that a test speaks as the program while the channel holds the handle.
 */
import type { ParentPort } from '../../programs/shared/parent-port.ts';
import type { ConnectionChannel } from '../../src/main/local/connections/connection-channel.ts';
import { exitLatch } from '../../src/main/local/programs/child-process-launcher.ts';
import type { ProcessHandle } from '../../src/main/local/programs/process-launcher.ts';
import { listenerList } from '../../src/shared/listeners.ts';

/** A backend program that was launched through the channel, and its message port. */
export function playedBackend(channel: Pick<ConnectionChannel, 'wrap'>) {
  const toProgram = listenerList<[unknown]>();
  const toMain = listenerList<[unknown]>();
  const latch = exitLatch();
  const handle: ProcessHandle = {
    pid: 1,
    send(message) {
      // Cloned as between processes: the receiver cannot alter the sender's object, and a value
      // that cannot be cloned throws here.
      toProgram.tell(structuredClone(message));
      return true;
    },
    onMessage: listener => void toMain.add(listener),
    onExit: latch.onExit,
    onOutput() {},
    kill() {},
  };
  const launch = () => handle;
  channel
    .wrap({ kind: 'played', launch })
    .launch({ name: 'backend', entry: '', args: [], env: {} });
  const port: ParentPort = {
    post: message => toMain.tell(structuredClone(message)),
    onMessage: toProgram.add,
    onGone: () => () => {},
  };
  const heard: unknown[] = [];
  port.onMessage(message => heard.push(message));
  // `kill` does nothing on this handle; the exit comes from here, with code 0 and no signal.
  return { port, heard, exit: () => latch.settle({ code: 0, signal: null }) };
}
