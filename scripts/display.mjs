import { execFileSync, spawn } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { closeSync, mkdtempSync, openSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { bound, ROOT } from './run.mjs';

const MOST_LEAVING_MS = 3000;

/**
 * A screen in memory with a window manager; both end with the process that asked for them. Only this
 * person's programs see it and type there.
 */
export async function startVirtualDisplay(size = '1400x900') {
  const password = randomBytes(16).toString('hex');
  const held = holdPassword(password);
  // The server picks a free number itself, so displays started side by side never collide.
  const options = [
    ...['-auth', '/dev/fd/3'],
    '-terminate',
    '-displayfd',
    '1',
    '-screen',
    '0',
    `${size}x24`,
    '-nolisten',
    'tcp',
    // Only programs type there: on a busy computer a key would seem held, and come many times.
    '-r',
  ];
  const server = spawnBound('Xvfb', options, undefined, held);
  closeSync(held);
  const name = `:${await firstLine(server, 'the virtual display')}`;
  writePassword(name, password);
  const manager = spawnBound('openbox', ['--startup', 'echo ready'], name);
  await firstLine(manager, 'the window manager');
  const clients = [manager];
  return Object.freeze({
    name,
    /** Keeps a file showing what is on the screen, renewed each second. */
    keepPicture(file) {
      const script = join(ROOT, 'scripts/screen-picture.py');
      clients.push(spawnBound('xcompmgr', [], name));
      clients.push(spawnBound('/usr/bin/python3', [script, file], name));
    },
    /** The server ends by itself once the last window has left it in order. */
    async stop() {
      if (server.exitCode !== null || server.signalCode !== null) return;
      const ended = once(server, 'exit');
      for (const client of clients) client.kill();
      // It can miss a signal that comes just as it begins to wait.
      const timer = setInterval(() => server.kill(), MOST_LEAVING_MS);
      await ended;
      clearInterval(timer);
    },
  });
}

/** For the server, which reads it again and again: open, but no longer in any folder. */
function holdPassword(password) {
  const folder = mkdtempSync(join(tmpdir(), 'kelvora-display-'));
  const file = join(folder, 'password');
  // The server looks at no number.
  writePassword(':0', password, '-f', file);
  const held = openSync(file);
  rmSync(folder, { recursive: true });
  return held;
}

/** Where the person's programs look for it, or in another file; never among arguments, which all can read. */
function writePassword(display, password, ...where) {
  execFileSync('xauth', where, { input: `add ${display} . ${password}\n`, stdio: 'pipe' });
}

/** An interrupt from the terminal passes it by: the programs on the display are still to end in order. */
function spawnBound(command, args, display, ...files) {
  return spawn(...bound(command, ...args), {
    stdio: ['ignore', 'pipe', 'ignore', ...files],
    detached: true,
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
