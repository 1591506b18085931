import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { onTestFinished } from 'vitest';

/** The colours that a point of the screen takes from now on, such as `#ff0000`, the oldest first. */
export function watchPoint(x: number, y: number): readonly string[] {
  const script = join(import.meta.dirname, 'watched-point.py');
  const watcher = spawn('/usr/bin/python3', [script, String(x), String(y)], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  onTestFinished(() => void watcher.kill());
  const colours: string[] = [];
  createInterface({ input: watcher.stdout }).on('line', colour => colours.push(colour));
  return colours;
}
