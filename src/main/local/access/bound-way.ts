import { safely } from '../../../shared/guarded.ts';
import type { AccessMemory } from './access-core.ts';
import type { WorkspaceAccessOptions } from './access-ports.ts';
import type { PinProofWay } from './access-snapshot.ts';

const RECOVERY_KEY_ONLY: readonly PinProofWay[] = Object.freeze(['recovery-key']);
const RECOVERY_KEY_OR_SIGN_IN: readonly PinProofWay[] = Object.freeze(['recovery-key', 'sign-in']);

/** The ways past a forgotten PIN. */
export function pinProofWays(
  { account, pinResetBySignIn }: Pick<WorkspaceAccessOptions, 'account' | 'pinResetBySignIn'>,
  memory: AccessMemory,
): readonly PinProofWay[] {
  const bySignIn = pinResetBySignIn && pinWayBackBySignInOffered(boundAccountWay(account, memory));
  return bySignIn ? RECOVERY_KEY_OR_SIGN_IN : RECOVERY_KEY_ONLY;
}

/** How the bound account signs in; remembered, since a proof may begin while signed out. */
export function boundAccountWay(
  account: WorkspaceAccessOptions['account'],
  memory: AccessMemory,
): string | null {
  const { boundAccountId } = memory;
  if (boundAccountId === null) return null;
  const signIn = safely(() => account.current(), null);
  if (signIn?.accountId === boundAccountId && signIn.signupCompletedVia !== '') {
    memory.boundWay = { accountId: boundAccountId, way: signIn.signupCompletedVia };
  }
  return memory.boundWay?.accountId === boundAccountId ? memory.boundWay.way : null;
}

/** Whether a fresh sign-in of such an account proves who sits at the computer. */
export function pinWayBackBySignInOffered(accountWay: string | null): boolean {
  return accountWay === 'platform-email' || accountWay === 'administrator';
}
