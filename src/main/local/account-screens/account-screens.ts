/*
 * Checks each request from the account screens against the current page and reading, then turns it
 * into a change, a proof or a run on the shared screen flow. Choosing a change only shows its
 * card; confirmPin then proves the PIN and either carries the change out or holds that proof until
 * a second one arrives, a fresh browser sign-in or the recovery key. Page, reading and opening
 * live in the flow, while the time of the last fresh sign-in is kept here. After a proof, a null
 * answer means that the wait no longer counts, so nothing more is drawn.
 */
import { type Outcome, type Refusal, refused } from '../../../shared/coded-error.ts';
import { isAcceptableDeviceName } from '../../../shared/computer-names.ts';
import type { AccountChange } from '../../../shared/contracts/account-screens-view.ts';
import type { CodedProblem, SignInWay } from '../../../shared/contracts/local-window-contract.ts';
import { safely } from '../../../shared/guarded.ts';
import { type Clock, systemClock } from '../../../shared/timers.ts';
import type { LocalApplication } from '../application/local-application.ts';
import {
  type ChangePorts,
  carryOut,
  keepAccount,
  NOTHING_TO_SAY,
  type StepEnd,
  says,
} from './account-changes.ts';
import { type Offers, pageView } from './account-page.ts';
import type { ScreensClient } from './account-reading.ts';
import { offerFor } from './account-rows.ts';
import { codeSentence } from './account-sentences.ts';
import { screenFlow } from './screen-flow.ts';

/** Asked of the application under its own names. */
type Asked = Pick<
  LocalApplication,
  | 'confirmPinForAccount'
  | 'changePin'
  | 'renewRecoveryKey'
  | 'confirmRecoveryKeyForAccount'
  | 'recoveryKeyMadeInThisRun'
  | 'signInAgain'
  | 'accountSuspended'
  | 'boundEmail'
  | 'removalOffered'
  | 'sendDocumentAcceptances'
  | 'accountHas'
>;

export interface AccountScreensPorts extends Asked, Pick<ChangePorts, 'saveExport' | 'formatDate'> {
  /** The open workspace has one, and these screens lie above it. */
  accountClient(): ScreensClient;
  /** A new sign-in can help now. */
  signInWanted(): boolean;
  /** There is something else to draw. */
  onChange(): void;
  readonly clock?: Clock | undefined;
}

export type AccountScreens = ReturnType<typeof createAccountScreens>;

/** So long a confirmed PIN waits for the second proof. */
const HELD_PIN_PROOF_MS = 60_000;
/** The service takes a sign-in as fresh for about this long. */
const FRESH_SIGN_IN_MAX_AGE_MS = 120_000;
/**
 * These need a browser sign-in after the PIN, but only while the reading says freshSignInRequired.
 * 'delete-suspended' is not among them, because its second proof is the recovery key.
 */
const FRESH_CHANGES: readonly AccountChange['kind'][] = [
  'remove',
  'keep-remove',
  'delete',
  'export',
];

