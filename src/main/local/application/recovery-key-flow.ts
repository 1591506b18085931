import { type Outcome, refused } from '../../../shared/coded-error.ts';
import type { LocalAccessSnapshot } from '../access/access-snapshot.ts';
import type { LocalAccessState } from '../access/access-states.ts';
import type { InstallationVault } from '../vault/installation/open-vault.ts';
import { recoverWithKey } from '../vault/installation/recover-vault.ts';
import type { NewRecoveryKey } from '../vault/installation/vault-recovery.ts';
import { type ApplicationCore, codeOf } from './application-core.ts';

export type RecoveryKeyFlow = ReturnType<typeof createRecoveryKeyFlow>;

/** There is a workspace to protect, and whoever looks on need not be its person. */
const CLOSED_STATES: readonly LocalAccessState[] = ['locked', 'pin-setup', 'pin-unreadable'];

/**
 * Shows the recovery key until the person has written it down, and takes it where the installation's
 * own key is lost. Whoever only starts the program must not see a key that opens a workspace: it
 * shows for a new installation, on a first run, as long as no PIN tells of an earlier one, and in
 * the open workspace. There the person may also ask for another one.
 */
export function createRecoveryKeyFlow(core: ApplicationCore, startAgain: () => Promise<void>) {
  const { options, store, made, stopping, log } = core;
  let making = false;
  let replacesRecoveryKey = false;

  /** Not any more once the confirmation of the next one was cut short, as by a full disk. */
  const isEarlierGood = () => made.installation?.status().recovery === 'confirmed';

  function keep(key: NewRecoveryKey) {
    made.pendingKey = key;
    made.recoveryKeyMadeThisRun = true;
  }

  async function make(vault: InstallationVault) {
    if (making || made.pendingKey) return;
    making = true;
    try {
      replacesRecoveryKey = vault.status().recovery !== 'none';
      const key = await vault.createRecoveryKey();
      if (stopping()) return;
      keep(key);
      // A lock may have come meanwhile: then the key waits for the next unlock.
      if (mayShow()) show();
    } finally {
      making = false;
    }
  }

  function show() {
    const recoveryKey = made.pendingKey?.recoveryKey;
    if (recoveryKey === undefined || store.current().recoveryKey === recoveryKey) return;
    log('a recovery key is shown');
    store.set({ recoveryKey, replacesRecoveryKey, mayKeepRecoveryKey: isEarlierGood() });
  }

  /** False from the first instant of a lock or of the stop. */
  function mayShow(): boolean {
    const { access } = made;
    if (!access || stopping()) return false;
    return access.snapshot().state === 'first-run' || access.unlockedEpoch() !== null;
  }

  async function pinIsSet(): Promise<boolean> {
    const found = await made.workspace?.pins.state().catch(() => 'unreadable');
    return found !== 'none';
  }

  /** Busy meanwhile; true when it was done, else the card says why not. */
  async function done(step: () => Promise<unknown>): Promise<boolean> {
    store.set({ busy: true, lastError: null });
    try {
      await step();
      return true;
    } catch (error) {
      store.set({ busy: false, lastError: Object.freeze({ code: codeOf(error) }) });
      return false;
    }
  }

  async function acknowledgeRecoveryKey(): Promise<void> {
    const { installation, pendingKey } = made;
    if (!installation || !pendingKey || store.current().recoveryKey === null) return;
    const { recordId } = pendingKey;
    if (!(await done(() => installation.acknowledgeRecoveryKey(recordId)))) {
      store.set({ mayKeepRecoveryKey: isEarlierGood() });
      return;
    }
    made.pendingKey = null;
    log('the recovery key was confirmed');
    store.set({ busy: false, recoveryKey: null });
  }

  /** For whoever has lost the one they confirmed; they have just typed the PIN. */
  async function renewRecoveryKey(): Promise<Outcome> {
    const vault = made.installation;
    if (!vault || !mayShow()) return refused('LOCAL_ACCESS_NOT_NOW');
    try {
      await make(vault);
      return { ok: true };
    } catch (error) {
      return refused(codeOf(error));
    }
  }

  /** For whoever has found the one that they confirmed before. */
  async function keepRecoveryKey() {
    const { recoveryKey, mayKeepRecoveryKey, busy } = store.current();
    if (recoveryKey === null || !mayKeepRecoveryKey || busy) return;
    // First, or they would be told that the other one was cut short.
    await made.installation?.keepRecoveryKey().catch(() => {});
    made.pendingKey = null;
    store.set({ recoveryKey: null, lastError: null });
  }

  async function recoverInstallation(typed: string): Promise<void> {
    const { phase, busy } = store.current();
    if (phase !== 'recover-key' || busy) return;
    const { keyStore, platform } = options;
    const { vault: directory } = core.folders;
    const { now, elapsed } = core.clock;
    const recover = () =>
      recoverWithKey({ directory, keyStore, recoveryKey: typed, now, platform });
    if (!(await done(recover))) return;
    made.recoveryKeyTypedAt = elapsed();
    log('the installation key was recovered');
    store.set({ busy: false });
    await startAgain();
  }

  return Object.freeze({
    operations: Object.freeze({
      acknowledgeRecoveryKey,
      renewRecoveryKey,
      keepRecoveryKey,
      recoverInstallation,
      recoveryKeyMadeInThisRun: () => made.recoveryKeyMadeThisRun,
    }),

    /** The key that the vault made while it was created in this run. */
    showNew(): void {
      const key = made.installation?.takeNewRecoveryKey();
      if (!key) return;
      keep(key);
      show();
    },

    async follow({ state }: LocalAccessSnapshot): Promise<void> {
      if (CLOSED_STATES.includes(state)) {
        if (store.current().recoveryKey !== null) store.set({ recoveryKey: null });
        return;
      }
      const vault = made.installation;
      if (!vault || !mayShow()) return;
      if (made.pendingKey) {
        show();
        return;
      }
      if (vault.status().recovery === 'confirmed') return;
      // Without its database a workspace looks like a first run, and the database may come back.
      if (state === 'first-run' && (await pinIsSet())) return;
      await make(vault).catch(error => log(`no recovery key could be made: ${codeOf(error)}`));
    },
  });
}
