/*
 * Runs a call to the account service with the current session and repeats it when the service
 * refuses that session. It first looks whether the sign-in's session chain was replaced meanwhile,
 * and otherwise has the token invalidated, each at most once, so a call is sent three times at the
 * most. Refusals that say the sign-in is over also end it at the keeper.
 */
import type { AccountAnswer } from '../account-client.ts';
import { failed } from '../account-failures.ts';
import type { ServiceOutcome } from '../service/account-service.ts';
import type { Session, SignInEnd } from '../session/session-keeper.ts';
import type { DeviceKey } from '../stored/device-key.ts';
import type { ClientCore } from './client-core.ts';

export type SessionCall<T> = (
  session: Session & { readonly key: DeviceKey },
) => Promise<ServiceOutcome<T>>;

/** Asks the account service something that needs the session of the sign-in in force. */
export type WithSession = <T>(call: SessionCall<T>) => Promise<AccountAnswer<T>>;

/** By these refusals the service says that the sign-in is over. */
const ENDED_BY_SESSION_ROUTE: Readonly<Record<string, SignInEnd | undefined>> = {
  'device-removed': 'device-removed',
  'account-suspended': 'account-suspended',
  'account-deleted': 'account-deleted',
};

export function sessionRoutes(core: ClientCore): WithSession {
  const { keeper, inForce } = core;

  async function ask<T>(call: SessionCall<T>): Promise<AccountAnswer<T>> {
    let accountId: string | null = null;
    let followed = false;
    let renewed = false;
    for (;;) {
      const session = await keeper.ensureSession();
      if (!session.ok) return session;
      // Somebody else signed in between two tries: the request was never meant for their account.
      accountId ??= session.record.accountId;
      if (accountId !== session.record.accountId) return failed('sign-in-superseded');
      // Read anew for each try, since the key in force may have changed or gone while the session
      // was awaited.
      const key = inForce.deviceKey;
      if (key === null) return failed('sign-in-needed');

      const outcome = await call({ ...session, key });
      if (outcome.ok) return { ok: true, value: outcome.value };
      const refusal = outcome.kind === 'refused' ? outcome.code : null;
      if (refusal === 'session-refused') {
        // A changed generation explains the refusal, so the call is repeated with the new session
        // and the one renewal stays unspent.
        if (!followed) {
          await keeper.afterReplacement();
          followed = keeper.currentGeneration() !== session.generation;
          if (followed) continue;
        }
        if (!renewed) {
          renewed = true;
          keeper.invalidate(session.token);
          continue;
        }
      }
      // A 'session-refused' that outlasts both repeats isn't in the table, so it is reported
      // without ending the sign-in here.
      const end = refusal === null ? undefined : ENDED_BY_SESSION_ROUTE[refusal];
      // The generation names the sign-in that the refused call was made with.
      if (end) await keeper.end(end, session.generation);
      return core.failureOf(outcome);
    }
  }

  return async call => {
    if (core.closed()) return failed('closed');
    if (!core.network.isOnline()) return failed('offline');
    return core.guarded('session-route', () => ask(call));
  };
}
