import { execFile } from 'node:child_process';
import { open, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { median, msOf } from '../../measure.ts';

const run = promisify(execFile);

/** How long the disk takes to copy the folder for good. */
export async function copyMs(folder: string): Promise<number> {
  const copy = `${folder}.copy`;
  await settle(folder);
  try {
    return await msOf(async () => {
      await run('cp', ['--recursive', folder, copy]);
      await settle(copy);
    });
  } finally {
    await rm(copy, { recursive: true, force: true });
  }
}

/** How long the disk takes to keep so few bytes for good. */
export async function saveMs(folder: string, bytes: number): Promise<number> {
  const path = join(folder, 'saved');
  const file = await open(path, 'w');
  try {
    const times: number[] = [];
    for (let save = 0; save < 21; save += 1) {
      times.push(
        await msOf(async () => {
          await file.write(Buffer.alloc(bytes, save));
          await file.sync();
        }),
      );
    }
    return median(times);
  } finally {
    await file.close();
    await rm(path);
  }
}

/** Waits until the disk has all that was written, so that no measure pays for what came before. */
export async function settle(folder: string): Promise<void> {
  await run('sync', ['--file-system', folder]);
}
