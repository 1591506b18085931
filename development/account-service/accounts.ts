/*
 * Decides who gets into an account, which computer gives up its place, and when an account ends.
 * Sign-ins arrive through `enter` or `takePlace`, which both finish in `signedIn`, while computers
 * with a session use `remove`, `askDeletion` and `keep`. They work on the shared `entries` in
 * place, and `note` leaves word of the changes in the account itself. An ended account stays in
 * the list with the state 'deleted', and the lookups here pass over it. `endDue` has to run before
 * a request is answered, or an account past its due time would still count as alive.
 */
import { randomUUID } from 'node:crypto';
import type { DeviceRegistration } from '../../src/main/local/account/service/account-service.ts';
import type { NoticeComputer } from '../../src/main/local/account/service/answers/notice-answers.ts';
import {
  isBoolean,
  listOf,
  nullable,
  type Read,
  text,
  whole,
} from '../../src/shared/strict-read.ts';
import type { AccountEntry, ComputerEntry, NoticeEntry } from './account-book.ts';
import { insist } from './refusal.ts';
import type { Caller } from './sessions.ts';
import type { SignedIn } from './sign-in-checks.ts';

/** What the service's owner sets. */
export const RULES = {
  maxDevices: whole(1, 50),
  /** Who signs up through Google, Apple or Microsoft brings one of these; null asks for none. */
  invitationCodes: nullable(listOf(text(128))),
  freshSignInRequired: isBoolean,
  /** 0 ends an account as soon as it is asked. */
  deletionWaitDays: whole(0),
  /** A computer seen so lately isn't removed for a new one. */
  recentHours: whole(0),
  microsoftOffered: isBoolean,
};
/**
 * Derived from the guards in `RULES`, so a new rule needs its guard there and its default in
 * `USUAL_RULES`.
 */
export type ServiceRules = Read<typeof RULES, Record<never, never>>;

/**
 * The starting values, which the service's options may override. A command that sets rules puts a
 * new object in their place, so code here calls `rules()` each time and doesn't hold on to the
 * result.
 */
export const USUAL_RULES: ServiceRules = Object.freeze({
  maxDevices: 5,
  invitationCodes: null,
  freshSignInRequired: false,
  deletionWaitDays: 30,
  recentHours: 24,
  microsoftOffered: true,
});

interface NamedComputers {
  readonly removed?: ComputerEntry;
  readonly added?: ComputerEntry;
  readonly acting?: ComputerEntry;
}

const FRESH_SECONDS = 600;
const DAY_MS = 86_400_000;

export type Accounts = ReturnType<typeof accountsOf>;

