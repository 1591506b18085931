/** Offers to connect the mailbox with which the person just signed in for the first time. */
export interface MailAfterSignIn {
  noteSignIn(fact: unknown): void;
  noteAccountChanged(): void;
  /** The address to connect, once; null when nothing is offered. */
  take(provider: 'microsoft' | 'google'): string | null;
  pendingOffer(): { readonly provider: string; readonly shownAddress: string } | null;
  decline(): boolean;
  clear(): void;
}

export interface MailAfterSignInOptions {
  readonly providerOffered: (provider: 'microsoft' | 'google') => boolean;
  readonly currentAccountId: () => string | null;
  readonly canStart: () => boolean;
}

/** No build of this edition is registered with a mail provider, so there is nothing to offer. */
export function noMailAfterSignIn(): MailAfterSignIn {
  return Object.freeze({
    noteSignIn: () => {},
    noteAccountChanged: () => {},
    take: () => null,
    pendingOffer: () => null,
    decline: () => false,
    clear: () => {},
  });
}
