import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { basename, join } from 'node:path';
import { text } from 'node:stream/consumers';
import { build } from 'esbuild';
import { SHIPPED } from './shipped.ts';

/**
 * A program of a test, in a process of its own: it gets a folder and before which change of the disk
 * it is to die, and answers what it says in JSON; null when it died.
 */
export async function killable(program: string) {
  const outfile = join(SHIPPED, basename(program).replace(/ts$/, 'js'));
  await build({
    entryPoints: [program],
    ...{ outfile, bundle: true, platform: 'node', format: 'esm', packages: 'external' },
  });
  return async (folder: string, diesBefore = 0) => {
    const computer = spawn(process.execPath, [outfile, folder, String(diesBefore)], {
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    const [said] = await Promise.all([text(computer.stdout), once(computer, 'close')]);
    return said === '' ? null : JSON.parse(said);
  };
}
