import type { LocalAccessSnapshot } from '../access/access-snapshot.ts';
import type { LocalAccessState } from '../access/access-states.ts';
import type { NewRecoveryKey } from '../vault/installation/installation-vault.ts';
import { recoverWithKey } from '../vault/installation/recover-vault.ts';
import { localPinStore } from '../vault/unlock/pin-store.ts';
import { type ApplicationCore, codeOf } from './application-core.ts';

export type RecoveryKeyFlow = ReturnType<typeof createRecoveryKeyFlow>;

/** There is a workspace to protect, and whoever looks on need not be its person. */
const CLOSED_STATES: readonly LocalAccessState[] = ['locked', 'pin-setup', 'pin-unreadable'];

/**
 * Shows the recovery key until the person has written it down, and takes it where the installation's
 * own key is lost. Whoever only starts the program must not see a key that opens a workspace: it
 * shows for a new installation, on a first run, as long as no PIN tells of an earlier one, and in
 * the open workspace.
 */
export function createRecoveryKeyFlow(core: ApplicationCore, startAgain: () => Promise<void>) {
  const { options, store, made, stopping, log } = core;
  let making = false;
  let replacesRecoveryKey = false;

  function keep(key: NewRecoveryKey) {
    made.pendingKey = key;
    made.recoveryKeyMadeThisRun = true;
  }

  function show() {
    const recoveryKey = made.pendingKey?.recoveryKey;
    if (recoveryKey === undefined || store.current().recoveryKey === recoveryKey) return;
    log('a recovery key is shown');
    store.set({ recoveryKey, replacesRecoveryKey });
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
    if (!(await done(() => installation.acknowledgeRecoveryKey(recordId)))) return;
    made.pendingKey = null;
    log('the recovery key was confirmed');
    store.set({ busy: false, recoveryKey: null });
  }

  async function recoverInstallation(typed: string): Promise<void> {
    const { phase, busy } = store.current();
    if (phase !== 'recover-key' || busy) return;
    const { keyStore, platform } = options;
    const { vault: directory, unlock } = core.folders;
    const { now } = core.clock;
    const recovered = await done(async () => {
      const owner = await recoverWithKey({
        directory,
        keyStore,
        recoveryKey: typed,
        now,
        platform,
      });
      const pins = localPinStore({ directory: unlock, keyStore, now, platform, ...owner });
      // Where the PIN is lost too, the key would be asked for again.
      await pins.keepRecoveryProof().catch(() => {});
    });
    if (!recovered) return;
    log('the installation key was recovered');
    store.set({ busy: false });
    await startAgain();
  }

  return Object.freeze({
    operations: Object.freeze({
      acknowledgeRecoveryKey,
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
      if (making || vault.status().recovery === 'confirmed') return;
      making = true;
      try {
        // Without its database a workspace looks like a first run, and the database may come back.
        if (state === 'first-run' && (await pinIsSet())) return;
        replacesRecoveryKey = vault.status().recovery !== 'none';
        const key = await vault.createRecoveryKey();
        if (stopping()) return;
        keep(key);
        // A lock may have come meanwhile: then the key waits for the next unlock.
        if (mayShow()) show();
      } catch (error) {
        log(`no recovery key could be made: ${codeOf(error)}`);
      } finally {
        making = false;
      }
    },
  });
}
