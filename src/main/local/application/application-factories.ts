/*
 * Gathers the functions by which the application makes its components and reaches the disk. The
 * application core lays the caller's factories over these defaults, so a replaced entry wins and
 * the others stay.
 */
import { existsSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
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
import {
  LocalSupervisor,
  type LocalSupervisorOptions,
} from '../programs/supervisor/local-supervisor.ts';
import { applyLocalSessionPolicy, localAddressProxyDecision } from '../session/session-policy.ts';
import { openInstallationVault } from '../vault/installation/open-vault.ts';
import { inspectInstallationVault } from '../vault/installation/recover-vault.ts';

/** What a test of the application replaces by something that it can watch. */
export const DEFAULT_FACTORIES = Object.freeze({
  openVault: openInstallationVault,
  inspectVault: inspectInstallationVault,
  documentsStore,
  proxyDecision: localAddressProxyDecision,
  applySessionPolicy: applyLocalSessionPolicy,
  finishRestore: finishInterruptedWorkspaceRestore,
  createAccess: createWorkspaceAccess,
  // A class cannot be called without new, so the arrow gives it the same shape as the other
  // entries.
  createSupervisor: (options: LocalSupervisorOptions) => new LocalSupervisor(options),
  createBackups: createLocalWorkspaceBackups,
  // A folder that already exists is no error, but keeps its mode; a new one opens to its owner
  // alone.
  makeFolder: (folder: string) => mkdir(folder, { recursive: true, mode: 0o700 }),
  exists: (path: string) => existsSync(path),
  workerEngine,
});

/**
 * The account client has no default: whoever starts the application must bring that factory.
 */
export type ApplicationFactories = typeof DEFAULT_FACTORIES & {
  readonly createAccountClient: (options: VimraAccountClientOptions) => LocalVimraAccountClient;
};
