import { singleFlight } from '../../../../shared/queues.ts';
import { failed, storageCodeOf } from '../account-failures.ts';
import { accountActions } from './account-actions.ts';
import { createAttempts } from './attempts.ts';
import { type AccountClientPorts, clientCore } from './client-core.ts';
import { signInCompletion } from './completion.ts';
import { firstSignIn } from './first-sign-in.ts';
import { heldSignIns } from './held-sign-ins.ts';
import { heldSteps } from './held-steps.ts';
import { newChain } from './new-chain.ts';
import { signInPresentation } from './presentation.ts';
import { sessionRoutes } from './session-routes.ts';
import { shownAccounts } from './shown-account.ts';
import { statementRequests } from './statements.ts';
import { resumeStoredSignIn } from './stored-sign-in.ts';

/** The one object through which the program reaches the person's account. */
export function vimraAccountClient(ports: AccountClientPorts) {
  const core = clientCore(ports);
  const { current, heard, inForce, keeper, lastWay, log, power } = core;
  const powerReleases = [power?.onSuspend(keeper.suspend), power?.onResume(keeper.resume)];

  const start = singleFlight(async () => {
    if (inForce.life === 'started') return { signIn: current(), code: null };
    if (core.closed()) return { signIn: null, code: 'closed' as const };
    try {
      const code = await resumeStoredSignIn(core);
      return { signIn: current(), code };
    } catch (error) {
      return { signIn: null, code: storageCodeOf(error) };
    }
  });
  const attempts = createAttempts(core, async () => {
    const { code } = await start();
    return inForce.life === 'started' ? null : failed(code ?? 'storage-failed');
  });

  const held = heldSignIns(core);
  const withSession = sessionRoutes(core);
  const reauthenticate = newChain(core, attempts, held);
  const actions = accountActions(core, withSession, reauthenticate, attempts);
  const shown = shownAccounts(core, actions.readAccount);
  const complete = signInCompletion(core, shown);
  const present = signInPresentation(core, held, complete);

  function cancelSignIn() {
    attempts.cancel();
    held.drop('cancelled');
  }

  return Object.freeze({
    start,
    async stop() {
      if (core.closed()) return;
      inForce.life = 'closed';
      for (const release of powerReleases) release?.();
      await attempts.stop();
      held.drop('stopped');
      // If the answer to a sign-in with a wrong account was lost, the service may have registered
      // the new key for that account. In the next run, the workspace's own account could not sign
      // in with it.
      if (inForce.isDeviceKeyNew && !core.isFirstRun()) await core.deleteDeviceKey();
      await keeper.stop();
      for (const listeners of Object.values(heard)) listeners.clear();
      inForce.deviceKey = null;
      shown.forget();
      log({ event: 'stopped' });
    },

    /** The sign-in in force, or null: not signed in, signing out, or closed. */
    current,
    /** Told after each change is complete, never inside the call that made it. */
    onChange: heard.change.add,
    onSignInWaiting: heard.waiting.add,
    onSignInOpeningAgain: heard.openingAgain.add,
    onSignInBrowserOpened: heard.browserOpened.add,
    /** The person is done in the browser; the service may still take its time. */
    onSignInReturned: heard.returned.add,
    availableWays: () => core.availableWays,
    lastSignInWay: async () => (core.closed() ? null : lastWay.read()),

    signIn: firstSignIn(core, attempts, held, present),
    ...heldSteps(core, attempts, held, { present, complete }),
    heldSignIn: held.summary,
    dropHeldSignIn: () => held.drop('dropped'),
    cancelSignIn,
    reauthenticate,
    /** `asNewComputer`: the next sign-in finds this computer registered with no account. */
    async signOut({ asNewComputer } = { asNewComputer: false }) {
      if (core.closed()) return;
      cancelSignIn();
      if (asNewComputer) await core.deleteDeviceKey();
      // Until this computer is signed out, no longer: a silent service must not hold up the person.
      await new Promise<void>(done => {
        const told = core.guarded('sign-out', async () => {
          await keeper.signOut(() => {
            core.tellChange('signed-out');
            done();
          });
          return { ok: true };
        });
        void told.then(() => done());
      });
    },

    ...actions,
    signedInAs: shown.signedInAs,
    whoSignedIn: shown.whoSignedIn,
    requestStatement: statementRequests(core, withSession),
  });
}