/** The rules of accounts and their computers; the sessions are another matter. */
export function accountsOf(entries: AccountEntry[], rules: () => ServiceRules, now: () => number) {
  const instant = () => new Date(now()).toISOString();
  // Since deleted accounts are passed over, a person whose account has ended can sign up again
  // under the same subject and gets a new account.
  const accountOf = ({ subject }: SignedIn) =>
    entries.find(entry => entry.subject === subject && entry.state !== 'deleted');

  /** Tells the account's other computers. */
  function note(
    account: AccountEntry,
    kind: NoticeEntry['kind'],
    { removed, added, acting }: NamedComputers,
  ) {
    // Newest first, which is what lets the cut below drop the oldest.
    account.notices.unshift({
      id: randomUUID(),
      kind,
      createdAt: instant(),
      removedDevice: removed
        ? {
            deviceId: removed.deviceId,
            platform: removed.platform,
            registeredAt: removed.createdAt,
          }
        : null,
      newDevice: named(added),
      actingDevice: named(acting),
    });
    // Keeps the first 100, so the 101st notice pushes out the oldest one.
    account.notices.splice(100);
  }

  // An account stays with the way by which it was made: the same subject arriving by another way
  // is refused, not switched over.
  function insistUsable(account: AccountEntry, { way }: SignedIn) {
    insist(account.state !== 'suspended', 'account-suspended');
    insist(account.way === way, 'signup-way-mismatch');
  }

  function signUp({ subject, way, email, name }: SignedIn, invitationCode?: string): AccountEntry {
    const { invitationCodes } = rules();
    // The codes are checked before the account is made, so a refused sign-up leaves nothing in
    // `entries`. Platform e-mail sign-ups need no code even when a list is set.
    if (invitationCodes && way !== 'platform-email') {
      insist(invitationCode !== undefined, 'signup-code-required');
      insist(invitationCodes.includes(invitationCode), 'signup-code-refused');
    }
    const account: AccountEntry = {
      accountId: randomUUID(),
      subject,
      way,
      email,
      name,
      createdAt: instant(),
      state: 'active',
      confirmed: false,
      documents: [],
      deletion: null,
      computers: [],
      removedComputers: [],
      notices: [],
    };
    entries.push(account);
    return account;
  }

  // Checks neither the limit nor whether the key is taken; callers do both first. The `authTime`
  // of 0 stands only until `signedIn` writes the real one.
  function register(account: AccountEntry, jkt: string, device: DeviceRegistration) {
    const at = instant();
    const times = { createdAt: at, lastSeenAt: at, signedInAt: at, authTime: 0 };
    const computer = { deviceId: randomUUID(), jkt, ...device, ...times, chain: null };
    account.computers.push(computer);
    return computer;
  }

  // The common last step of `enter` and `takePlace`. It comes after their checks, so a refused
  // request never spends the sign-in. E-mail and name are taken over from the directory at each
  // sign-in.
  function signedIn(account: AccountEntry, computer: ComputerEntry, signIn: SignedIn): Caller {
    Object.assign(account, { email: signIn.email, name: signIn.name });
    Object.assign(computer, { signedInAt: instant(), authTime: signIn.authTime });
    signIn.spend();
    return { account, computer };
  }

  // The computer must be in the account: for a stranger `indexOf` gives -1, and `splice` would
  // then take out the last computer instead.
  function drop(account: AccountEntry, computer: ComputerEntry) {
    account.computers.splice(account.computers.indexOf(computer), 1);
    account.removedComputers.push(computer);
  }

  // One key may belong to one living account only. The person's own account is left out, because
  // there the key simply means a known computer.
  function insistKeyIsFree(jkt: string, account: AccountEntry | undefined) {
    const other = entries.find(
      entry =>
        entry !== account &&
        entry.state !== 'deleted' &&
        entry.computers.some(computer => computer.jkt === jkt),
    );
    insist(!other, 'device-key-in-use');
  }

  // With 24 recent hours, a computer last seen at 09:00 on Monday can be removed from 09:00 on
  // Tuesday, that instant included.
  const isRemovable = ({ lastSeenAt }: ComputerEntry) =>
    Date.parse(lastSeenAt) + rules().recentHours * 3_600_000 <= now();

  /** The account of somebody who may take a computer's place, or a refusal. */
  function forWayBack(signIn: SignedIn, jkt: string): AccountEntry {
    const account = accountOf(signIn);
    insist(account, 'not-found');
    insistUsable(account, signIn);
    const known = account.computers.some(computer => computer.jkt === jkt);
    // The way back is only for a new key that meets a full account; anybody else can use `enter`.
    // The comparison is `>=` because the limit may have been lowered below the number of computers
    // already there.
    insist(!known && account.computers.length >= rules().maxDevices, 'recovery-not-needed');
    return account;
  }

  function insistFresh({ computer }: Caller) {
    // Credentials typed at second 1000 count as fresh until just before second 1600. When the rule
    // is off, their age doesn't matter.
    const fresh = computer.authTime + FRESH_SECONDS > now() / 1000;
    insist(fresh || !rules().freshSignInRequired, 'fresh-sign-in-required');
  }

  return Object.freeze({
    note,
    isRemovable,
    forWayBack,
    insistFresh,

    /** The person's computer in their account, either of them new where need be. */
    enter(signIn: SignedIn, jkt: string, device: DeviceRegistration, invitationCode?: string) {
      const known = accountOf(signIn);
      if (known) insistUsable(known, signIn);
      // Comes before `signUp`, so that a key in use elsewhere doesn't leave an empty account
      // behind.
      insistKeyIsFree(jkt, known);
      const account = known ?? signUp(signIn, invitationCode);
      const present = account.computers.find(computer => computer.jkt === jkt);
      // A known computer only has its details renewed. It takes no further place, so neither the
      // limit nor a notice applies.
      if (present) {
        Object.assign(present, device);
        return signedIn(account, present, signIn);
      }
      insist(account.computers.length < rules().maxDevices, 'device-limit-reached');
      const computer = register(account, jkt, device);
      note(account, 'device-added', { added: computer });
      return signedIn(account, computer, signIn);
    },

    takePlace(signIn: SignedIn, jkt: string, device: DeviceRegistration, removeDeviceId: string) {
      const account = forWayBack(signIn, jkt);
      insistKeyIsFree(jkt, account);
      const removed = account.computers.find(({ deviceId }) => deviceId === removeDeviceId);
      insist(removed, 'not-found');
      // The last check before the first change; a refusal up to here leaves the account as it was.
      insist(isRemovable(removed), 'device-recently-active');
      drop(account, removed);
      const computer = register(account, jkt, device);
      note(account, 'device-removed-by-recovery', { removed, added: computer });
      return signedIn(account, computer, signIn);
    },

    /** Answers whether the account went with its only computer. */
    remove(by: Caller, removeDeviceId: string) {
      const { account, computer } = by;
      const removed = account.computers.find(({ deviceId }) => deviceId === removeDeviceId);
      insist(removed, 'not-found');
      // A computer may remove itself without these checks. They guard the others: the one removed
      // must not have signed in later than the one asking, and while a deletion waits, the one
      // asking must have signed in since it was requested. The instants are ISO strings of one
      // form, so comparing them as text compares them in time.
      if (removed !== computer) {
        insist(removed.signedInAt <= computer.signedInAt, 'device-signed-in-later');
        const asked = account.deletion?.requestedAt ?? '';
        insist(computer.signedInAt >= asked, 'deletion-waiting');
        insistFresh(by);
      }
      drop(account, removed);
      note(account, 'device-removed-by-person', { removed, acting: computer });
      // A confirmed account lives on without computers; an unconfirmed one ends with its last.
      if (account.confirmed || account.computers.length > 0) return false;
      // Nobody ever said yes to it, so nobody loses anything.
      account.state = 'deleted';
      return true;
    },

    askDeletion({ account, computer }: Caller) {
      const { deletionWaitDays } = rules();
      if (deletionWaitDays === 0) {
        // A first request with 30 days falls due 2,592,000,000 ms later. Asking again neither
        // moves that date nor adds a notice.
        account.state = 'deleted';
      } else if (account.deletion === null) {
        const dueAt = new Date(now() + deletionWaitDays * DAY_MS).toISOString();
        account.deletion = { requestedAt: instant(), dueAt };
        note(account, 'account-deletion-requested', { acting: computer });
      }
    },

    keep({ account, computer }: Caller) {
      // Without a waiting deletion this does nothing, so it can be repeated without a second
      // notice.
      if (account.deletion === null) return;
      account.deletion = null;
      note(account, 'account-deletion-cancelled', { acting: computer });
    },

    /** Ends the accounts whose waiting time is over. */
    endDue() {
      for (const account of entries) {
        if (account.deletion && Date.parse(account.deletion.dueAt) <= now()) {
          account.state = 'deleted';
          account.deletion = null;
        }
      }
    },
  });
}

/**
 * Copies the values, so a later rename doesn't alter notices already written.
 */
function named(computer: ComputerEntry | undefined): NoticeComputer | null {
  return computer
    ? { deviceId: computer.deviceId, name: computer.name, platform: computer.platform }
    : null;
}
