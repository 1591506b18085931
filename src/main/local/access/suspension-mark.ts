import type { AccessCore } from './access-core.ts';

/**
 * When this computer first found the bound account suspended. It survives restarts beside the PIN
 * and only widens what the account screens offer; it opens nothing.
 */
export interface SuspensionMark {
  read(): Promise<void>;
  /** The account client found the account suspended. */
  set(): void;
  /** The service issued a statement, so the account is active; within the caller's turn. */
  clear(): Promise<void>;
  /** The same for a caller outside the queue. */
  clearLater(): void;
  /** The last change that nobody waited for, so that a quit keeps it. */
  kept(): Promise<void>;
}

export function suspensionMark({
  options,
  memory,
  clock,
  tell,
  later,
}: AccessCore): SuspensionMark {
  const { pins } = options;
  let kept = Promise.resolve();

  async function become(seenAtMs: number | null) {
    memory.suspendedSeenAtMs = seenAtMs;
    tell();
    // A mark that could not be written is read as it stood at the next start.
    await pins.recordAccountStanding(seenAtMs).catch(() => {});
  }

  async function clear() {
    const wasNoted = memory.notices.delete('account-suspended');
    if (memory.suspendedSeenAtMs !== null) await become(null);
    else if (wasNoted) tell();
  }

  return Object.freeze({
    async read() {
      memory.suspendedSeenAtMs = await pins.accountStanding().catch(() => null);
      tell();
    },
    set() {
      kept = later(async () => {
        const { state, suspendedSeenAtMs } = memory;
        // The first run has no account of this workspace yet.
        if (state === 'first-run' || state === 'confirm-account') return;
        if (suspendedSeenAtMs === null) await become(clock.now());
      });
    },
    clear,
    clearLater() {
      kept = later(clear);
    },
    kept: () => kept,
  });
}
