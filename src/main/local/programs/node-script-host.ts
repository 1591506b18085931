import { fork } from 'node:child_process';
import type { ScriptHostChild, StartScriptHost } from './child-process-launcher.ts';
import { SPAWN_FAILED } from './process-launcher.ts';

/** Starts a local program on the Node that runs this side. */
export const startNodeScriptHost: StartScriptHost = (
  { entry, args, env, cwd, serviceName },
  events,
): ScriptHostChild => {
  const child = fork(entry, [...args], {
    env,
    cwd,
    // Nothing of this process's own options, such as a debugger's port, passes to the child.
    execArgv: [`--title=${serviceName}`],
    // A Ctrl+C in the terminal is for this process, which then stops the programs in their order.
    detached: process.platform !== 'win32',
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
  });
  child.on('message', message => events.message(message));
  child.on('exit', code => events.exit({ code, signal: null }));
  child.on('error', () => {
    // A child without a process id never ran, and no exit will follow.
    if (child.pid === undefined) events.exit({ code: null, signal: SPAWN_FAILED });
  });
  child.stdout?.on('data', (chunk: Buffer) => events.output('stdout', chunk));
  child.stderr?.on('data', (chunk: Buffer) => events.output('stderr', chunk));
  return {
    get pid() {
      return child.pid;
    },
    post(message) {
      if (!child.connected) throw new Error('The port is closed.');
      // A message lost on its way shows as the child's exit or as a missing answer.
      child.send(message as object, () => {});
    },
    terminate() {
      child.kill();
    },
  };
};
