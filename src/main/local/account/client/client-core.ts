import type { SignInWay } from '../../../../shared/contracts/local-window-contract.ts';
import { listenerList } from '../../../../shared/listeners.ts';
import type { NetworkState, PowerEvents } from '../../parts/part.ts';
import type {
  AccountChangeReason,
  AccountRefusal,
  AccountSignIn,
  DoorSignIn,
} from '../account-client.ts';
import { failed, failureOf } from '../account-failures.ts';
import type { AccountSettings } from '../account-settings.ts';
import type { DirectorySignInOptions } from '../browser/browser-sign-in.ts';
import type { MicrosoftSignInOptions } from '../browser/microsoft-sign-in.ts';
import type { BrowserSignInResult, MicrosoftSignInResult } from '../browser/sign-in-results.ts';
import type { AccountLog } from '../service/account-log.ts';
import type { DeviceRegistration, UnansweredCall } from '../service/account-service.ts';
import type { AccountServiceClient } from '../service/account-service-client.ts';
import type { Scheduler } from '../session/scheduler.ts';
import { createSessionKeeper } from '../session/session-keeper.ts';
import type { DeviceKey } from '../stored/device-key.ts';
import type { DeviceKeyStore } from '../stored/device-key-store.ts';
import type { AccountRecord } from '../stored/sign-in-record.ts';
import type { AccountRecordStore } from '../stored/sign-in-record-store.ts';

export interface AccountClientPorts {
  readonly settings: Pick<AccountSettings, 'serviceOrigin' | 'timing' | 'doorF' | 'doorM'>;
  readonly service: AccountServiceClient;
  readonly browser: BrowserDoors;
  readonly deviceKeys: DeviceKeyStore;
  readonly records: AccountRecordStore;
  readonly lastWay: LastWay;
  /** How this computer presents itself; null on a system that the service has no word for. */
  readonly registration: () => DeviceRegistration | null;
  readonly network: NetworkState;
  readonly power?: PowerEvents | undefined;
  readonly scheduler: Scheduler;
  readonly log: AccountLog;
  readonly onDoorSignedIn?: ((fact: DoorSignIn) => void) | undefined;
  readonly isOtherAccount?: ((accountId: string) => boolean) | undefined;
  readonly isFirstRun?: (() => boolean) | undefined;
}

/** The two places at which the person's own browser signs them in. */
interface BrowserDoors {
  directory(visit: Visit<DirectorySignInOptions>): Promise<BrowserSignInResult>;
  microsoft(visit: Visit<MicrosoftSignInOptions>): Promise<MicrosoftSignInResult>;
}

type Visit<Options> = Omit<Options, 'settings' | 'transport' | 'openExternal' | 'clock' | 'now'>;

/** The way of the last sign-in on this computer. */
interface LastWay {
  read(): Promise<SignInWay | null>;
  write(way: SignInWay): Promise<void>;
}

export type ClientCore = ReturnType<typeof clientCore>;

interface InForce {
  life: 'made' | 'started' | 'closed';
  deviceKey: DeviceKey | null;
  /** True until the first sign-in with a device key that this run has created succeeds. */
  isDeviceKeyNew: boolean;
}

/** What all of the client shares: its ports, and the little that is in force. */
export function clientCore(ports: AccountClientPorts) {
  const { deviceKeys, log, network } = ports;
  const inForce: InForce = { life: 'made', deviceKey: null, isDeviceKeyNew: false };
  /** Who follows the client. All are told after the step that made the news. */
  const heard = {
    change: listenerList<[AccountSignIn | null, AccountChangeReason]>(),
    waiting: listenerList<[seconds: number]>(),
    openingAgain: listenerList(),
    browserOpened: listenerList(),
    returned: listenerList(),
  };
  const keeper = createSessionKeeper({
    ...ports,
    timing: ports.settings.timing,
    deviceKey: () => inForce.deviceKey,
    onEnded(reason) {
      // No account has this key any more, so the next sign-in begins with a new one.
      if (reason === 'device-removed') void deleteDeviceKey();
      tellChange(reason);
    },
  });

  const closed = () => inForce.life === 'closed';
  /** Whether this computer has no workspace yet, so that any account may sign in. */
  const isFirstRun = () => ports.isFirstRun?.() === true;

  function record(): AccountRecord | null {
    const kept = closed() ? null : keeper.currentRecord();
    return kept?.signOutPending ? null : kept;
  }

  function current(): AccountSignIn | null {
    const kept = record();
    if (kept === null) return null;
    const { accountId, deviceId, issuer, signupCompletedVia, signedInAtMs } = kept;
    return Object.freeze({ accountId, deviceId, issuer, signupCompletedVia, signedInAtMs });
  }

  /**
   * Deletes the device key from the disk, so that the next sign-in creates a new one. The key stays
   * in memory, because the current sign-in can only be ended with it.
   */
  const deleteDeviceKey = () =>
    deviceKeys.remove().catch(() => log({ event: 'storage-failed', code: 'remove' }));

  function tellChange(reason: AccountChangeReason) {
    if (closed()) return;
    const signIn = current();
    queueMicrotask(() => heard.change.tell(signIn, reason));
  }

  return Object.freeze({
    ...ports,
    keeper,
    inForce,
    heard,
    closed,
    /** The ways of signing in that this build offers. */
    availableWays: waysOf(ports.settings),
    /** The sign-in in force; null also while its sign-out waits to be told. */
    record,
    current,
    deleteDeviceKey,
    isFirstRun,
    tellChange,
    failureOf: (call: UnansweredCall) => failureOf(call, network),
    /**
     * Returns the reason why a sign-in has failed. If the answer to the first sign-in with a new
     * device key was lost, the service may have registered the key for that account, and refuses it
     * to all others. In this case the key is deleted, so that any account can sign in at the next
     * attempt.
     */
    async signInFailureOf(call: UnansweredCall) {
      const refusal = failureOf(call, network);
      const mayReplaceKey = isFirstRun() || inForce.isDeviceKeyNew;
      if (refusal.code !== 'device-key-in-use' || !mayReplaceKey) return refusal;
      log({ event: 'device-key-replaced', code: refusal.code });
      await deleteDeviceKey();
      return failed('sign-in-failed');
    },
    /**
     * Nothing is thrown to the client's callers: a fault is logged by its family. With an event, each
     * failure is logged too.
     */
    async guarded<T extends { readonly ok: boolean }>(
      family: string,
      run: () => Promise<T | AccountRefusal>,
      event?: 'sign-in-failed' | 'reauthentication-failed',
    ) {
      try {
        const result = await run();
        if (event && 'code' in result) log({ event, code: result.code });
        return result;
      } catch {
        log({ event: 'unexpected-failure', code: family });
        return failed('unexpected-failure');
      }
    },
  });
}

function waysOf({ doorF, doorM }: AccountClientPorts['settings']): readonly SignInWay[] {
  const ways: SignInWay[] = ['email'];
  if (doorF.google) ways.push('google');
  if (doorF.apple) ways.push('apple');
  if (doorM) ways.push('microsoft');
  return Object.freeze(ways);
}
