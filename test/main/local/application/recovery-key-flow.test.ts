/*
 * Drives the recovery-key flow over a fake vault and a fake access whose answers are variables
 * held by `make`. A test moves the access with `become`, which also tells the flow, and then reads
 * the outcome from the store and from `core.made`, which the flow and the test share. Making a key
 * hangs until `keyIsWritten` is called, so a lock or a stop can be placed in the middle of it.
 */
import { describe, expect, it } from 'vitest';
import type { LocalAccessState } from '../../../../src/main/local/access/access-states.ts';
import type { LocalWorkspaceAccess } from '../../../../src/main/local/access/workspace-access.ts';
import {
  applicationCore,
  type Workspace,
} from '../../../../src/main/local/application/application-core.ts';
import { createRecoveryKeyFlow } from '../../../../src/main/local/application/recovery-key-flow.ts';
import type { InstallationVault } from '../../../../src/main/local/vault/installation/open-vault.ts';
import type { LocalPinStore } from '../../../../src/main/local/vault/unlock/pin-store.ts';
import { accessSnapshot } from '../../../support/application-state.ts';
import { settled } from '../../../support/manual-clock.ts';
import { applicationOptions } from './application-options.ts';

type PinState = Awaited<ReturnType<LocalPinStore['state']>>;

/** An installation from an earlier run. */
function make({
  pin = 'none',
  recovery = 'unconfirmed',
}: {
  pin?: PinState;
  recovery?: string;
} = {}) {
  let now: LocalAccessState = 'starting';
  let epoch: number | null = null;
  let stopped = false;
  // Does nothing until a key is being made, so `keyIsWritten` may also be called in states where
  // the flow makes none.
  let written = () => {};
  const core = applicationCore(applicationOptions(), () => stopped);
  const { made, store } = core;
  made.installation = {
    status: () => ({ recovery }),
    keepRecoveryKey: async () => {},
    async createRecoveryKey() {
      // Holds the new key back until the test calls `written`, which leaves the making open for as
      // long as the test needs.
      await new Promise<void>(resolve => {
        written = resolve;
      });
      return { recoveryKey: 'KEY', recordId: 'record' };
    },
    async acknowledgeRecoveryKey() {
      // The change comes before the throw and `status` reads the same variable, so after this
      // failure the vault reports "unconfirmed" even if it began as "confirmed".
      recovery = 'unconfirmed';
      throw new Error('half written');
    },
  } as unknown as InstallationVault;
  made.access = {
    snapshot: () => accessSnapshot({ state: now }),
    unlockedEpoch: () => epoch,
  } as unknown as LocalWorkspaceAccess;
  made.workspace = { pins: { state: async () => pin } } as unknown as Workspace;
  const card = createRecoveryKeyFlow(core, async () => {});
  const { acknowledgeRecoveryKey, renewRecoveryKey, keepRecoveryKey } = card.operations;

  return {
    made,
    acknowledgeRecoveryKey,
    renewRecoveryKey,
    keepRecoveryKey,
    // The state and the epoch change before the flow hears of them, so a flow that asks the access
    // again finds the same answer as in the snapshot. `follow` is not awaited, because a key begun
    // there can finish only after a later `keyIsWritten`.
    async become(state: LocalAccessState) {
      now = state;
      epoch = state === 'unlocked' ? 1 : null;
      void card.follow(accessSnapshot({ state }));
      await settled();
    },
    /** The lock has begun, and the access has not settled yet. */
    beginLock() {
      epoch = null;
    },
    stop() {
      stopped = true;
    },
    async keyIsWritten() {
      written();
      await settled();
    },
    shown: () => store.current().recoveryKey,
    replaces: () => store.current().replacesRecoveryKey === true,
  };
}

describe('a recovery key that nobody has confirmed', () => {
  it.each<[LocalAccessState, PinState, string | null]>([
    ['first-run', 'none', 'KEY'],
    ['first-run', 'set', null],
    ['first-run', 'unreadable', null],
    ['locked', 'set', null],
    ['pin-setup', 'none', null],
    ['pin-unreadable', 'unreadable', null],
    ['unlocked', 'set', 'KEY'],
  ])('in "%s" with the PIN %s: a new one shown is %s', async (state, pin, key) => {
    const { become, keyIsWritten, shown, replaces } = make({ pin });
    await become(state);
    await keyIsWritten();
    expect(shown()).toBe(key);
    // The installation begins with an unconfirmed key, so a key shown here also has to be marked
    // as replacing another.
    expect(replaces()).toBe(key !== null);
  });

  it('waits for the next unlock when a lock falls into its making', async () => {
    const { made, become, beginLock, keyIsWritten, shown } = make({ pin: 'set' });
    await become('unlocked');
    // Only the epoch goes; the snapshot still says "unlocked". The key written next must therefore
    // be held back on the strength of the epoch.
    beginLock();
    await keyIsWritten();
    expect(shown()).toBeNull();
    await become('locked');
    await become('unlocked');
    // `keyIsWritten` is not called a second time, so this is the key held since the first unlock.
    // A newly begun one would still be hanging.
    expect(shown()).toBe('KEY');
    expect(made.recoveryKeyMadeThisRun).toBe(true);
    await become('locked');
    expect(shown()).toBeNull();
  });

  it('is forgotten when the stop falls into its making', async () => {
    const { made, become, stop, keyIsWritten, shown } = make({ pin: 'set' });
    await become('unlocked');
    stop();
    await keyIsWritten();
    expect([shown(), made.pendingKey]).toEqual([null, null]);
  });
});

describe('a recovery key that was confirmed', () => {
  it('is followed by another only in the open workspace, and only when asked for', async () => {
    const flow = make({ pin: 'set', recovery: 'confirmed' });
    await flow.become('locked');
    expect(await flow.renewRecoveryKey()).toMatchObject({ code: 'LOCAL_ACCESS_NOT_NOW' });
    await flow.become('unlocked');
    expect(flow.made.pendingKey).toBeNull();

    // Not awaited yet, since the renewal can settle only after `keyIsWritten`; waiting for it here
    // would hang the test.
    const renewed = flow.renewRecoveryKey();
    await flow.keyIsWritten();
    expect([await renewed, flow.shown()]).toEqual([{ ok: true }, 'KEY']);
    await flow.keepRecoveryKey();
    expect([flow.shown(), flow.made.pendingKey]).toEqual([null, null]);
  });

  it('is not kept once the next one has half taken its place', async () => {
    const flow = make({ pin: 'set', recovery: 'confirmed' });
    await flow.become('unlocked');
    void flow.renewRecoveryKey();
    await flow.keyIsWritten();
    // The vault turns to "unconfirmed" and then throws. Keeping the old key is no longer possible
    // after that, so `keepRecoveryKey` has to leave the new one on the screen.
    await flow.acknowledgeRecoveryKey();
    await flow.keepRecoveryKey();
    expect(flow.shown()).toBe('KEY');
  });
});
