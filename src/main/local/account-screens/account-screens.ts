import { type Outcome, type Refusal, refused } from '../../../shared/coded-error.ts';
import type { CodedProblem, SignInWay } from '../../../shared/contracts/local-window-contract.ts';
import { safely } from '../../../shared/guarded.ts';
import { type Clock, systemClock } from '../../../shared/timers.ts';
import type { LocalVimraAccountClient } from '../account/account-client.ts';
import { isAcceptableDeviceName } from '../account/service/device-names.ts';
import type { AccountScreen, AccountScreens } from '../windows/controller-ports.ts';
import {
  type Change,
  type ChangePorts,
  carryOut,
  keepAccount,
  type StepEnd,
  says,
} from './account-changes.ts';
import { type AccountReading, hasSignIn, NOTHING_READ, readAccount } from './account-reading.ts';
import { offerFor } from './account-rows.ts';
import { codeSentence, onlyTheConnectionEnded } from './account-sentences.ts';
import { ACCOUNT_PAGE, type Offers, type Page, pageView } from './page.ts';

export interface AccountScreensPorts extends Pick<ChangePorts, 'saveExport' | 'formatDate'> {
  /** Null until the application has made it. */
  client(): LocalVimraAccountClient | null;
  /** The PIN as the proof of one change, with the lock screen's counter and wait. */
  confirmPin(pin: string): Promise<Outcome>;
  /** The second proof for the deletion of a suspended account. */
  confirmRecoveryKeyProof(key: string): Promise<Outcome>;
  /** The PIN, then a new sign-in to the workspace's own account in the browser. */
  signIn(pin: string, way?: SignInWay): Promise<Outcome>;
  /** A new sign-in can help now. */
  signInWanted(): boolean;
  suspended(): boolean;
  recoveryKeyMadeThisRun(): boolean;
  removalOffered(): boolean;
  /** Waited for before each reading of the account. */
  beforeRead(): Promise<void>;
  /** There is something else to draw. */
  onChange(): void;
  readonly clock?: Clock | undefined;
}

/** So long a confirmed PIN waits for the second proof. */
const HELD_PIN_PROOF_MS = 60_000;
/** The service takes a sign-in as fresh for about this long. */
const FRESH_SIGN_IN_MAX_AGE_MS = 120_000;
const FRESH_CHANGES: readonly Change['kind'][] = ['remove', 'keep-remove', 'delete', 'export'];

