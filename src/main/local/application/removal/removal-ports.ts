import type { Log } from '../../../../shared/guarded.ts';
import type { Clock } from '../../../../shared/timers.ts';
import type { LocalWorkspaceAccess } from '../../access/workspace-access.ts';
import type { LocalVimraAccountClient } from '../../account/account-client.ts';
import { removableFolders } from '../../removal/folder-guard.ts';
import type { ComputerPlaces } from '../../removal/local-removal-places.ts';
import {
  removeInstallationScope,
  removeWorkspaceData,
  removeWorkspaceStageOne,
} from '../../removal/local-workspace-removal.ts';
import {
  dropRemovalTicket,
  removalTicketLeft,
  writeRemovalTicket,
} from '../../removal/removal-ticket.ts';
import type { StateStore } from '../state-store.ts';

export const REMOVE_THIS_COMPUTER_WAIT_MS = 10_000;

/** What the process entry gives a removal; without it none is offered. */
export interface RemovalHooks {
  readonly places: ComputerPlaces;
  /** Names the key store's item on macOS. */
  readonly appName: string;
  /** Starts the second stage in a process of its own; true when it started. */
  readonly startFinishingMode: (handover: string) => boolean;
  readonly runSecurity?: ((args: readonly string[]) => Promise<number>) | undefined;
  /** Quits without the person's questions. */
  readonly quit: () => void;
}

/** The deletions themselves, replaced in tests. */
export const REMOVAL_WORK = Object.freeze({
  check: removableFolders,
  stageOne: removeWorkspaceStageOne,
  data: removeWorkspaceData,
  writeTicket: writeRemovalTicket,
  installationScope: removeInstallationScope,
  ticketLeft: removalTicketLeft,
  dropTicket: dropRemovalTicket,
});

export interface RemovalPorts {
  readonly store: StateStore;
  readonly hooks: RemovalHooks | null;
  readonly work: typeof REMOVAL_WORK;
  readonly profile: string;
  readonly access: () => LocalWorkspaceAccess | null;
  readonly client: () => Pick<LocalVimraAccountClient, 'current' | 'removeDevice'> | null;
  /** Null while no vault is open. */
  readonly recoveryConfirmed: () => boolean | null;
  readonly workspaceOpen: () => boolean;
  readonly closePageWindows: () => Promise<void>;
  readonly shutdown: () => Promise<void>;
  readonly startAgain: () => Promise<void>;
  readonly clock: Clock;
  readonly pid: number;
  /** The longest that the removal waits for the account service. */
  readonly removeThisComputerWaitMs: number;
  readonly log: Log;
}
