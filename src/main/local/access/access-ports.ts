import type { Presence } from '../../../platform/presence.ts';
import type { LockReason } from '../../../shared/contracts/account-messages.ts';
import { safely } from '../../../shared/guarded.ts';
import type { InterfaceLanguage } from '../../../shared/interface-language.ts';
import type { Clock } from '../../../shared/timers.ts';
import type { LocalVimraAccountClient } from '../account/account-client.ts';
import type { LocalAccountChannel } from '../programs/account-channel.ts';
import type { SessionCookies } from '../session/session-cookies.ts';
import type { FirstBinding } from '../vault/installation/first-binding.ts';
import type { InstallationVault } from '../vault/installation/open-vault.ts';
import type { LocalPinStore } from '../vault/unlock/pin-store.ts';
import type { ConnectionLossReason, LocalAccessSnapshot } from './access-snapshot.ts';

/** What the access is made of; the application gives it once, for the whole run. */
export interface WorkspaceAccessOptions {
  readonly channel: BackendAccounts;
  readonly account: AccountPort;
  readonly pins: Omit<LocalPinStore, 'waitSeconds'>;
  readonly cookies: SessionCookies;
  readonly front: { setLocked(locked: boolean): void };
  readonly recovery: Pick<InstallationVault, 'checkRecoveryKey' | keyof FirstBinding>;
  /** Whether the person confirmed having written the recovery key down. */
  readonly recoveryConfirmed?: (() => boolean) | undefined;
  /** The account service's origin, sent to the backend with every statement. */
  readonly issuer: string;
  readonly loopbackHttp?: boolean | undefined;

  readonly signals: LockSignals;
  /** Read at every idle check; only a number above 0 makes an idle lock. */
  readonly idleLockMinutes?: (() => number | null) | undefined;
  /** The pages' chance to finish their work before a lock that can wait for them. */
  readonly beforeLock?: ((reason: LockReason, deadlineAtMs: number) => Promise<void>) | undefined;
  /** True while a recording holds the idle lock back. */
  readonly idleLockWaits?: ((idleSeconds: number, limitSeconds: number) => boolean) | undefined;
  /** True when the workspace was covered on screen in place of the lock. */
  readonly lockCovers?:
    | ((reason: LockReason, idleSeconds: number, limitSeconds: number | null) => boolean)
    | undefined;

  /** Hears each snapshot after the step that made it. */
  readonly onChange?: ((snapshot: LocalAccessSnapshot) => void) | undefined;
  /** The account connection was lost and nobody on this computer asked for it. */
  readonly onConnectionLost?: ((reason: ConnectionLossReason) => void) | undefined;
  /** The shell language the person chose; it becomes the new workspace's language. */
  readonly firstRunLanguage?: (() => InterfaceLanguage | null) | undefined;
  /** The audiences for which a hosted window may ask statements. */
  readonly hostedAudiences?: readonly string[] | undefined;
  /** Whether a fresh sign-in may stand in for a forgotten PIN. */
  readonly pinResetBySignIn?: boolean | undefined;
  readonly clock?: Clock | undefined;
}

/** What the access asks of the backend program; the rest of the channel is the supervisor's. */
export type BackendAccounts = Omit<LocalAccountChannel, 'wrap'>;

export type AccountPort = Pick<
  LocalVimraAccountClient,
  | 'current'
  | 'onChange'
  | 'signIn'
  | 'cancelSignIn'
  | 'dropHeldSignIn'
  | 'signOut'
  | 'requestStatement'
  | 'removeDevice'
  | 'confirmThisComputer'
  | 'signedInAs'
  | 'whoSignedIn'
>;

export type LockSignals = ReturnType<typeof lockSignalsFrom>;

export function lockSignalsFrom(presence: Pick<Presence, 'on' | 'idleSeconds'>) {
  return Object.freeze({
    onSuspend: (listener: () => void) => presence.on('suspend', listener),
    onLockScreen: (listener: () => void) => presence.on('lock-screen', listener),
    /** How long nobody has used the computer; 0 when it cannot say. */
    idleSeconds() {
      const seconds = safely(() => presence.idleSeconds(), 0);
      return Number.isFinite(seconds) && seconds >= 0 ? seconds : 0;
    },
  });
}
