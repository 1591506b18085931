import type { LocalAccessSnapshot } from '../access/access-snapshot.ts';
import type { NewRecoveryKey } from '../vault/installation/installation-vault.ts';
import { type ApplicationCore, codeOf } from './application-core.ts';

export type RecoveryKeyCard = ReturnType<typeof createRecoveryKeyCard>;

/**
 * Shows the recovery key until the person has written it down. Whoever only starts the program must
 * not see a key that opens a workspace: it shows for a new installation, on a first run, where there
 * is nothing to protect yet, and in the open workspace.
 */
export function createRecoveryKeyCard(core: ApplicationCore) {
  const { store, made, log } = core;
  let making = false;

  function wait(key: NewRecoveryKey) {
    made.pendingKey = key;
    made.recoveryKeyMadeThisRun = true;
    log('a recovery key is shown');
    show();
  }

  function show() {
    const recoveryKey = made.pendingKey?.recoveryKey ?? null;
    if (store.current().recoveryKey !== recoveryKey) store.set({ recoveryKey });
  }

  const mayShow = () => {
    const state = made.access?.snapshot().state;
    return state === 'first-run' || state === 'unlocked';
  };

  return Object.freeze({
    /** The key that the vault made while it was created in this run. */
    showNew(): void {
      const key = made.installation?.takeNewRecoveryKey();
      if (key) wait(key);
    },

    async follow({ state }: LocalAccessSnapshot): Promise<void> {
      const vault = made.installation;
      if (!vault) return;
      if (state === 'locked' || state === 'pin-setup' || state === 'pin-unreadable') {
        if (store.current().recoveryKey !== null) store.set({ recoveryKey: null });
        return;
      }
      if (!mayShow()) return;
      if (made.pendingKey) {
        show();
        return;
      }
      if (making || vault.status().recovery === 'confirmed') return;
      making = true;
      try {
        const key = await vault.createRecoveryKey();
        // A lock may have come meanwhile: then the key waits for the next unlock.
        if (mayShow()) wait(key);
        else made.pendingKey = key;
      } catch (error) {
        log(`no recovery key could be made: ${codeOf(error)}`);
      } finally {
        making = false;
      }
    },

    async acknowledge(): Promise<void> {
      const { installation, pendingKey } = made;
      if (!installation || !pendingKey || store.current().recoveryKey === null) return;
      store.set({ busy: true, lastError: null });
      try {
        await installation.acknowledgeRecoveryKey(pendingKey.recordId);
      } catch (error) {
        store.set({ busy: false, lastError: Object.freeze({ code: codeOf(error) }) });
        return;
      }
      made.pendingKey = null;
      log('the recovery key was confirmed');
      store.set({ busy: false, recoveryKey: null });
    },
  });
}
