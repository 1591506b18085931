import { mkdtempSync } from 'node:fs';
import { join } from 'node:path';
import { safely } from '../../../shared/guarded.ts';
import { processAlive } from '../../../shared/process-alive.ts';
import { systemClock } from '../../../shared/timers.ts';
import { localApplicationProfile } from '../configuration/folders.ts';
import type { ComputerPlaces } from './local-removal-places.ts';
import { finishWorkspaceRemoval, REMOVAL_EXIT } from './local-workspace-removal.ts';
import { removeTreeNoFollow } from './remove-tree.ts';

const REMOVAL_HANDOVER_MAX_BYTES = 1024;
const REMOVAL_HANDOVER_WAIT_MS = 10_000;

/** The whole work of a process that was started to finish a removal. */
export async function beginRemovalFinishingMode(ports: {
  readonly places: ComputerPlaces;
  readonly temporaryRoot: string;
  /** The runtime must not write into the profile that is about to go. */
  readonly setUserData: (folder: string) => void;
  readonly readStdin: (limitBytes: number, waitMs: number) => Promise<string>;
  readonly exit: (code: number) => void;
  readonly processAlive?: ((pid: number) => boolean) | undefined;
}): Promise<number> {
  const { places, temporaryRoot } = ports;
  let folder: string | null = null;
  let code: number = REMOVAL_EXIT.refused;
  try {
    folder = mkdtempSync(join(temporaryRoot, 'kelvora-local-finish-'));
    ports.setUserData(folder);
    code = await finishWorkspaceRemoval({
      stdin: await ports.readStdin(REMOVAL_HANDOVER_MAX_BYTES, REMOVAL_HANDOVER_WAIT_MS),
      profile: localApplicationProfile(places).userData,
      places,
      now: Date.now,
      processAlive: ports.processAlive ?? processAlive,
      sleep: ms => new Promise(resolve => setTimeout(resolve, ms)),
    });
  } catch {
    // Refused, as it stands; the mark in the profile tells the next start.
  }
  if (folder !== null) await removeTreeNoFollow(folder, temporaryRoot).catch(() => {});
  ports.exit(code);
  return code;
}

/** Reads a short text to the stream's end; anything longer, later or broken is no text. */
export function readHandover(
  stream: NodeJS.ReadableStream,
  limitBytes = REMOVAL_HANDOVER_MAX_BYTES,
  waitMs = REMOVAL_HANDOVER_WAIT_MS,
): Promise<string> {
  return new Promise(resolve => {
    const chunks: Buffer[] = [];
    let size = 0;
    const take = (chunk: string | Buffer) => {
      const bytes = Buffer.from(chunk);
      size += bytes.length;
      if (size > limitBytes) finish('');
      else chunks.push(bytes);
    };
    const end = () => finish(Buffer.concat(chunks).toString('utf8'));
    const fail = () => finish('');
    const cancel = systemClock.after(waitMs, fail);
    stream.on('data', take).on('end', end).on('error', fail);

    function finish(text: string) {
      cancel();
      stream.off('data', take).off('end', end).off('error', fail);
      safely(() => stream.pause(), undefined);
      resolve(text);
    }
  });
}
