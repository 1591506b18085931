/** How the codes of mailboxes and of drives begin. */
export const CODES_OF = Object.freeze({ mail: 'LOCAL_MAIL', files: 'LOCAL_FILES' } as const);
export type ConnectionWord = keyof typeof CODES_OF;

/** Why either is refused. */
export const COMMON_REFUSALS = Object.freeze([
  'REQUEST_INVALID',
  'NOT_READY',
  'NOT_CONNECTED',
  'ACCOUNT_EXISTS',
  'OTHER_ACCOUNT',
  'SCOPES_MISSING',
  'ADMIN_APPROVAL_REQUIRED',
  'CONNECT_CANCELLED',
  'CONNECT_TIMEOUT',
  'RECONNECT_REQUIRED',
  'PROVIDER_UNAVAILABLE',
  'FAILED',
] as const);

/** Why only one of the two is. */
export const OWN_REFUSALS = Object.freeze([
  'CONNECT_REFUSED',
  'BLOCKED_BY_ORGANISATION',
  'NO_PROGRAM',
  'PATH_REFUSED',
] as const);

export type RefusalWord = (typeof COMMON_REFUSALS | typeof OWN_REFUSALS)[number];
export type ConnectionCode = CodeOf<RefusalWord>;
export type CodeOf<Word extends string> = `${(typeof CODES_OF)[ConnectionWord]}_${Word}`;
