/*
 * Checks on Linux that the measured memory includes grandchildren: this process starts a child,
 * which starts the process that holds 200 MiB.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { expect, onTestFinished, test } from 'vitest';
import { memory } from '../../src/platform/memory.ts';

test.runIf(process.platform === 'linux')(
  'the memory of the program is also that of what its programs have started',
  async () => {
    // Filling with 1 touches every page, so that the 200 << 20 bytes really are resident.
    const held =
      "const held = Buffer.alloc(200 << 20, 1); console.log('there'); setInterval(() => held, 1000)";
    const start = `require('child_process').spawn(process.execPath, ['-e', ${JSON.stringify(held)}], { stdio: ['pipe', 'inherit', 'inherit'] })`;
    const child = spawn(process.execPath, ['-e', start], {
      detached: true,
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    // The negative number kills the whole group that `detached` created, and so the grandchild
    // too.
    onTestFinished(() => void process.kill(-Number(child.pid), 'SIGKILL'));
    await once(child.stdout, 'data');
    expect((await memory.ofProgram()) - process.memoryUsage.rss()).toBeGreaterThan(200 << 20);
    const { total, free } = memory.ofComputer();
    expect(free / total).toBeLessThan(1);
  },
);
