/*
 * Makes one workspace after the other, from small to large, measures the program's work and then
 * the engine's in each, and prints everything as one table at the end. The names of the workspaces
 * become the folder names and the column headings.
 */
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Cost, printCosts } from './workspace/costs.ts';
import { engineCosts } from './workspace/engine-costs.ts';
import { makeWorkspace } from './workspace/made-workspace.ts';
import { programCosts } from './workspace/program-costs.ts';

/** What the program asks of the computer as the workspace grows. */
const WORKSPACES = {
  small: { notes: 100, files: 20, fileBytes: 20_000 },
  'many small files': { notes: 200_000, files: 50_000, fileBytes: 20_000 },
  'large files': { notes: 100, files: 2, fileBytes: 512 * 1024 * 1024 },
} as const;

const measured: Record<string, readonly Cost[]> = {};
for (const [name, size] of Object.entries(WORKSPACES)) {
  const folder = join(tmpdir(), name);
  const workspace = await makeWorkspace(folder, size);
  // The program's costs are awaited before the engine's begin, so neither is measured while the
  // other uses the disk.
  measured[name] = [...(await programCosts(workspace)), ...(await engineCosts(workspace))];
  // The next one needs its room.
  await rm(folder, { recursive: true });
}
printCosts(measured);
