import {
  CONNECTION_PROVIDERS,
  type ConnectionProvider,
} from '../../../shared/contracts/connection-providers.ts';
import { safely } from '../../../shared/guarded.ts';
import { isAnything, isUuid, oneOf, readMembers, text } from '../../../shared/strict-read.ts';
import { maskEmailAddress } from '../account/service/mask-email-address.ts';

/** Offers to connect the mailbox with which the person just signed in for the first time. */
export type MailAfterSignIn = ReturnType<typeof createMailAfterSignIn>;

interface MailAfterSignInOptions {
  readonly providerOffered: (provider: ConnectionProvider) => boolean;
  readonly currentAccountId: () => string | null;
  /** Whether the workspace is open, so that a connect could start. */
  readonly canStart: () => boolean;
}

/** A port that throws counts as no: nothing is offered on a guess. */
export function createMailAfterSignIn({
  providerOffered,
  currentAccountId,
  canStart,
}: MailAfterSignInOptions) {
  let offer: MailOffer | null = null;

  /** The offer lives only as long as its account is the one signed in. */
  function live(): MailOffer | null {
    if (offer && safely(currentAccountId, null) !== offer.accountId) offer = null;
    return offer;
  }

  function startable(): MailOffer | null {
    const held = live();
    return held && safely(canStart, false) ? held : null;
  }

  return Object.freeze({
    /** A completed sign-in; it ends any earlier offer. */
    noteSignIn(fact: unknown) {
      offer = null;
      const made = mailOfferOf(fact);
      if (made && safely(() => providerOffered(made.provider), false)) offer = made;
    },
    noteAccountChanged() {
      live();
    },
    /** The address to connect, once; null when nothing is offered. */
    take(provider: ConnectionProvider) {
      const held = startable();
      if (held?.provider !== provider) return null;
      offer = null;
      return held.loginHint;
    },
    /** All that a page learns of it. */
    pendingOffer() {
      const held = startable();
      return held && { provider: held.provider, shownAddress: maskEmailAddress(held.loginHint) };
    },
    /** For good; whether there was an offer. */
    decline() {
      const wasOffered = live() !== null;
      offer = null;
      return wasOffered;
    },
    clear() {
      offer = null;
    },
  });
}

type MailOffer = NonNullable<ReturnType<typeof mailOfferOf>>;

function mailOfferOf(fact: unknown) {
  const first = readMembers(fact, {
    firstSignIn: oneOf([true]),
    way: oneOf(CONNECTION_PROVIDERS),
    accountId: isUuid,
    loginHint: isAnything,
  });
  const loginHint = loginHintOf(first?.loginHint);
  if (first === null || loginHint === null) return null;
  return { provider: first.way, accountId: first.accountId, loginHint };
}

/** The address unchanged where a provider's sign-in page may be given it, else null. */
export function loginHintOf(value: unknown): string | null {
  return isAddress(value) && !UNSEEN.test(value) ? value : null;
}

const UNSEEN = /[\p{Cc}\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069\ufeff]/u;
const NAME = String.raw`[^\s@"'<>()[\]\\,;:]{1,64}`;
const LABEL = String.raw`[^\s@"'<>()[\]\\,;:.]+`;
const isAddress = text(320, {
  pattern: new RegExp(String.raw`^${NAME}@(?=.{1,253}$)${LABEL}(?:\.${LABEL})+$`),
});
