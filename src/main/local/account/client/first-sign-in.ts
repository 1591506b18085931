import { isInvitationCodeShape, isSignInWay } from '../../../../shared/sign-in-ways.ts';
import { oneOf } from '../../../../shared/strict-read.ts';
import type { AccountRefusal, SignInOptions, SignInResult } from '../account-client.ts';
import { failed, storageCodeOf } from '../account-failures.ts';
import type { Authentication } from '../browser/sign-in-results.ts';
import { pinWayBackBySignInOffered } from '../service/account-ways.ts';
import type { DeviceKey } from '../stored/device-key.ts';
import type { LoadedDeviceKey } from '../stored/device-key-store.ts';
import type { Attempt, Attempts } from './attempts.ts';
import { notNow, signInByBrowser } from './browser-step.ts';
import type { ClientCore } from './client-core.ts';
import type { HeldSignIns } from './held-sign-ins.ts';
import { readOptions } from './options.ts';
import type { PresentSignIn } from './presentation.ts';

/** Binds this computer to the person's account. */
export function firstSignIn(
  core: ClientCore,
  attempts: Attempts,
  held: HeldSignIns,
  present: PresentSignIn,
) {
  async function signInWith(
    key: DeviceKey,
    attempt: Attempt,
    { way, invitationCode }: SignInRequest,
  ): Promise<SignInResult> {
    if (attempt.signal.aborted) return attempt.cutShort();
    // An earlier sign-out that reached the service later would end the session that this sign-in is
    // about to start. The service only accepts it with the key of that earlier sign-in.
    await core.keeper.settlePendingSignOut(attempt.signal);
    if (attempt.signal.aborted) return attempt.cutShort();
    core.inForce.deviceKey = key;
    const signedIn = await signInByBrowser(core, attempt, way, key);
    if (!signedIn.ok) return signedIn;
    const { pending, authTime } = signedIn;
    return present(attempt, pending, { authTime, invitationCode });
  }

  return async (options?: SignInOptions): Promise<SignInResult> => {
    const request = signInRequestOf(options);
    if (request === null) return failed('invalid-request');
    const { way, authentication } = request;
    if (!core.availableWays.includes(way)) return failed('sign-in-way-unavailable');
    const provesForPin = way !== 'microsoft' || pinWayBackBySignInOffered('microsoft-work');
    if (authentication === 'fresh' && !provesForPin) return failed('sign-in-cannot-be-fresh');

    held.drop('superseded');
    return attempts.run(authentication, async attempt => {
      if (core.current() !== null) return failed('already-signed-in');
      return core.guarded(
        'sign-in',
        async () => {
          const refusal = notNow(core, way);
          if (refusal) return refusal;
          core.log({ event: 'sign-in-started', ...(way !== 'email' && { code: way }) });
          const loaded = await loadDeviceKey(core);
          if ('code' in loaded) return loaded;
          const result = await signInWith(loaded.key, attempt, request);
          const isKeyNeeded = core.keeper.currentRecord() !== null || held.held() !== null;
          // The service may have registered the new key with a wrong account although its answer was
          // lost. It would then refuse the key to the workspace's own account.
          if (loaded.created && !isKeyNeeded && !core.isFirstRun()) await core.deleteDeviceKey();
          return result;
        },
        'sign-in-failed',
      );
    });
  };
}

/**
 * Loads the device key, or creates one. Refuses the sign-in before the browser opens if the key
 * cannot be stored safely.
 */
async function loadDeviceKey({
  deviceKeys,
  log,
}: ClientCore): Promise<LoadedDeviceKey | AccountRefusal> {
  try {
    const loaded = await deviceKeys.loadOrCreate();
    const { created, replacedBecause } = loaded;
    if (replacedBecause) log({ event: 'device-key-replaced', code: replacedBecause });
    else if (created) log({ event: 'device-key-created' });
    return loaded;
  } catch (error) {
    return failed(storageCodeOf(error));
  }
}

type SignInRequest = NonNullable<ReturnType<typeof signInRequestOf>>;

function signInRequestOf(options: unknown) {
  const request = readOptions(options, {
    authentication: oneOf(['fresh']),
    way: isSignInWay,
    invitationCode: isInvitationCodeShape,
  });
  if (request === null) return null;
  const { way = 'email', invitationCode } = request;
  const authentication: Authentication = request.authentication ?? 'usual';
  const fresh = authentication === 'fresh';
  if (fresh && (way === 'google' || way === 'apple')) return null;
  if (invitationCode !== undefined && (fresh || way === 'email')) return null;
  return { way, authentication, invitationCode };
}