/** The screens about the person's account, above the open workspace. False: nothing happened. */
export function createAccountScreens(ports: AccountScreensPorts) {
  const { clock = systemClock, formatDate } = ports;
  const flow = screenFlow(ports);
  // The functions may be taken out once, but page, reading and opening are getters: read them
  // through flow each time, or an old value stays.
  const { isFree, show, choose, finish, load, run, whileBusy } = flow;
  /** When the browser brought a fresh sign-in for a change. */
  let freshAt: number | null = null;

  // A true answer bars 'delete-suspended' from its second proof, both in confirmPin and in
  // confirmRecoveryKeyProof.
  const keyMadeThisRun = () => safely(ports.recoveryKeyMadeInThisRun, true);
  const isSuspended = () => !flow.reading.signedIn && safely(ports.accountSuspended, false);
  const isSignInOffered = () => !flow.reading.signedIn && safely(ports.signInWanted, false);

  function offers(): Offers {
    return {
      suspended: isSuspended(),
      signInOffered: isSignInOffered(),
      boundEmail: isSignInOffered() ? safely(ports.boundEmail, null) : null,
      removalOffered: safely(ports.removalOffered, false),
      keyMadeThisRun: keyMadeThisRun(),
    };
  }

  function carryOutHere(change: AccountChange): Promise<StepEnd> {
    // Each opening is a new object, so this comparison also notices screens that were closed and
    // opened again.
    const mine = flow.opening;
    return carryOut(change, {
      client: ports.accountClient(),
      formatDate,
      now: clock.now,
      freshRefusal: () => ({ key: isFreshSignInStale() ? 'reauthStale' : 'reauthNoTime' }),
      // No dialog over a workspace that was locked meanwhile.
      saveExport: async (text, fileName) =>
        flow.opening === mine ? ports.saveExport(text, fileName) : 'cancelled',
    });
  }

  // With freshAt at 10_000, an elapsed time of 130_000 is still fresh and 130_001 is stale.
  // Without any fresh sign-in the answer is false, which leads to 'reauthNoTime'.
  function isFreshSignInStale(): boolean {
    return freshAt !== null && clock.elapsed() - freshAt > FRESH_SIGN_IN_MAX_AGE_MS;
  }

  /** Null when the screens were closed meanwhile. */
  function prove(ask: () => Promise<Outcome>): Promise<Outcome | null> {
    // whileBusy doesn't catch a failure: a rejected promise would leave the flow waiting, and
    // isFree false, until the screens close. So it becomes a refusal here.
    return whileBusy({ ...flow.page, pinError: null }, () =>
      ask().catch(() => refused('LOCAL_ACCESS_FAILED')),
    );
  }

  /** The card stays, with what was wrong. */
  function refuseSecret({ code, retryAfterSeconds }: Refusal): true {
    // Spreading undefined or 0 adds no field, so the wait is named only when there is one.
    const pinError: CodedProblem = { code, ...(retryAfterSeconds && { retryAfterSeconds }) };
    // The change and pinHeldAt stay on the page, so after a refused recovery key another can be
    // tried while the PIN proof still holds.
    return show({ ...flow.page, pinError });
  }

  /** The change whose PIN waits for its second proof. One that waited too long is asked for again. */
  function provedByPin(): AccountChange | null {
    const { change, pinHeldAt } = flow.page;
    if (!isFree() || change === null || pinHeldAt === null) return null;
    // A PIN held at 5_000 counts up to and including 65_000.
    if (clock.elapsed() - pinHeldAt <= HELD_PIN_PROOF_MS) return change;
    // confirmPin refuses while pinHeldAt is set, so it has to be cleared before the PIN can be
    // entered again for the same change.
    show({ ...flow.page, pinHeldAt: null, pinError: null });
    return null;
  }

  async function signInWith(pin: string, way: SignInWay | undefined): Promise<boolean> {
    if (!isSignInOffered()) return false;
    const mine = flow.opening;
    // Handed to signInAgain as a callback. The opening is compared because show draws even when
    // the screens are closed.
    const proved = () => flow.opening === mine && show({ ...flow.page, screen: 'working' });
    const answer = await prove(() => ports.signInAgain(pin, way, proved));
    if (answer === null) return true;
    if (answer.ok) return load('account');
    // Only a PIN refusal leaves the card up for another try; other codes end on the 'done' screen.
    if (answer.code.startsWith('LOCAL_PIN_')) return refuseSecret(answer);
    const key = SIGN_IN_SENTENCES[answer.code];
    return finish(says(key === undefined ? codeSentence(answer.code) : { key }));
  }

  async function renewRecoveryKey(pin: string): Promise<boolean> {
    // Both calls share one wait, so no other step gets in between. A refused PIN becomes the
    // answer and the key is not renewed.
    const answer = await prove(async () => {
      const proof = await ports.confirmPinForAccount(pin);
      return proof.ok ? ports.renewRecoveryKey() : proof;
    });
    return answer === null || answer.ok || refuseSecret(answer);
  }

  return Object.freeze({
    isOpen: () => flow.opening !== null,
    open: flow.open,
    close() {
      // Otherwise the next opening would judge its sign-in by the time of this one.
      freshAt = null;
      flow.close();
    },
    /** Null while closed. */
    view: () => (flow.opening === null ? null : pageView(flow, offers(), formatDate)),

    removeComputer(deviceId: string) {
      const computer = flow.reading.computers.find(one => one.deviceId === deviceId);
      // The reading decides the kind of removal, not the caller. An unknown deviceId or a computer
      // without an offer ends in false.
      const offer = computer && offerFor(computer, flow.reading);
      if (!isFree() || !offer) return false;
      return choose({ kind: offer, deviceId, name: computer.name });
    },
    renameComputer(name: string) {
      const computer = flow.reading.computers.find(({ current }) => current);
      if (!isFree() || flow.page.screen !== 'rename' || !computer) return false;
      if (!isAcceptableDeviceName(name)) return false;
      return choose({ kind: 'rename', deviceId: computer.deviceId, name });
    },
    keepAccount(deviceId?: string) {
      const { details, computers } = flow.reading;
      const offer = flow.page.end.keepRemoveOffer;
      // With an offer the service has said so itself, though the account may not have been read since.
      const deletionWaits = Boolean(details?.deletion || offer);
      if (!isFree() || !deletionWaits) return false;
      // This calls the imported keepAccount, as a method's name is not in scope in its own body.
      // It runs without card or PIN, whereas removing a computer as well goes through both.
      if (deviceId === undefined) return run(null, () => keepAccount(ports.accountClient()));
      // The offer comes last, so a computer that is also in the reading takes its name from there.
      const known = [...computers.filter(({ current }) => !current), offer];
      const computer = known.find(one => one?.deviceId === deviceId);
      return computer ? choose({ kind: 'keep-remove', deviceId, name: computer.name }) : false;
    },
    deleteAccount() {
      const { page, reading } = flow;
      if (!isFree()) return false;
      // Details that were not read give undefined, not null, so deletion is refused then, as it is
      // when one already waits.
      if (reading.signedIn) return reading.details?.deletion === null && choose({ kind: 'delete' });
      return page.screen === 'account' && isSuspended() && choose({ kind: 'delete-suspended' });
    },
    downloadAccountDetails: () =>
      isFree() && flow.reading.details !== null && choose({ kind: 'export' }),
    signInToAccount(way?: SignInWay) {
      if (!isFree() || flow.page.screen !== 'account' || !isSignInOffered()) return false;
      const { ways } = flow.reading;
      // With one way there is nothing to choose: the card names none.
      if (ways.length < 2) {
        // This covers an empty list too. 'email' is accepted but left out of the change, so
        // signInWith passes on no way.
        return (way === undefined || way === 'email') && choose({ kind: 'sign-in' });
      }
      return way !== undefined && ways.includes(way) && choose({ kind: 'sign-in', way });
    },

    async confirmPin(pin: string) {
      const { screen, change, pinHeldAt } = flow.page;
      if (!isFree() || screen !== 'change' || change === null) return false;
      if (change.kind === 'pin') return false;
      if (change.kind === 'sign-in') return signInWith(pin, change.way);
      if (change.kind === 'recovery-key') return renewRecoveryKey(pin);
      // A second confirmation would start the minute anew.
      if (pinHeldAt !== null) return false;
      const ofSuspended = change.kind === 'delete-suspended';
      if (ofSuspended && keyMadeThisRun()) return false;
      const proof = await prove(() => ports.confirmPinForAccount(pin));
      if (proof === null) return true;
      if (!proof.ok) return refuseSecret(proof);
      // With freshSignInRequired, 'export' is held for the browser while 'rename' runs straight
      // after the PIN.
      const wantsFreshSignIn =
        flow.reading.details?.freshSignInRequired === true && FRESH_CHANGES.includes(change.kind);
      return ofSuspended || wantsFreshSignIn
        ? show({ ...flow.page, pinHeldAt: clock.elapsed() })
        : run(change, () => carryOutHere(change));
    },
    async changePin(oldPin: string, newPin: string) {
      if (!isFree() || flow.page.change?.kind !== 'pin') return false;
      const answer = await prove(() => ports.changePin(oldPin, newPin));
      if (answer === null) return true;
      return answer.ok ? finish(says({ key: 'pinChanged' })) : refuseSecret(answer);
    },
    async confirmRecoveryKeyProof(key: string) {
      const change = provedByPin();
      if (change?.kind !== 'delete-suspended' || keyMadeThisRun()) return false;
      const proof = await prove(() => ports.confirmRecoveryKeyForAccount(key));
      if (proof === null) return true;
      return proof.ok ? run(change, () => carryOutHere(change)) : refuseSecret(proof);
    },
    async startFreshSignIn() {
      const change = provedByPin();
      if (change === null || change.kind === 'delete-suspended') return false;
      const mine = flow.opening;
      // run replaces the page and drops pinHeldAt, so after a failed sign-in the PIN is needed
      // again.
      return run(change, async () => {
        const answer = await ports.accountClient().reauthenticate({ authentication: 'fresh' });
        if (!answer.ok) return says(codeSentence(answer.code));
        // Whoever locked the workspace while the browser was open wants nothing changed any more.
        if (flow.opening !== mine) return NOTHING_TO_SAY;
        // Set only once the browser has answered, so the time spent there doesn't count, and
        // before carryOutHere, whose freshRefusal reads it.
        freshAt = clock.elapsed();
        return carryOutHere(change);
      });
    },
    signInAgain() {
      if (!isFree()) return false;
      const fresh = flow.reading.details?.freshSignInRequired === true;
      const step = async () => {
        const options = fresh ? ({ authentication: 'fresh' } as const) : {};
        const answer = await ports.accountClient().reauthenticate(options);
        return answer.ok ? NOTHING_TO_SAY : says(codeSentence(answer.code));
      };
      // Without the third argument a null change would lead to 'account'.
      return run(null, step, 'computers');
    },
    // From 'rename' or a card this leads back to 'account'.
    readAgain: () => isFree() && load(flow.page.screen === 'computers' ? 'computers' : 'account'),
  });
}

/**
 * Codes not listed here fall back to codeSentence.
 */
const SIGN_IN_SENTENCES: Readonly<
  Record<string, 'signInOtherAccount' | 'signInNoAccountHere' | undefined>
> = {
  LOCAL_ACCOUNT_OTHER_ACCOUNT: 'signInOtherAccount',
  'signup-code-required': 'signInNoAccountHere',
};
