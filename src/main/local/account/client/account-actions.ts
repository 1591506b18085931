import type { DocumentKind } from '../../../../shared/contracts/documents-view.ts';
import { isUuid } from '../../../../shared/strict-read.ts';
import { within } from '../../../../shared/timers.ts';
import type {
  AccountAnswer,
  AccountRefusal,
  ChainStart,
  KeptAccount,
  RemovalRefused,
} from '../account-client.ts';
import { failed } from '../account-failures.ts';
import { type AccountCode, DELETION_WORD } from '../service/account-codes.ts';
import type { ServiceOutcome } from '../service/account-service.ts';
import type { Deletion } from '../service/answers/account-answers.ts';
import type { Computer } from '../service/answers/computer-answers.ts';
import type { Attempts } from './attempts.ts';
import type { ClientCore } from './client-core.ts';
import type { Reauthenticate } from './new-chain.ts';
import { readOptions } from './options.ts';
import type { SessionCall, WithSession } from './session-routes.ts';

/** What the person does with the account and its computers. */
export function accountActions(
  core: ClientCore,
  withSession: WithSession,
  reauthenticate: Reauthenticate,
  attempts: Pick<Attempts, 'nextCancel'>,
) {
  const { keeper, log, service } = core;
  let confirmedDeviceId: string | null = null;

  /** The service may ask for a recent sign-in: the browser then opens once, never in a loop. */
  function withFreshSignIn<T>(call: SessionCall<T>): Promise<AccountAnswer<T>> {
    return unlessCancelled(async (ask, signal) => {
      const first = await ask(call);
      if (first.ok || first.code !== 'fresh-sign-in-required' || signal.aborted) return first;
      const signedIn = await reauthenticate({ authentication: 'fresh' });
      return signedIn.ok ? ask(call) : signedIn;
    });
  }

  /** Whoever cancels, as every lock does, waits no longer, and nothing more is asked for. */
  async function unlessCancelled<T>(
    run: (ask: WithSession, signal: AbortSignal) => Promise<AccountAnswer<T>>,
  ): Promise<AccountAnswer<T>> {
    const signal = attempts.nextCancel;
    const ask: WithSession = call =>
      withSession(async session => (signal.aborted ? NOT_SENT : call(session)));
    const ended = await within(run(ask, signal), Number.POSITIVE_INFINITY, { signal });
    return ended.end === 'done' ? ended.value : failed('sign-in-cancelled');
  }

  async function endedWith(
    asked: Promise<ServiceOutcome<Deletion>>,
    generation: number,
  ): Promise<ServiceOutcome<Deletion>> {
    const outcome = await asked;
    if (outcome.ok && outcome.value.state === 'deleted') {
      await keeper.end('account-deleted', generation);
    }
    return outcome;
  }

  /** Also tells with what the service itself refused the keep, whatever became of the session. */
  async function keep(removeDeviceId: string | null) {
    const refusals: AccountCode[] = [];
    const answer = await withSession(async ({ key, token, record }) => {
      const kept = await service.keepAccount(key, token, record.deviceId, removeDeviceId);
      if (!kept.ok && kept.kind === 'refused') refusals.push(kept.code);
      return kept;
    });
    return { answer, refusedWith: refusals.at(-1) ?? null };
  }

  return {
    async readAccount() {
      const answer = await withSession(({ key, token }) => service.readAccount(key, token));
      if (answer.ok && answer.value.freshSignInRequired === undefined) {
        log({ event: 'answer-member-unread', code: 'fresh-sign-in-required' });
      }
      return answer;
    },
    listNotices: () => withSession(({ key, token }) => service.listNotices(key, token)),
    acceptDocument: (document: DocumentKind, version: string) =>
      withSession(({ key, token }) => service.acceptDocument(key, token, document, version)),
    chainStart(): AccountAnswer<ChainStart> {
      const record = core.record();
      if (record === null) return failed(core.closed() ? 'closed' : 'not-signed-in');
      const { deletionDueAt, chainStartFresh: fresh } = record;
      return { ok: true, value: Object.freeze({ deletionDueAt, fresh }) };
    },

    async listDevices(): Promise<ListedDevices | AccountRefusal> {
      const answer = await withSession(({ key, token }) => service.listDevices(key, token));
      if (!answer.ok) return answer;
      const { devices: value, maxDevices } = answer.value;
      if (maxDevices !== null) return { ok: true, value, maxDevices };
      log({ event: 'answer-member-unread', code: 'max-devices' });
      return { ok: true, value };
    },
    renameDevice: (deviceId: string, name: string) =>
      withSession(({ key, token }) => service.renameDevice(key, token, deviceId, name)),
    /**
     * May open the browser once, when the service asks for a recent sign-in; not with `quietly`, for a
     * removal that the person doesn't wait for.
     */
    removeDevice(deviceId: string, { quietly } = { quietly: false }) {
      const ask = quietly ? withSession<true> : withFreshSignIn<true>;
      return ask(async ({ key, token, record, generation }) => {
        const removed = await service.removeDevice(key, token, deviceId);
        if (removed.ok && record.deviceId === deviceId) {
          await keeper.end('device-removed', generation);
        }
        return removed;
      });
    },
    /** Reports that the person confirmed this computer's registration. */
    async confirmThisComputer(): Promise<AccountAnswer<true>> {
      const record = core.record();
      if (record === null) return failed(core.closed() ? 'closed' : 'not-signed-in');
      const { deviceId, chainStartProvisional } = record;
      if (!chainStartProvisional || confirmedDeviceId === deviceId)
        return { ok: true, value: true };
      const answer = await unlessCancelled<true>(ask =>
        ask(async ({ key, token, record: now }) =>
          now.deviceId === deviceId
            ? service.confirmDevice(key, token, deviceId)
            : { ok: false, kind: 'invalid-request' },
        ),
      );
      if (answer.ok) confirmedDeviceId = deviceId;
      return answer;
    },

    /** This one and the next take `DELETION_WORD`. This one may open the browser once. */
    async endAccount(confirm: string): Promise<AccountAnswer<Deletion>> {
      if (confirm !== DELETION_WORD) return failed('invalid-request');
      return withFreshSignIn(({ key, token, generation }) =>
        endedWith(service.deleteAccount(key, token), generation),
      );
    },
    /** For a suspended account, which has no session: this computer's key alone asks. */
    async endAccountByDevice(confirm: string): Promise<AccountAnswer<Deletion>> {
      if (confirm !== DELETION_WORD) return failed('invalid-request');
      if (core.closed()) return failed('closed');
      if (!core.network.isOnline()) return failed('offline');
      const key = core.inForce.deviceKey;
      if (key === null) return failed('not-signed-in');
      return core.guarded('deletion-by-device', async () => {
        const generation = keeper.currentGeneration();
        const outcome = await endedWith(service.deleteAccountByDevice(key), generation);
        return outcome.ok ? { ok: true, value: outcome.value } : core.failureOf(outcome);
      });
    },
    /** Calls a waiting deletion off, and removes another computer with it where one is named. */
    async keepAccount(options?: {
      readonly removeDeviceId?: string | undefined;
    }): Promise<AccountAnswer<KeptAccount> | KeepRefusal> {
      const request = readOptions(options, { removeDeviceId: isUuid });
      if (request === null) return failed('invalid-request');
      const { answer, refusedWith } = await keep(request.removeDeviceId ?? null);
      const keepAlone =
        request.removeDeviceId !== undefined &&
        refusedWith !== null &&
        KEEP_ALONE_AFTER.includes(refusedWith);
      if (answer.ok || !keepAlone) return answer;

      log({ event: 'keep-alone-sent', code: refusedWith });
      const { ok: _, ...removalRefused } = answer;
      const { answer: alone } = await keep(null);
      return alone.ok
        ? { ok: true, value: Object.freeze({ ...alone.value, removalRefused }) }
        : Object.freeze({ ...alone, removalRefused });
    },
    /** May open the browser once. */
    exportAccount: () =>
      withFreshSignIn(async ({ key, token, record }) => {
        const copy = await service.exportAccount(key, token);
        const foreign = copy.ok && copy.value.accountId !== record.accountId;
        return foreign ? { ok: false, kind: 'failed', reason: 'invalid-answer', sent: true } : copy;
      }),
  };
}

interface ListedDevices {
  readonly ok: true;
  readonly value: readonly Computer[];
  /** Absent when the service didn't say how many the account may have. */
  readonly maxDevices?: number;
}

interface KeepRefusal extends AccountRefusal {
  readonly removalRefused?: RemovalRefused;
}

const NOT_SENT = Object.freeze({ ok: false, kind: 'failed', reason: 'aborted', sent: false });

/** So refused, the removal must not cost the person the account: it is kept all the same. */
const KEEP_ALONE_AFTER: readonly AccountCode[] = [
  'device-signed-in-later',
  'deletion-waiting',
  'fresh-sign-in-required',
  'rate-limited',
  'not-found',
];
