import { type AccessCore, refuse } from './access-core.ts';
import { boundAccountWay, pinWayBackBySignInOffered } from './bound-way.ts';
import type { FirstRun } from './first-run.ts';
import { doorOfAccountWay } from './local-sign-in-ways.ts';
import type { LocalWorkspaceAccess } from './workspace-access.ts';

/** A fresh sign-in of the bound account in place of a forgotten PIN, where the build allows it. */
export function signInProof(
  core: AccessCore,
  { signInToWorkspace }: FirstRun,
): LocalWorkspaceAccess['proveWithSignIn'] {
  const { options, memory, run, outcome } = core;
  const { account, pinResetBySignIn } = options;

  return async () => {
    if (!pinResetBySignIn) return outcome(refuse('LOCAL_ACCESS_WAY_CLOSED'));
    return run('proveWithSignIn', async lockBegan => {
      const accountWay = boundAccountWay(account, memory);
      if (!pinWayBackBySignInOffered(accountWay)) return refuse('LOCAL_ACCESS_WAY_CLOSED');

      // The standing sign-in proves nothing about who sits here now.
      await account.signOut();
      const door = doorOfAccountWay(accountWay);
      const signedIn = await account.signIn({
        authentication: 'fresh',
        ...(door === null || door === 'email' ? {} : { way: door }),
      });
      if (!signedIn.ok) return signedIn;
      if (signedIn.authentication?.requested !== 'fresh') return refuse('sign-in-not-fresh');
      return signInToWorkspace(signedIn.signIn, 'pin-proof', lockBegan);
    });
  };
}
