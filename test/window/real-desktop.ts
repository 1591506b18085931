import { execFileSync } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'esbuild';
import { afterAll, beforeAll } from 'vitest';
import { startVirtualDisplay } from '../../scripts/display.mjs';
import { createDesktop, type Desktop } from '../../src/platform/desktop.ts';
import { createNetwork, type NetworkPorts } from '../../src/platform/network/network.ts';
import type { PageOptions } from '../../src/platform/pages.ts';
import { createWindowHost, windowHostPrograms } from '../../src/platform/window-host.ts';
import { PRIVATE_SCHEMES } from '../../src/shared/contracts/private-schemes.ts';
import { type Clock, systemClock } from '../../src/shared/timers.ts';
import { ANYWHERE } from '../support/desktop.ts';
import { memoryKeyStore } from '../support/memory-key-store.ts';
import { processesBelow } from '../support/processes.ts';
import { SHIPPED } from '../support/shipped.ts';

export const HOST_FOLDER = join(SHIPPED, 'window-host');
export const WINDOW_HOST = windowHostPrograms(HOST_FOLDER);

/** A window host that behaves otherwise: the script is told where the true one lies. */
export function playedHost(script: string) {
  const [python, ...words] = WINDOW_HOST.command;
  return [python, ...words.slice(0, -1), '-c', script, HOST_FOLDER] as const;
}

interface RealDesktop {
  readonly desktop: Desktop;
  /** Path of a bridge script that exposes its whole way to the main side as `door`. */
  readonly bridgeScript: string;
  /** What the program wanted to end with. */
  readonly exits: readonly number[];
  /** As the program's own end does. */
  end(): void;
  /** Moves the pointer, clicks and types as a person does; answers what it was asked of the screen. */
  xdotool(...words: readonly (string | number)[]): string;
}

/** True windows on a display of their own, shared by the tests of one file; the `ways` are those of its network. */
export function realDesktop(
  prepare: (desktop: Desktop) => unknown = () => {},
  clock: Clock = systemClock,
  ways: Pick<NetworkPorts, 'resolve' | 'connectTo'> = {},
  command = WINDOW_HOST.command,
): RealDesktop {
  const folder = mkdtempSync(join(tmpdir(), 'real-desktop-'));
  const bridgeScript = join(folder, 'bridge.js');
  const exits: number[] = [];
  const host = createWindowHost({ ...WINDOW_HOST, command, clock });
  const made = createDesktop({
    host,
    facts: {
      name: 'Test',
      version: '1.2.3',
      packaged: false,
      resources: folder,
      schemes: PRIVATE_SCHEMES,
    },
    endProcess: code => exits.push(code),
    keyStore: memoryKeyStore(),
    network: createNetwork({ host, ...ways }),
  });
  const freely = <Made extends { readonly page?: PageOptions }>(options: Made) => ({
    ...options,
    page: { rule: ANYWHERE, ...options.page },
  });
  const { windows, views } = made;
  const desktop: Desktop = {
    ...made,
    windows: { ...windows, create: options => windows.create(freely(options)) },
    views: { create: page => views.create(freely({ page }).page) },
  };
  desktop.sessions.on('created', session => session.setPeerJudge(() => true));
  desktop.application.setFolder('userData', folder);
  desktop.application.on('all-windows-closed', () => {}); // Else the program would quit.
  let display: Awaited<ReturnType<typeof startVirtualDisplay>>;

  beforeAll(async () => {
    display = await startVirtualDisplay();
    process.env.DISPLAY = display.name;
    await build({
      stdin: {
        contents: `import { door } from './src/platform/bridge/door.ts'; door.expose('door', door);`,
        resolveDir: process.cwd(),
      },
      outfile: bridgeScript,
      bundle: true,
      target: 'chrome102',
    });
    await prepare(desktop);
    await desktop.application.whenReady();
  });
  afterAll(async () => {
    host.end();
    await display.stop();
    // Retried because the window host may still be writing its sessions into this folder.
    await rm(folder, { recursive: true, force: true, maxRetries: 9 });
  });

  return {
    desktop,
    bridgeScript,
    exits,
    end: host.end,
    xdotool(...words) {
      const answer = xdotool(words);
      if (words.includes('click') || words.includes('mousedown')) afterPresses();
      return answer;
    },
  };
}

/** Stopped, it does nothing more: no page can hold it up for longer. */
export function signalHost(signal: 'SIGSTOP' | 'SIGCONT') {
  for (const { pid } of processesBelow(process.pid, 'window-host/main.py')) {
    process.kill(pid, signal);
  }
}

const xdotool = (words: readonly (string | number)[]) =>
  execFileSync('xdotool', words.map(String), { encoding: 'utf8' });

let desktops = 1;

/**
 * Each press waits until the window manager has looked at it. Another that came meanwhile would be
 * taken where the pointer is by then. It does what it is asked in order, also to add a desktop.
 */
function afterPresses() {
  desktops = desktops === 1 ? 2 : 1;
  xdotool(['set_num_desktops', desktops]);
  while (Number(xdotool(['get_num_desktops'])) !== desktops);
}
