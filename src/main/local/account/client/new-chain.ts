/*
 * Signs the person in again through the browser and puts the new session chain in the place of the
 * current one. Valid options first drop any held sign-in; then the attempt goes to the browser,
 * and only after that is the keeper asked to replace the chain. The callback given to the keeper
 * starts the session and decides whether it may be adopted. A session that was started but not
 * adopted or not saved goes to endUnkept.
 */
import { oneOf } from '../../../../shared/strict-read.ts';
import type { SignInOptions, SignInResult } from '../account-client.ts';
import { failed } from '../account-failures.ts';
import { doorOfAccountWay, signInCanBeFresh } from '../service/account-ways.ts';
import type { Attempt, Attempts } from './attempts.ts';
import { notNow, signInByBrowser } from './browser-step.ts';
import type { ClientCore } from './client-core.ts';
import { chainOf, endUnkept, namesAnotherComputer, signInResult } from './completion.ts';
import type { HeldSignIns } from './held-sign-ins.ts';
import { readOptions } from './options.ts';

export type Reauthenticate = ReturnType<typeof newChain>;

/**
 * Signs in again to the same account: a new chain of sessions takes the place of the earlier, which
 * holds until the new one is kept.
 */
export function newChain(core: ClientCore, attempts: Attempts, held: HeldSignIns) {
  const { keeper, log, scheduler } = core;

  async function reauthenticate(attempt: Attempt): Promise<SignInResult> {
    const { deviceKey: key } = core.inForce;
    const accountWay = core.record()?.signupCompletedVia;
    if (key === null || accountWay === undefined) return failed('not-signed-in');
    if (attempt.authentication === 'fresh' && !signInCanBeFresh(accountWay)) {
      return failed('sign-in-cannot-be-fresh');
    }
    const door = doorOfAccountWay(accountWay) ?? 'email';
    // Falls back to e-mail when the account's way has no door of its own or its door isn't among
    // the available ways.
    const way = core.availableWays.includes(door) ? door : 'email';
    const refusal = notNow(core, way);
    if (refusal) return refusal;
    log({ event: 'reauthentication-started' });
    const signedIn = await signInByBrowser(core, attempt, way, key);
    if (!signedIn.ok) return signedIn;
    const { pending, authTime } = signedIn;

    const replacement = await keeper.replaceChain(async record => {
      const started = await pending.start();
      // A value without adopt leaves the chain unreplaced. That covers a failed start and a
      // session for another account, as when the person chose a different one in the browser.
      if (!started.ok || started.value.accountId !== record.accountId) return { value: started };
      // A changed device id alone is no reason to decline; it only calls for the further question
      // whether it names another computer.
      const isNewName = started.value.deviceId !== record.deviceId;
      if (isNewName && (await namesAnotherComputer(core, key, started.value))) {
        return { value: started };
      }
      // A way already on record wins over the one in the service's answer.
      const signupCompletedVia =
        record.signupCompletedVia || (started.value.signupCompletedVia ?? '');
      return {
        value: started,
        adopt: {
          record: { ...record, signupCompletedVia, ...chainOf(started, authTime) },
          credentials: started.value,
          issuedAtMs: scheduler.now(),
        },
      };
    });
    if (!('value' in replacement)) return failed(replacement.kind);
    const { value: started } = replacement;
    if (!started.ok) return core.failureOf(started);
    const saved = replacement.kind === 'done';
    // Here the service has started a session that this computer won't use. The code tells the two
    // cases apart: saved but not adopted means the answer didn't fit, not saved means the storage
    // failed.
    if (!saved || !replacement.adopted) {
      endUnkept(core, key, started.value);
      return failed(saved ? 'service-answer-invalid' : 'storage-failed');
    }
    log({ event: 'reauthentication-completed' });
    return signInResult(core.current(), attempt.authentication, authTime, started.value);
  }

  return async (options?: Pick<SignInOptions, 'authentication'>): Promise<SignInResult> => {
    const request = readOptions(options, { authentication: oneOf(['fresh']) });
    if (request === null) return failed('invalid-request');
    // Comes after the options check, so an invalid call leaves the held sign-in alone.
    held.drop('superseded');
    return attempts.run(request.authentication ?? 'usual', async attempt =>
      core.current() === null
        ? failed('not-signed-in')
        : core.guarded(
            'reauthentication',
            () => reauthenticate(attempt),
            'reauthentication-failed',
          ),
    );
  };
}
