import { lstat, readdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { unlessMissing } from '../../../shared/atomic-file.ts';
import { safely, succeeds } from '../../../shared/guarded.ts';
import { isRealFolder, refuse, removableFolders } from './folder-guard.ts';
import type { ComputerPlaces } from './local-removal-places.ts';
import {
  consumeRemovalTicket,
  dropRemovalTicket,
  markRemovalUnderWay,
  REMOVAL_TICKET_FILE,
  readRemovalHandover,
} from './removal-ticket.ts';
import { removeTreeNoFollow } from './remove-tree.ts';

const REMOVAL_WAIT_MS = 60_000;
export const REMOVAL_EXIT = Object.freeze({ removed: 0, stillRunning: 3, refused: 4 });
/** How long a proof taken on the removal screen is good. */
export const REMOVAL_PROOF_MS = 60_000;
const INSTALLATION_SCOPE_FOLDERS = Object.freeze([
  'vault',
  'wc',
  'engine',
  'files',
  'account',
  'parts',
  'upgrade-backups',
  'backend',
]);
const POLL_MS = 250;

interface WorkspaceData {
  readonly profile: string;
  readonly places: ComputerPlaces;
  readonly appName: string;
  readonly runSecurity?: ((args: readonly string[]) => Promise<number>) | undefined;
}

interface StageOneInput extends Omit<WorkspaceData, 'runSecurity'> {
  readonly ports: {
    readonly removeThisComputer: () => Promise<unknown>;
    readonly stopProcesses: () => Promise<unknown>;
    readonly closeWindows: () => unknown;
    readonly runSecurity?: WorkspaceData['runSecurity'];
  };
}

/** In the running application: everything stops, then the keys go, then all they opened. */
export async function removeWorkspaceStageOne(input: StageOneInput): Promise<void> {
  const { ports, ...data } = input;
  removableFolders(input.profile, input.places);
  // The account may be out of reach, as the key store below: neither keeps the workspace here.
  await succeeds(ports.removeThisComputer());
  await ports.stopProcesses();
  await ports.closeWindows();
  await removeWorkspaceData({ ...data, runSecurity: ports.runSecurity });
}

/** Deletes the keys and all they opened; nothing of the workspace may be open any more. */
export async function removeWorkspaceData(input: WorkspaceData): Promise<void> {
  const { places, appName, runSecurity } = input;
  const { profile } = removableFolders(input.profile, places);
  const data = join(profile, 'local');
  // A crash from here on must not look like a workspace that lost its key.
  markRemovalUnderWay(profile, Date.now());
  await removeTreeNoFollow(join(data, 'vault'), profile);
  await removeTreeNoFollow(data, profile);
  if (places.platform === 'darwin' && runSecurity) {
    await succeeds(runSecurity(['delete-generic-password', '-s', `${appName} Safe Storage`]));
  }
}

/** In a process of its own: waits for the application's end, then deletes the whole profile. */
export async function finishWorkspaceRemoval(input: {
  readonly stdin: string;
  readonly profile: string;
  readonly places: ComputerPlaces;
  readonly now: () => number;
  readonly processAlive: (pid: number) => boolean;
  readonly sleep: (ms: number) => Promise<void>;
}): Promise<number> {
  const { now, processAlive, sleep } = input;
  const handover = readRemovalHandover(input.stdin);
  if (handover === null) return REMOVAL_EXIT.refused;
  const folders = safely(() => removableFolders(input.profile, input.places), null);
  if (folders === null) return REMOVAL_EXIT.refused;
  if (!consumeRemovalTicket(folders.profile, handover, now())) return REMOVAL_EXIT.refused;
  const began = now();
  while (processAlive(handover.pid)) {
    if (now() - began >= REMOVAL_WAIT_MS) return REMOVAL_EXIT.stillRunning;
    await sleep(POLL_MS);
  }
  try {
    await removeProfileMarkLast(folders.profile);
    if (folders.logs !== null) await removeTreeNoFollow(folders.logs, dirname(folders.logs));
  } catch {
    return REMOVAL_EXIT.refused;
  }
  return REMOVAL_EXIT.removed;
}

/** The mark goes last: while anything is left, a start still knows what happened here. */
async function removeProfileMarkLast(profile: string): Promise<void> {
  const names = (await readdir(profile)).filter(name => name !== REMOVAL_TICKET_FILE);
  // What can't be deleted, as a file that another program holds, keeps nothing else here.
  const ends = await Promise.allSettled(
    names.map(name => removeTreeNoFollow(join(profile, name), profile)),
  );
  if (ends.every(({ status }) => status === 'fulfilled')) {
    await removeTreeNoFollow(profile, dirname(profile));
  } else {
    refuse();
  }
}

/** Deletes an installation that never opened a workspace; settings and logs stay. */
export async function removeInstallationScope(
  profile: string,
  places: ComputerPlaces,
): Promise<void> {
  const folders = removableFolders(profile, places);
  const data = join(folders.profile, 'local');
  if (!(await unlessMissing(lstat(data), null))) return;
  if (!isRealFolder(data)) refuse();
  markRemovalUnderWay(folders.profile, Date.now());
  for (const name of INSTALLATION_SCOPE_FOLDERS) {
    const target = join(data, name);
    if (dirname(target) !== data || basename(target) !== name) refuse();
    await removeTreeNoFollow(target, data);
  }
  dropRemovalTicket(folders.profile);
}

/** Compares the word typed to confirm, however a keyboard or a clipboard wrote it. */
export function sameRemovalWord(typed: unknown, word: string): boolean {
  return (
    typeof typed === 'string' && plainWord(word) !== '' && plainWord(typed) === plainWord(word)
  );
}

function plainWord(text: string): string {
  return text
    .normalize('NFC')
    .replace(/\p{Cf}/gu, '')
    .trim()
    .toLocaleLowerCase();
}
