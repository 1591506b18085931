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
  return async (options?: SignInOptions): Promise<SignInResult> => {
    const request = signInRequestOf(options);
    if (request === null) return failed('invalid-request');
    const { way, authentication, invitationCode } = request;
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
          const key = await prepareDeviceKey(core, attempt);
          if ('code' in key) return key;
          const signedIn = await signInByBrowser(core, attempt, way, key);
          if (!signedIn.ok) return signedIn;
          const { pending, authTime } = signedIn;
          return present(attempt, pending, { authTime, invitationCode });
        },
        'sign-in-failed',
      );
    });
  };
}

/**
 * Loads the device key, or creates one, and makes it the key for all requests. Refuses the sign-in
 * before the browser opens if the key cannot be stored safely.
 */
async function prepareDeviceKey(
  { deviceKeys, inForce, keeper, log }: ClientCore,
  attempt: Attempt,
): Promise<DeviceKey | AccountRefusal> {
  let loaded: LoadedDeviceKey;
  try {
    loaded = await deviceKeys.loadOrCreate();
  } catch (error) {
    return failed(storageCodeOf(error));
  }
  const { key, created, replacedBecause } = loaded;
  if (replacedBecause) log({ event: 'device-key-replaced', code: replacedBecause });
  else if (created) log({ event: 'device-key-created' });
  if (created) inForce.isDeviceKeyNew = true;
  if (attempt.signal.aborted) return attempt.cutShort();
  // An earlier sign-out may not have reached the service yet. It is now sent or given up, because
  // later it would end the session that is about to start. The new key is set afterwards, because
  // the service accepts the sign-out only with the earlier key.
  await keeper.settlePendingSignOut(attempt.signal);
  if (attempt.signal.aborted) return attempt.cutShort();
  inForce.deviceKey = key;
  return key;
}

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
