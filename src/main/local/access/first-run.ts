import { type Outcome, refused } from '../../../shared/coded-error.ts';
import type {
  AccountReply,
  CompletedSignIn,
  SignInPurpose,
} from '../../../shared/contracts/account-messages.ts';
import { safely } from '../../../shared/guarded.ts';
import { isInterfaceLanguage } from '../../../shared/interface-language.ts';
import type { AccountSignIn } from '../account/account-client.ts';
import { type AccessCore, DONE, type HeldConfirmation, refuse } from './access-core.ts';
import type { AccountPort } from './access-ports.ts';
import type { PendingAccount } from './access-snapshot.ts';
import { presentStatement } from './account-statements.ts';
import type { AccountWaits } from './account-waits.ts';
import type { BoundAccount } from './bound-account.ts';
import type { Settling } from './settling.ts';
import type { WorkspaceSession } from './workspace-session.ts';

export type FirstRun = ReturnType<typeof firstRunBinding>;

/** The access gives up on a confirmation this much earlier than the backend. */
const CONFIRMATION_MARGIN_MS = 2_000;

type PendingSignIn = Extract<AccountReply['sign-in'], { outcome: 'pending' }>;

/** Binds a new workspace to the person's account: a sign-in first, then the person's yes. */
export function firstRunBinding(
  core: AccessCore,
  session: WorkspaceSession,
  settling: Settling,
  bond: BoundAccount,
  waits: AccountWaits,
) {
  const { options, memory, clock, move, run, later } = core;
  const { channel, account, recovery, firstRunLanguage } = options;
  const { notices } = memory;
  let cancelExpiry = () => {};

  /** A first run that was cut off after the browser goes on with its sign-in. */
  async function signInOnce(lockBegan: () => boolean) {
    const signIn = account.current();
    if (signIn !== null) return { ok: true, signIn } as const;
    return lockBegan() ? refuse('LOCAL_ACCESS_LOCKED_MEANWHILE') : account.signIn();
  }

  /** Proves to the backend who is signed in; also for a PIN proof by sign-in. */
  async function signInToWorkspace(
    signIn: AccountSignIn,
    purpose: SignInPurpose,
    lockBegan: () => boolean,
  ): Promise<Outcome> {
    if (bond.isOther(signIn)) {
      await bond.refuseOther();
      return refuse('LOCAL_ACCOUNT_OTHER_ACCOUNT');
    }
    await session.repeatPendingLock();
    const answer = await presentStatement(options, waits, purpose, lockBegan);
    if (!answer.ok) {
      if (answer.code === 'LOCAL_ACCOUNT_OTHER_ACCOUNT') await bond.refuseOther();
      if (answer.code === 'LOCAL_ACCOUNT_PURPOSE_REFUSED') await settling.settle();
      return answer;
    }
    const { value } = answer;
    if (value.outcome === 'pending') return awaitConfirmation(value, lockBegan);
    if (value.outcome === 'reconnected') return refuse('LOCAL_ACCESS_FAILED');
    return complete(value, lockBegan);
  }

  /** The backend made the person and a session: now a PIN is chosen. */
  async function complete(value: CompletedSignIn, lockBegan: () => boolean): Promise<Outcome> {
    memory.boundAccountId = value.accountId;
    await recovery.noteBound().catch(() => {});
    if (!lockBegan()) {
      memory.previousDeviceId = value.previousDeviceId;
      if (value.previousDeviceId !== null) notices.add('previous-device');
      notices.delete('LOCAL_ACCOUNT_OTHER_ACCOUNT');
      notices.delete('confirmation-expired');
      await bond.standing.clear();
      await bond.keepShownAccount();
    }
    if (lockBegan()) {
      const overtaken = await session.revoke();
      // The lock may have found no person yet.
      await settling.settle();
      return overtaken;
    }
    session.holdAsProof(value.session);
    return DONE;
  }

  async function awaitConfirmation(
    { pendingId, accountId, expiresInSeconds }: PendingSignIn,
    lockBegan: () => boolean,
  ): Promise<Outcome> {
    const shown = lockBegan()
      ? null
      : await waits.unlessLocked(shownAccount(account, accountId)).catch(() => null);
    if (lockBegan() || shown === null || 'code' in shown) {
      const code = lockBegan() ? 'LOCAL_ACCESS_LOCKED_MEANWHILE' : 'LOCAL_ACCESS_ACCOUNT_NOT_SHOWN';
      await channel.cancel(pendingId);
      return refuse(code);
    }
    const life = Math.max(0, expiresInSeconds * 1000 - CONFIRMATION_MARGIN_MS);
    memory.confirmation = {
      pendingId,
      accountId,
      ...shown,
      expiresAtMs: clock.elapsed() + life,
    };
    cancelExpiry();
    cancelExpiry = clock.after(life, () => {
      void later(async () => {
        if (memory.confirmation?.pendingId === pendingId) await expireConfirmation();
      });
    });
    notices.delete('confirmation-expired');
    move('signInHeld');
    return DONE;
  }

  /** The waiting sign-in is used or dropped once. */
  function take(): HeldConfirmation | null {
    cancelExpiry();
    const held = memory.confirmation;
    memory.confirmation = null;
    return held;
  }

  async function letGo(held: HeldConfirmation | null) {
    if (held === null) return;
    await channel.cancel(held.pendingId);
    await bond.release(held.accountId);
  }

  async function endConfirmation() {
    const held = take();
    move('confirmationOver');
    await letGo(held);
  }

  /** A restarted backend, or the passing time, ended the waiting sign-in. */
  async function expireConfirmation(): Promise<Outcome> {
    notices.add('confirmation-expired');
    await endConfirmation();
    return refuse('LOCAL_ACCESS_CONFIRMATION_EXPIRED');
  }

  /** Null while the sign-in can still be confirmed. */
  async function confirmationProblem(): Promise<Outcome | null> {
    if (memory.confirmation === null) return refuse('LOCAL_ACCESS_NOT_NOW');
    return clock.elapsed() >= memory.confirmation.expiresAtMs ? expireConfirmation() : null;
  }

  return Object.freeze({
    firstRun: () =>
      run('firstRun', async lockBegan => {
        const signedIn = await waits.inBrowser(
          () => signInOnce(lockBegan),
          late => late.ok && bond.release(late.signIn.accountId),
        );
        if (!signedIn.ok) return signedIn;
        const { signIn } = signedIn;
        const ended = await signInToWorkspace(signIn, 'sign-in', lockBegan);
        // Nobody stays signed in whom the person did not confirm.
        if (!ended.ok && memory.state === 'first-run') await bond.release(signIn.accountId);
        return ended;
      }),

    releaseFirstRunSignIn: () =>
      run('releaseFirstRunSignIn', async () => {
        const signIn = account.current();
        if (signIn !== null) await bond.release(signIn.accountId);
        return DONE;
      }),

    confirmAccount: () =>
      run('confirmAccount', async lockBegan => {
        const early = await confirmationProblem();
        if (early !== null) return early;
        const reported = await waits.unlessLocked(account.confirmThisComputer());
        if (!reported.ok && account.current() === null && !lockBegan()) {
          // The service ended the sign-in, so that no further yes would help.
          await endConfirmation();
          return refused('sign-in-failed');
        }
        if (!reported.ok) return reported;
        const late = await confirmationProblem();
        if (late !== null) return late;

        const held = take();
        if (held === null) return refuse('LOCAL_ACCESS_NOT_NOW');
        const answer = await channel.confirm(held.pendingId, chosenLanguage());
        if (!answer.ok) {
          if (answer.code === 'LOCAL_ACCOUNT_CONFIRMATION_INVALID') {
            await bond.release(held.accountId);
            notices.add('confirmation-expired');
          }
          await settling.settle();
          return refused(answer.code);
        }
        return complete(answer.value, lockBegan);
      }),

    refuseAccount: () =>
      run('refuseAccount', async () => {
        if (memory.confirmation === null) return refuse('LOCAL_ACCESS_NOT_NOW');
        await endConfirmation();
        return DONE;
      }),

    signInToWorkspace,
    expireConfirmation,
    /** A lock takes the waiting sign-in away; answers its account. */
    dropConfirmation() {
      const held = take();
      move('confirmationOver');
      return held?.accountId ?? null;
    },
    /** Lets that account go, unless a yes on its way has bound the workspace to it. */
    async releaseIfUnbound(accountId: string) {
      const status = await channel.status();
      if (!status.ok || status.value.person !== 'none') return;
      const released = bond.release(accountId);
      // Where a PIN may be typed, nobody waits for the service.
      if (memory.state === 'first-run') await released;
    },
  });

  function chosenLanguage() {
    const language = safely(() => firstRunLanguage?.() ?? null, null);
    return isInterfaceLanguage(language) ? language : null;
  }
}

/**
 * By what the person recognises the account that signed in, or null when nothing can be shown.
 * It is only shown: which account is bound stays the backend's decision.
 */
async function shownAccount(
  account: AccountPort,
  accountId: string,
): Promise<Omit<PendingAccount, 'expiresAtMs'> | null> {
  const known = await account.signedInAs();
  if (!known.ok || known.value.accountId !== accountId) return null;
  if (known.value.maskedEmail) return { shownEmail: known.value.maskedEmail, shownName: null };

  const person = await account.whoSignedIn();
  if (!person.ok || person.value.accountId !== accountId || person.value.maskedEmail) return null;
  const name = person.value.displayName?.asText();
  return name !== undefined && isShownName(name) ? { shownEmail: null, shownName: name } : null;
}

const MOST_CODE_POINTS = 256;
/** Characters that are not seen, or that change how their neighbours are seen. */
const NOT_PLAIN_TEXT = /[\p{Cc}\p{Cf}\p{Zl}\p{Zp}\p{Default_Ignorable_Code_Point}]/u;

function isShownName(name: string): boolean {
  return /\S/u.test(name) && !NOT_PLAIN_TEXT.test(name) && [...name].length <= MOST_CODE_POINTS;
}
