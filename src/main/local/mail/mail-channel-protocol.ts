/*
 * Holds the table of scopes for each provider and translates between purposes and scopes. Going
 * out, scopesFor narrows the `requested` list to the purposes of a connect; coming back,
 * grantedPurposes tells which purposes the granted scopes cover, and readAccountFacts turns away
 * an account whose scopes don't cover mail. Both directions read the same table, so a scope added
 * to a purpose must also stand in `requested`, or scopesFor would never ask for it.
 */
import {
  type ConnectionProvider,
  MICROSOFT_PERSONAL_DIRECTORY_ID,
} from '../../../shared/contracts/connection-providers.ts';
import { deepFreeze } from '../../../shared/deep-freeze.ts';
import { recordOf } from '../../../shared/record-of.ts';
import {
  type AccountFacts,
  accountReading,
  googleScope,
} from '../connections/channel/account-facts.ts';

export const MAIL_PURPOSES = Object.freeze(['mail', 'calendar', 'contacts', 'colleagues'] as const);
export type MailPurpose = (typeof MAIL_PURPOSES)[number];

/**
 * The scopes under contactsOptional are asked for along with contacts, but contacts count as
 * granted without them.
 */
type ScopeList = 'requested' | 'contactsOptional' | MailPurpose;

/** What a connect asks of each provider, in this order, and what each purpose needs of it. */
export const LOCAL_MAIL_SCOPES: Readonly<
  Record<ConnectionProvider, Readonly<Record<ScopeList, readonly string[]>>>
> = deepFreeze({
  microsoft: {
    requested: [
      'openid',
      'profile',
      'email',
      'offline_access',
      'User.Read',
      'Mail.ReadWrite',
      'Mail.Send',
      'Calendars.ReadWrite',
      'Contacts.ReadWrite',
      'User.ReadBasic.All',
    ],
    mail: ['Mail.ReadWrite', 'Mail.Send'],
    calendar: ['Calendars.ReadWrite'],
    contacts: ['Contacts.ReadWrite'],
    contactsOptional: [],
    colleagues: ['User.ReadBasic.All'],
  },
  google: {
    requested: [
      'openid',
      ...[
        'userinfo.email',
        'gmail.modify',
        'calendar.events',
        'contacts',
        'contacts.other.readonly',
        'directory.readonly',
      ].map(googleScope),
    ],
    mail: [googleScope('gmail.modify')],
    calendar: [googleScope('calendar.events')],
    contacts: [googleScope('contacts')],
    contactsOptional: [googleScope('contacts.other.readonly')],
    colleagues: [googleScope('directory.readonly')],
  },
});

export const MOST_MAIL_SCOPES = 32;
export const { isAccountId, readGrantedScopes, readFacts } = accountReading({
  // Unlike a drive's, a mailbox's texts may hold single marks of direction, as Hebrew names often do.
  unsafe: /[\p{Cc}\u2028-\u202e\u2066-\u2069]/u,
  googleId: /^[A-Za-z0-9._-]+$/,
  requested: recordOf(['microsoft', 'google'], provider => LOCAL_MAIL_SCOPES[provider].requested),
  mostScopes: MOST_MAIL_SCOPES,
});

export function readAccountFacts(value: unknown): AccountFacts | null {
  const facts = readFacts(value);
  if (!facts || facts.address === null) return null;
  const { mail, colleagues } = grantedPurposes(facts.provider, facts.grantedScopes);
  const isPersonal = facts.directoryId === MICROSOFT_PERSONAL_DIRECTORY_ID;
  // A personal Microsoft account passes, but not with colleagues among its granted purposes, as
  // these belong to an organisation.
  return mail && !(isPersonal && colleagues) ? Object.freeze(facts) : null;
}

/** Which purposes the granted scopes cover. */
export function grantedPurposes(
  provider: ConnectionProvider,
  grantedScopes: readonly string[],
): Readonly<Record<MailPurpose, boolean>> {
  const scopes = LOCAL_MAIL_SCOPES[provider];
  // A purpose needs all of its scopes: Microsoft's mail is false with Mail.ReadWrite alone, as
  // Mail.Send is missing.
  return Object.freeze(
    recordOf(MAIL_PURPOSES, purpose =>
      scopes[purpose].every(scope => grantedScopes.includes(scope)),
    ),
  );
}

/** What a connect for these purposes asks of the provider. */
export function scopesFor(
  provider: ConnectionProvider,
  purposes: readonly MailPurpose[],
): readonly string[] {
  const { requested, contactsOptional, ...scopes } = LOCAL_MAIL_SCOPES[provider];
  // Counted with contacts here, so that leaving contacts out drops the optional scope too.
  const all = { ...scopes, contacts: [...scopes.contacts, ...contactsOptional] };
  const unasked = MAIL_PURPOSES.filter(purpose => !purposes.includes(purpose));
  // Works by removal, so scopes that belong to no purpose, such as openid, stay in. For Google and
  // mail alone, four of the seven requested scopes fall away and openid, userinfo.email and
  // gmail.modify remain.
  return Object.freeze(
    requested.filter(scope => !unasked.some(purpose => all[purpose].includes(scope))),
  );
}
