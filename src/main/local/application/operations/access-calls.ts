import { type Outcome, refused } from '../../../../shared/coded-error.ts';
import type { LocalAccessOutcome, LocalAccessSnapshot } from '../../access/access-snapshot.ts';
import type { LocalWorkspaceAccess } from '../../access/workspace-access.ts';
import type { ApplicationCore } from '../application-core.ts';
import { problemOf } from '../state-store.ts';

const NOT_NOW = 'LOCAL_ACCESS_NOT_NOW';
const FAILED = 'LOCAL_ACCESS_FAILED';

type Call = (access: LocalWorkspaceAccess) => Promise<LocalAccessOutcome>;

export type AccessCalls = ReturnType<typeof accessCalls>;

/** Asks the workspace access for the windows: busy meanwhile, and its refusal shown after. */
export function accessCalls(
  { store, made }: ApplicationCore,
  onSnapshot: (snapshot: LocalAccessSnapshot) => void,
) {
  const fail = (code: string) => store.set({ busy: false, lastError: Object.freeze({ code }) });

  function afterAccess(outcome: LocalAccessOutcome): void {
    onSnapshot(outcome.snapshot);
    store.set({ busy: false, lastError: outcome.ok ? null : problemOf(outcome) });
  }

  /** True when the access did what was asked. */
  async function accessDid(call: Call): Promise<boolean> {
    const { access } = made;
    if (!access) {
      store.set({ lastError: Object.freeze({ code: NOT_NOW }) });
      return false;
    }
    store.set({ busy: true, lastError: null });
    try {
      const outcome = await call(access);
      afterAccess(outcome);
      return outcome.ok;
    } catch {
      fail(FAILED);
      return false;
    }
  }

  async function withAccess(call: Call): Promise<void> {
    await accessDid(call);
  }

  /** A lock shows at once: nobody waits for it on a busy card. */
  async function lockNow(): Promise<void> {
    const { access } = made;
    if (!access) return;
    try {
      const outcome = await access.lock('request');
      onSnapshot(outcome.snapshot);
      // The card may be busy with the next PIN already.
      store.set({ lastError: outcome.ok ? null : problemOf(outcome) });
    } catch {
      fail(FAILED);
    }
  }

  /** What the asking card tells by itself: the state says nothing of it. */
  async function ask(call: (access: LocalWorkspaceAccess) => Promise<Outcome>): Promise<Outcome> {
    const { access } = made;
    if (!access) return refused(NOT_NOW);
    return call(access).catch(() => refused(FAILED));
  }

  return Object.freeze({ afterAccess, accessDid, withAccess, lockNow, ask });
}