/** The screens about the person's account, above the open workspace. */
export function createAccountScreens(ports: AccountScreensPorts): AccountScreens {
  const { clock = systemClock, formatDate } = ports;
  /** Another with each opening: what an earlier one still waits for changes nothing. */
  let opening: object | null = null;
  let page = ACCOUNT_PAGE;
  let reading = NOTHING_READ;
  let busy = false;
  /** When the browser brought a fresh sign-in for a change. */
  let freshAt: number | null = null;
  let unwatch = () => {};

  const isFree = () => opening !== null && !busy;
  const keyMadeThisRun = () => safely(ports.recoveryKeyMadeThisRun, true);
  const isSuspended = () => !reading.signedIn && safely(ports.suspended, false);
  const isSignInOffered = () =>
    !reading.signedIn && !isSuspended() && safely(ports.signInWanted, false);

  function offers(): Offers {
    return {
      suspended: isSuspended(),
      signInOffered: isSignInOffered(),
      removalOffered: safely(ports.removalOffered, false),
      keyMadeThisRun: keyMadeThisRun(),
    };
  }

  function show(next: Page): true {
    page = next;
    ports.onChange();
    return true;
  }

  function choose(change: Change): true {
    return show({ ...ACCOUNT_PAGE, screen: 'change', change });
  }

  function go(screen: AccountScreen): true {
    const { signedIn, details } = reading;
    if (screen === 'delete' && signedIn && details?.deletion === null) {
      return choose({ kind: 'delete' });
    }
    const shown = signedIn && (screen === 'computers' || screen === 'rename') ? screen : 'account';
    return show({ ...ACCOUNT_PAGE, screen: shown });
  }

  /** Lets the person wait for the work; null when the screens were closed meanwhile. */
  async function whileBusy<T>(shown: Page, work: () => Promise<T>): Promise<T | null> {
    const mine = opening;
    busy = true;
    show(shown);
    const result = await work();
    if (opening !== mine) return null;
    busy = false;
    return result;
  }

  function read(change: Change | null = null): Promise<AccountReading | null> {
    return whileBusy({ ...ACCOUNT_PAGE, screen: 'working', change }, () =>
      readAccount(ports.client(), ports.beforeRead).catch(() => ({
        ...NOTHING_READ,
        refusal: codeSentence('unexpected-failure'),
      })),
    );
  }

  async function load(next: AccountScreen): Promise<true> {
    const newest = await read();
    if (newest === null) return true;
    reading = newest;
    return newest.refusal === null ? go(next) : finish(says(newest.refusal));
  }

  function finish(end: StepEnd, change: Change | null = null): true {
    return show({ ...ACCOUNT_PAGE, screen: 'done', end, change });
  }

  async function run(change: Change | null, step: () => Promise<StepEnd>): Promise<true> {
    const end = await whileBusy({ ...ACCOUNT_PAGE, screen: 'working', change }, () =>
      step().catch(() => says(codeSentence('unexpected-failure'))),
    );
    if (end === null) return true;
    const newest = await read(change);
    if (newest === null) return true;
    reading = newest;
    const sentences = newest.signedIn
      ? end.sentences
      : end.sentences.filter(sentence => !onlyTheConnectionEnded(sentence));
    if (sentences.length > 0) return finish({ ...end, sentences }, change);
    return go(change && 'deviceId' in change ? 'computers' : 'account');
  }

  function carryOutHere(client: LocalVimraAccountClient, change: Change): Promise<StepEnd> {
    const mine = opening;
    return carryOut(change, {
      client,
      formatDate,
      now: clock.now,
      freshRefusal: () => ({ key: isFreshSignInStale() ? 'reauthStale' : 'reauthNoTime' }),
      // No dialog over a workspace that was locked meanwhile.
      saveExport: async (text, fileName) =>
        opening === mine ? ports.saveExport(text, fileName) : 'cancelled',
    });
  }

  function isFreshSignInStale(): boolean {
    return freshAt !== null && clock.elapsed() - freshAt > FRESH_SIGN_IN_MAX_AGE_MS;
  }

  /** Null when the screens were closed meanwhile. */
  function prove(ask: () => Promise<Outcome>): Promise<Outcome | null> {
    return whileBusy({ ...page, pinError: null }, () =>
      ask().catch(() => refused('LOCAL_ACCESS_FAILED')),
    );
  }

  /** The card stays, with what was wrong. */
  function refuseSecret({ code, retryAfterSeconds }: Refusal): true {
    const pinError: CodedProblem = { code, ...(retryAfterSeconds && { retryAfterSeconds }) };
    return show({ ...page, pinError });
  }

  /** The change whose PIN waits for its second proof. One that waited too long is asked for again. */
  function provedByPin(): Change | null {
    const { change, pinHeldAt } = page;
    if (!isFree() || change === null || pinHeldAt === null) return null;
    if (clock.elapsed() - pinHeldAt <= HELD_PIN_PROOF_MS) return change;
    show({ ...page, pinHeldAt: null, pinError: null });
    return null;
  }

  async function signInWith(pin: string, way: SignInWay | undefined): Promise<boolean> {
    if (!isSignInOffered()) return false;
    const answer = await prove(() => ports.signIn(pin, way));
    if (answer === null) return true;
    if (answer.ok) return load('account');
    if (answer.code.startsWith('LOCAL_PIN_')) return refuseSecret(answer);
    const key = SIGN_IN_SENTENCES[answer.code];
    return finish(says(key === undefined ? codeSentence(answer.code) : { key }));
  }

  return Object.freeze<AccountScreens>({
    isOpen: () => opening !== null,
    open(screen) {
      if (busy) return;
      if (opening !== null) {
        go(screen);
        return;
      }
      opening = {};
      const client = ports.client();
      unwatch =
        client?.onChange(() => {
          if (isFree() && hasSignIn(client) !== reading.signedIn) void load('account');
        }) ?? (() => {});
      void load(screen);
    },
    close() {
      unwatch();
      opening = null;
      page = ACCOUNT_PAGE;
      reading = NOTHING_READ;
      busy = false;
      freshAt = null;
    },
    view: () => (opening === null ? null : pageView(page, reading, offers(), busy, formatDate)),

    removeComputer(deviceId) {
      const computer = reading.computers.find(one => one.deviceId === deviceId);
      const offer = computer && offerFor(computer, reading);
      if (!isFree() || !offer) return false;
      return choose({ kind: offer, deviceId, name: computer.name });
    },
    renameComputer(name) {
      const computer = reading.computers.find(({ current }) => current);
      if (!isFree() || page.screen !== 'rename' || !computer) return false;
      if (!isAcceptableDeviceName(name)) return false;
      return choose({ kind: 'rename', deviceId: computer.deviceId, name });
    },
    keepAccount(deviceId) {
      const client = ports.client();
      if (!isFree() || !reading.details?.deletion || client === null) return false;
      if (deviceId === undefined) return run(null, () => keepAccount(client));
      const known = [
        ...reading.computers.filter(({ current }) => !current),
        page.end.keepRemoveOffer,
      ];
      const computer = known.find(one => one?.deviceId === deviceId);
      return computer ? choose({ kind: 'keep-remove', deviceId, name: computer.name }) : false;
    },
    deleteAccount() {
      if (!isFree()) return false;
      if (reading.signedIn) return reading.details?.deletion === null && choose({ kind: 'delete' });
      return page.screen === 'account' && isSuspended() && choose({ kind: 'delete-suspended' });
    },
    downloadAccountDetails: () =>
      isFree() && reading.details !== null && choose({ kind: 'export' }),
    signInToAccount(way) {
      if (!isFree() || page.screen !== 'account' || !isSignInOffered()) return false;
      const { ways } = reading;
      // With one way there is nothing to choose: the card names none.
      if (ways.length < 2) {
        return (way === undefined || way === 'email') && choose({ kind: 'sign-in' });
      }
      return way !== undefined && ways.includes(way) && choose({ kind: 'sign-in', way });
    },

    async confirmPin(pin) {
      const client = ports.client();
      const { screen, change, pinHeldAt } = page;
      if (!isFree() || screen !== 'change' || change === null || client === null) return false;
      if (change.kind === 'sign-in') return signInWith(pin, change.way);
      if (pinHeldAt !== null) return false;
      const ofSuspended = change.kind === 'delete-suspended';
      if (ofSuspended && keyMadeThisRun()) return false;
      const proof = await prove(() => ports.confirmPin(pin));
      if (proof === null) return true;
      if (!proof.ok) return refuseSecret(proof);
      const wantsFreshSignIn =
        reading.details?.freshSignInRequired === true && FRESH_CHANGES.includes(change.kind);
      return ofSuspended || wantsFreshSignIn
        ? show({ ...page, pinHeldAt: clock.elapsed() })
        : run(change, () => carryOutHere(client, change));
    },
    async confirmRecoveryKeyProof(key) {
      const client = ports.client();
      const change = provedByPin();
      if (change?.kind !== 'delete-suspended' || client === null || keyMadeThisRun()) return false;
      const proof = await prove(() => ports.confirmRecoveryKeyProof(key));
      if (proof === null) return true;
      return proof.ok ? run(change, () => carryOutHere(client, change)) : refuseSecret(proof);
    },
    async startFreshSignIn() {
      const client = ports.client();
      const change = provedByPin();
      if (change === null || change.kind === 'delete-suspended' || client === null) return false;
      const mine = opening;
      return run(change, async () => {
        const answer = await client.reauthenticate({ authentication: 'fresh' });
        if (!answer.ok) return says(codeSentence(answer.code));
        // Whoever locked the workspace while the browser was open wants nothing changed any more.
        if (opening !== mine) return says();
        freshAt = clock.elapsed();
        return carryOutHere(client, change);
      });
    },
    async signInAgain() {
      const client = ports.client();
      if (!isFree() || client === null) return false;
      const fresh = reading.details?.freshSignInRequired === true;
      const answer = await whileBusy({ ...ACCOUNT_PAGE, screen: 'working' }, () =>
        client.reauthenticate(fresh ? { authentication: 'fresh' } : {}),
      );
      if (answer === null) return true;
      return answer.ok ? load('computers') : finish(says(codeSentence(answer.code)));
    },
    readAgain: () => isFree() && load(page.screen === 'computers' ? 'computers' : 'account'),
  });
}

const SIGN_IN_SENTENCES: Readonly<
  Record<string, 'signInOtherAccount' | 'signInNoAccountHere' | undefined>
> = {
  LOCAL_ACCOUNT_OTHER_ACCOUNT: 'signInOtherAccount',
  'signup-code-required': 'signInNoAccountHere',
};
