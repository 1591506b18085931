import {
  ANSWER_GONE,
  ERROR_ALONE,
  type LoadFailure,
  NO_PROGRAM,
  type PermissionEvent,
  type Refusal,
  type SecurityEvent,
} from '../../../../../src/shared/contracts/managed-browser.ts';

/** Why the page asked for does not show. */
export type Failure =
  | 'failed'
  /** The server answered with an error, and no page that says which. */
  | 'errorAlone'
  /** It answered a form, which is not sent once more for that. */
  | 'answerGone'
  | 'unencrypted'
  /** Nobody vouches for the server. */
  | 'untrusted'
  | 'deceptive'
  | 'blocked'
  /** The address of no page, such as `ftp:`. */
  | 'foreign'
  | 'crashed'
  | 'tooMany'
  | 'documentElsewhere';

/** The engine's number for what the program has not let go. */
const BLOCKED = -20;

/** The same for an error that came in place of a file. */
const FILE_ERROR = -320;

export function failureBy(event: LoadFailure | Refusal): Failure {
  if ('securityError' in event) {
    return event.securityError === 'certificate' ? 'untrusted' : 'deceptive';
  }
  if (event.errorCode === ERROR_ALONE || event.errorCode === FILE_ERROR) return 'errorAlone';
  if (event.errorCode === ANSWER_GONE) return 'answerGone';
  if (event.errorCode !== BLOCKED) return 'failed';
  if (event.filterDecision !== 'blocked') return 'deceptive';
  return untried(event.url) ?? 'blocked';
}

/** Why no view even asks for an address; null: it does. */
export function untried(address: string): Failure | null {
  if (/^(?:https:|about:blank$|$)/.test(address)) return null;
  return address.startsWith('http:') ? 'unencrypted' : 'foreign';
}

/** A link in a page that led nowhere, by what it was. */
export interface RefusedLink {
  readonly is:
    | 'mailLink'
    | 'phoneLink'
    | 'unencryptedLink'
    | 'documentLink'
    | 'unopenedLink'
    | 'emptyWindow'
    | 'otherLink'
    | 'deceptiveLink';
  readonly url: string;
}

/** What a site is not given here, though the person may have pressed a button for it. */
const WISHES = {
  media: 'noCamera',
  geolocation: 'noPlace',
  notifications: 'noNotices',
  'display-capture': 'noScreen',
} as const;

export type RefusedWish = (typeof WISHES)[keyof typeof WISHES];

export function refusedWish({ permission, isMissed }: PermissionEvent): RefusedWish | null {
  return isMissed && Object.hasOwn(WISHES, permission)
    ? WISHES[permission as keyof typeof WISHES]
    : null;
}

const LINKS: Readonly<Record<string, RefusedLink['is']>> = {
  'about:': 'emptyWindow',
  'mailto:': 'mailLink',
  'tel:': 'phoneLink',
  'http:': 'unencryptedLink',
  'ms-word:': 'documentLink',
  'ms-excel:': 'documentLink',
  'ms-powerpoint:': 'documentLink',
};

/** Null: nothing was refused, or nobody waits for it. */
export function refusedLink({
  action,
  byPerson,
  signal,
  reason,
  detail,
  url,
}: SecurityEvent): RefusedLink | null {
  if (action !== 'blocked' || !byPerson) return null;
  if (signal !== 'protocol') return { is: 'deceptiveLink', url };
  return { is: detail === NO_PROGRAM ? 'unopenedLink' : (LINKS[reason] ?? 'otherLink'), url };
}

const FIELDS = /(?<=^mailto:[^?]*)\?.*/s;
const KNOWN_FIELD = /^(?:to|cc|subject|body)=/i;

/** A link can also name files to attach, and hidden receivers: the person is asked about neither. */
export function withoutExtras(address: string): string {
  return address.replace(FIELDS, fields => {
    const known = fields
      .slice(1)
      .split('&')
      .filter(field => KNOWN_FIELD.test(field));
    return known.length > 0 ? `?${known.join('&')}` : '';
  });
}
