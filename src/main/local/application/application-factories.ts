import { randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { SECRET_BYTES } from '../../../shared/contracts/local-constants.ts';
import { createWorkspaceAccess } from '../access/workspace-access.ts';
import type {
  LocalVimraAccountClient,
  VimraAccountClientOptions,
} from '../account/account-client.ts';
import {
  createLocalWorkspaceBackups,
  finishInterruptedWorkspaceRestore,
} from '../backup/workspace-backup.ts';
import { documentsStore } from '../documents/documents-record.ts';
import { workerEngine } from '../engine/engine-facade.ts';
import { watchWindowPauses } from '../engine/window-pauses.ts';
import { createMailAfterSignIn } from '../mail/mail-after-sign-in.ts';
import { LocalAccountChannel } from '../programs/account-channel.ts';
import {
  LocalSupervisor,
  type LocalSupervisorOptions,
} from '../programs/supervisor/local-supervisor.ts';
import { applyLocalSessionPolicy, localAddressProxyDecision } from '../session/session-policy.ts';
import { openInstallationVault } from '../vault/installation/open-vault.ts';
import { inspectInstallationVault, recoverWithKey } from '../vault/installation/recover-vault.ts';
import { localPinStore } from '../vault/unlock/pin-store.ts';
import type { DocumentsStore } from './documents-flow.ts';
import { REMOVAL_WORK, type RemovalWork } from './removal/removal-ports.ts';

/** Everything the application builds; a test replaces what it wants to fake. */
export interface ApplicationFactories {
  readonly openVault: typeof openInstallationVault;
  readonly inspectVault: typeof inspectInstallationVault;
  readonly recoverVault: typeof recoverWithKey;
  readonly documentsStore: DocumentsStore;
  readonly proxyDecision: typeof localAddressProxyDecision;
  readonly applySessionPolicy: typeof applyLocalSessionPolicy;
  readonly finishRestore: typeof finishInterruptedWorkspaceRestore;
  readonly createPinStore: typeof localPinStore;
  readonly createAccountClient: (options: VimraAccountClientOptions) => LocalVimraAccountClient;
  readonly createChannel: () => LocalAccountChannel;
  readonly createAccess: typeof createWorkspaceAccess;
  readonly createSupervisor: (options: LocalSupervisorOptions) => LocalSupervisor;
  readonly createBackups: typeof createLocalWorkspaceBackups;
  readonly randomSecret: () => Uint8Array;
  readonly makeFolder: (folder: string) => Promise<unknown>;
  readonly createMailAfterSignIn: typeof createMailAfterSignIn;
  readonly exists: (path: string) => boolean;
  readonly removal: RemovalWork;
  readonly workerEngine: typeof workerEngine;
  readonly watchPauses: () => ReturnType<typeof watchWindowPauses>;
}

export const DEFAULT_FACTORIES: Omit<ApplicationFactories, 'createAccountClient'> = Object.freeze({
  openVault: openInstallationVault,
  inspectVault: inspectInstallationVault,
  recoverVault: recoverWithKey,
  documentsStore,
  proxyDecision: localAddressProxyDecision,
  applySessionPolicy: applyLocalSessionPolicy,
  finishRestore: finishInterruptedWorkspaceRestore,
  createPinStore: localPinStore,
  createChannel: () => new LocalAccountChannel(),
  createAccess: createWorkspaceAccess,
  createSupervisor: (options: LocalSupervisorOptions) => new LocalSupervisor(options),
  createBackups: createLocalWorkspaceBackups,
  randomSecret: () => randomBytes(SECRET_BYTES),
  makeFolder: (folder: string) => mkdir(folder, { recursive: true, mode: 0o700 }),
  createMailAfterSignIn,
  exists: existsSync,
  removal: REMOVAL_WORK,
  workerEngine,
  watchPauses: () => watchWindowPauses(),
});
