import type { LockReason } from '../../../shared/contracts/account-messages.ts';
import { safely } from '../../../shared/guarded.ts';
import { type AccessCore, saysYes } from './access-core.ts';
import type { WorkspaceAccessOptions } from './access-ports.ts';

export const IDLE_CHECK_MS = 15_000;

/** Locks a workspace that nobody uses, and ends a proof after which no PIN was chosen in time. */
export function idleCheck(core: AccessCore, lock: (reason: LockReason) => void): () => void {
  const { options, memory, clock } = core;
  const { signals, idleLockWaits } = options;

  return () => {
    if (memory.stopped) return;
    const proof = memory.state === 'pin-setup' ? memory.proof : null;
    if (proof !== null && clock.now() >= proof.untilMs) {
      lock('proof-ended');
      return;
    }
    if (proof === null && !core.isOpen()) return;
    const limit = idleLimitSeconds(options);
    if (limit === null || signals === undefined) return;
    const idle = idleSeconds(options);
    if (idle < limit) return;
    const held = proof === null && saysYes(idleLockWaits && (() => idleLockWaits(idle, limit)));
    if (!held) lock('idle');
  };
}

export function idleSeconds({ signals }: WorkspaceAccessOptions): number {
  return safely(() => signals?.idleSeconds() ?? 0, 0);
}

/** The person's choice, read anew at every use; null: no idle lock. */
export function idleLimitSeconds({ idleLockMinutes }: WorkspaceAccessOptions): number | null {
  const minutes = safely(() => idleLockMinutes?.() ?? null, null);
  return minutes !== null && Number.isFinite(minutes) && minutes > 0 ? minutes * 60 : null;
}
