import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { ROOT } from './run.mjs';

/** A screen in memory with a window manager; both end with the process that asked for them. */
export async function startVirtualDisplay(size = '1400x900') {
  // The server picks a free number itself, so displays started side by side never collide.
  const server = spawnBound('Xvfb', [
    '-displayfd',
    '1',
    '-screen',
    '0',
    `${size}x24`,
    '-nolisten',
    'tcp',
  ]);
  const name = `:${await firstLine(server, 'the virtual display')}`;
  const manager = spawnBound('openbox', ['--startup', 'echo ready'], name);
  await firstLine(manager, 'the window manager');
  return Object.freeze({
    name,
    /** Keeps a file showing what is on the screen, renewed each second. */
    keepPicture(file) {
      spawnBound('/usr/bin/python3', [join(ROOT, 'scripts/screen-picture.py'), file], name);
    },
    async stop() {
      const ended = once(server, 'exit');
      server.kill();
      await ended;
    },
  });
}

/** Ends with this process even when that is killed, so no display stays behind. */
function spawnBound(command, args, display) {
  return spawn('setpriv', ['--pdeathsig', 'TERM', command, ...args], {
    stdio: ['ignore', 'pipe', 'ignore'],
    env: display ? { ...process.env, DISPLAY: display } : process.env,
  });
}

function firstLine(child, what) {
  return new Promise((resolve, reject) => {
    child.once('error', reject);
    child.once('exit', code => reject(new Error(`${what} did not start (${code})`)));
    createInterface({ input: child.stdout }).once('line', resolve);
  });
}
