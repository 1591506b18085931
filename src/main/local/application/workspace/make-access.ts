/*
 * Assembles the workspace lock from what the start has left in `made`, and throws while a needed
 * piece is absent. The pins are wrapped so that a recovery key typed shortly before counts as
 * proof; recovery status and language go in as functions, so the lock reads them as they are at
 * the call.
 */
import type { LocalAccessSnapshot } from '../../access/access-snapshot.ts';
import type { LocalWorkspaceAccess } from '../../access/workspace-access.ts';
import { PIN_PROOF_MS } from '../../access/workspace-session.ts';
import { sessionCookies } from '../../session/session-cookies.ts';
import type { ApplicationCore } from '../application-core.ts';

/** Makes the lock of the workspace over the running programs. */
export function makeAccess(
  core: ApplicationCore,
  onChange: (snapshot: LocalAccessSnapshot) => void,
): LocalWorkspaceAccess {
  const { options, factories, made, store, clock } = core;
  const { workspace, installation, settings } = made;
  const front = options.prepared?.front;
  if (!workspace || !installation || !settings || !front) {
    throw new Error('The start has not come this far.');
  }
  const { hooks = {} } = options;
  const { pins } = workspace;

  /** Nobody types the recovery key twice: for the installation, and then for a lost PIN. */
  async function takeRecoveryProof() {
    const typedAt = made.recoveryKeyTypedAt;
    // Cleared before the wait below, so a typed key counts for one call at most, even if it proves
    // too old.
    made.recoveryKeyTypedAt = null;
    const isFresh = typedAt !== null && clock.elapsed() - typedAt < PIN_PROOF_MS;
    // The pins are asked first even when the typed key is fresh; with the operands swapped, their
    // own proof would stay untaken.
    return (await pins.takeRecoveryProof()) || isFresh;
  }
  return factories.createAccess({
    channel: workspace.channel,
    account: workspace.client,
    pins: { ...pins, takeRecoveryProof },
    cookies: sessionCookies(options.localSession),
    front: { setLocked: locked => front.setLocked(locked) },
    recovery: installation,
    recoveryConfirmed: () => installation.status().recovery === 'confirmed',
    issuer: settings.serviceOrigin,
    loopbackHttp: options.config.allowLoopbackHttp,
    signals: options.lockSignals,
    onChange,
    firstRunLanguage: () => store.current().language,
    clock,
    idleLockMinutes: hooks.idleLockMinutes,
    beforeLock: hooks.beforeLock,
    idleLockWaits: hooks.idleLockWaits,
    lockCovers: hooks.lockCovers,
    onConnectionLost: hooks.tellConnectionLost,
  });
}
