/*
 * Fixes the vocabulary of the account client's log: the event names it may write, and a check on
 * the short word that goes with each. eventVocabulary joins the two into safeAccountLog, and what
 * that returns is the AccountLog type.
 */
import { text } from '../../../../shared/strict-read.ts';
import { eventVocabulary } from '../../log/event-vocabulary.ts';

const ACCOUNT_LOG_EVENTS = Object.freeze([
  'started',
  'record-unusable',
  'sign-in-started',
  'sign-in-browser-opened',
  'sign-in-returned',
  'sign-in-completed',
  'sign-in-failed',
  'reauthentication-started',
  'reauthentication-completed',
  'reauthentication-failed',
  'device-key-created',
  'device-key-replaced',
  'renewal-succeeded',
  'renewal-deferred',
  'renewal-repeated',
  'renewal-lost',
  'session-ended',
  'sign-out-completed',
  'sign-out-pending',
  'statement-issued',
  'statement-refused',
  'keep-alone-sent',
  'answer-member-unread',
  'sign-in-held',
  'sign-in-held-dropped',
  'sign-in-continued',
  'sign-in-waiting',
  'sign-in-opening-again',
  'way-back-listed',
  'door-f-token-shape',
  'storage-failed',
  'unexpected-failure',
  'stopped',
] as const);

/**
 * Keeps free text out of the log: "connect-failed" passes, while an error message with spaces or
 * capitals is turned into null.
 */
const isCodeWord = text(40, { pattern: /^[a-z0-9-]+$/ });

/** What the account client does, each with a fixed word for why or where. */
export const safeAccountLog = eventVocabulary(ACCOUNT_LOG_EVENTS, code =>
  isCodeWord(code) ? code : null,
);
export type AccountLog = ReturnType<typeof safeAccountLog>;
