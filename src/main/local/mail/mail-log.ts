/*
 * Joins the events and codes shared by the connections with the mail's own refusal codes, activity
 * states and reasons into one vocabulary for the mail log.
 */
import { CONNECTION_CODES, CONNECTION_EVENTS } from '../connections/connection-words.ts';
import { eventVocabulary } from '../log/event-vocabulary.ts';
import { LOCAL_MAIL_ACTIVITY_STATES, LOCAL_MAIL_REFUSAL_CODES } from './mail-channel-protocol.ts';

/**
 * Such a reason goes beside a refusal code, as 'not-a-work-account' does beside
 * LOCAL_MAIL_REQUEST_INVALID.
 */
const MAIL_LOG_REASONS = Object.freeze([
  'provider-not-built',
  'email-not-verified',
  'mail-scopes-missing',
  'calendar-not-granted',
  'contacts-not-granted',
  'colleagues-not-granted',
  'purpose-not-offered',
  'not-a-work-account',
  'other-directory',
  'other-domain',
] as const);

/** The one road of the mail connections to the log. */
export const safeMailLog = eventVocabulary(
  [...CONNECTION_EVENTS, 'activity'],
  [
    ...CONNECTION_CODES,
    ...LOCAL_MAIL_REFUSAL_CODES,
    ...LOCAL_MAIL_ACTIVITY_STATES,
    ...MAIL_LOG_REASONS,
  ],
);
export type MailLog = ReturnType<typeof safeMailLog>;
