import { spawn } from 'node:child_process';

/** What starts this very program, before its own arguments. */
export type ProgramCommand = readonly [executable: string, ...beforeArguments: string[]];

const [, entry] = process.argv;
export const OWN_COMMAND: ProgramCommand = Object.freeze([
  process.execPath,
  ...process.execArgv,
  ...(entry === undefined ? [] : [entry]),
]);

/** Run by a process of its own: the new program must find the profile free. */
const START_AFTER = `
  const [pid, program, ...args] = process.argv.slice(1);
  const isAlive = () => { try { process.kill(Number(pid), 0); return true; } catch { return false; } };
  const start = () => {
    if (isAlive()) return setTimeout(start, 50);
    require('node:child_process').spawn(program, args, { detached: true, stdio: 'ignore' }).unref();
  };
  start();
`;

/** Starts this program again once this process has ended. */
export function startAfterEnd(args: readonly string[]): void {
  // Whoever started it with a channel runs more beside it, and starts it again with all of that.
  if (process.connected) {
    process.send?.({ startAgain: args });
    return;
  }
  const command = [...OWN_COMMAND, ...args];
  spawn(process.execPath, ['-e', START_AFTER, String(process.pid), ...command], {
    detached: true,
    stdio: 'ignore',
  }).unref();
}
