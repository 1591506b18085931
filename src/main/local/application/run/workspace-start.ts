import type { LocalAccessSnapshot } from '../../access/access-snapshot.ts';
import type { LocalWorkspaceAccess } from '../../access/workspace-access.ts';
import type { InstallationVault } from '../../vault/installation/open-vault.ts';
import type { ApplicationCore, Workspace } from '../application-core.ts';
import { makeAccess } from '../workspace/make-access.ts';
import { makeWorkspace, type WorkspaceMaking } from '../workspace/make-workspace.ts';
import type { RunningParts } from '../workspace/running-parts.ts';

interface WorkspaceStartPorts extends Pick<WorkspaceMaking, 'listen'> {
  readonly parts: RunningParts;
  readonly accessMade: (access: LocalWorkspaceAccess) => void;
  readonly accessChanged: (snapshot: LocalAccessSnapshot) => void;
}

export type WorkspaceStart = ReturnType<typeof workspaceStart>;

/** Starts what lives with the open vault: the programs, then the account, the lock and the parts. */
export function workspaceStart(core: ApplicationCore, ports: WorkspaceStartPorts) {
  const { store, made, goOn, log } = core;
  const { parts, listen } = ports;

  function makeOnce(vault: InstallationVault, requestSecret: Uint8Array): Workspace {
    if (made.workspace) return made.workspace;
    made.workspace = makeWorkspace(core, { vault, requestSecret, listen });
    if (vault.created) void parts.collectFirstRunNotices(made.workspace.parts);
    return made.workspace;
  }

  /** True once all programs run. */
  async function startPrograms({ processes }: Workspace): Promise<boolean> {
    store.set({ phase: 'workspace' });
    const phase = await processes.start();
    log(`processes: ${phase}`);
    return phase === 'running';
  }

  async function startOverPrograms({ client }: Workspace): Promise<void> {
    goOn();
    const { code } = await client.start();
    goOn();
    if (code) log(`account client: ${code}`);
    made.access ??= openAccess();
    const started = await made.access.start();
    // Where it stands shows by itself; a refusal here was no answer to anything the person did.
    ports.accessChanged(started.snapshot);
    if (!started.ok) log(`access start: ${started.code}`);
    await parts.start();
  }

  function openAccess() {
    const access = makeAccess(core, ports.accessChanged);
    ports.accessMade(access);
    return access;
  }

  return Object.freeze({
    async start(vault: InstallationVault, requestSecret: Uint8Array) {
      const workspace = makeOnce(vault, requestSecret);
      if (await startPrograms(workspace)) await startOverPrograms(workspace);
    },
    /** Starts the programs anew; what already stood over them goes on where it was. */
    async restart(workspace: Workspace) {
      store.set({ busy: true });
      await workspace.processes.stop().catch(() => {});
      store.set({ busy: false });
      const running = await startPrograms(workspace);
      if (running && !made.access) await startOverPrograms(workspace);
    },
  });
}
