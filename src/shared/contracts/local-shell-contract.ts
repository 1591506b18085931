import type { Outcome } from '../coded-error.ts';
import { type Guard, whole } from '../strict-read.ts';
import { CONNECTION_PROVIDERS, type ConnectionProvider } from './connection-providers.ts';
import { LOCAL_ORIGIN } from './local-constants.ts';

/** The only origin whose top frame may use these channels. */
export const LOCAL_SHELL_PAGE_ORIGIN = LOCAL_ORIGIN;

/** A page looks for a contract's name before it relies on the contract. */
export const LOCAL_SHELL_PROTOCOL = 'vimra-local-shell-v1';
export const LOCAL_IDLE_LOCK_PROTOCOL = 'local-idle-lock-hold-v1';
export const LOCAL_OFFERS_PROTOCOL = 'local-shell-offers-v1';
export const LOCAL_LOCK_WHEN_IDLE_PROTOCOL = 'local-lock-when-idle-v1';
export const LOCAL_MAIL_AFTER_SIGN_IN_PROTOCOL = 'local-mail-after-sign-in-v1';
export const LOCAL_COPY_PROTOCOL = 'copy-to-this-computer-v1';

/** The only codes that a refused answer carries. */
export const ANSWER_CODES = Object.freeze([
  'LOCAL_SHELL_CALL_REFUSED',
  'LOCAL_SHELL_CANCELLED',
  'LOCAL_SHELL_NOT_AVAILABLE',
  'LOCAL_SHELL_BUSY',
  'LOCAL_SHELL_FAILED',
] as const);
type AnswerCode = (typeof ANSWER_CODES)[number];

export type ShellAnswer<Members extends object = object> = Outcome<Members, AnswerCode>;

export {
  INTERFACE_LANGUAGES as LOCAL_SHELL_LANGUAGES,
  isInterfaceLanguage as isLocalShellLanguage,
} from '../interface-language.ts';

export type LocalBackupInspectAnswer = ShellAnswer<{
  readonly restorable: boolean;
  /** Why not; null when nothing speaks against it. */
  readonly code: string | null;
  /** When the backup was made; null where it doesn't tell. */
  readonly madeAt: number | null;
}>;

export interface ClearedBrowsingData {
  /** How many of the browsers' partitions were cleared whole. */
  readonly partitions: number;
  /** How many were not, as while a document lies open in one. Absent: none. */
  readonly left?: number;
}

export const NOT_OFFERED_REASONS = Object.freeze([
  'not-registered',
  'switched-off',
  'not-on-this-platform',
] as const);
export type NotOfferedReason = (typeof NOT_OFFERED_REASONS)[number];

export type ProviderOffer =
  { readonly offered: true } | { readonly offered: false; readonly reason: NotOfferedReason };
export type ProviderOffers = Readonly<Record<ConnectionProvider, ProviderOffer>>;
export type LocalShellOffers = Readonly<Record<'mail' | 'files', ProviderOffers>>;
export type LocalShellOffersAnswer = ShellAnswer<{ readonly offers: LocalShellOffers }>;

export const LOCAL_LOCK_WHEN_IDLE_MAX_CHOICES = 8;
const LOCAL_LOCK_WHEN_IDLE_MAX_MINUTES = 24 * 60;
export const isLockWhenIdleMinutes = whole(1, LOCAL_LOCK_WHEN_IDLE_MAX_MINUTES);
export type LocalLockWhenIdleAnswer = ShellAnswer<{
  /** One of the choices, or null for never. */
  readonly minutes: number | null;
  readonly choices: readonly number[];
}>;

export const MAIL_AFTER_SIGN_IN_PROVIDERS = CONNECTION_PROVIDERS;
export type LocalMailAfterSignInAnswer = ShellAnswer<{
  readonly offer: {
    readonly provider: ConnectionProvider;
    readonly shownAddress: string;
  } | null;
}>;

export interface BackupProgress {
  readonly operation: 'backup' | 'restore';
  readonly step: string;
  readonly done?: number;
  readonly total?: number;
}

const MASK_BEFORE_AT = '\u2022\u2022\u2022@';
const MOST_SHOWN_ADDRESS = 320;
const MOST_SHOWN_START = 4;

/** What could change how the text around an address reads, or end it early. */
const UNSAFE_IN_SHOWN_ADDRESS =
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused
  /[\u0000-\u001f\u007f-\u009f\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069\ufeff\s<>"'`]/;

/** A masked address such as "da•••@example.org", fit to be shown by a page. */
export const isShownMaskedAddress: Guard<string> = (value): value is string => {
  if (typeof value !== 'string' || value.length > MOST_SHOWN_ADDRESS) return false;
  const start = value.indexOf(MASK_BEFORE_AT);
  const at = start + MASK_BEFORE_AT.length - 1;
  return (
    start >= 1 &&
    start <= MOST_SHOWN_START &&
    value.indexOf('@') === at &&
    value.lastIndexOf('@') === at &&
    value.length > at + 1 &&
    !UNSAFE_IN_SHOWN_ADDRESS.test(value)
  );
};
