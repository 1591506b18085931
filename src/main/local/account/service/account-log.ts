import { safely } from '../../../../shared/guarded.ts';
import { oneOf, text } from '../../../../shared/strict-read.ts';
import { isCount } from '../../log/event-vocabulary.ts';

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

export interface AccountEvent {
  readonly event: (typeof ACCOUNT_LOG_EVENTS)[number];
  /** Why, or where, in a fixed word. */
  readonly code?: string;
  readonly count?: number;
  readonly ms?: number;
}

export type AccountLog = (event: AccountEvent) => void;

/**
 * Lets through only the fixed events, and of each only a code word and counts: no token, address,
 * name or other value from outside reaches the log, whatever a caller hands over.
 */
export function safeAccountLog(sink: AccountLog | null | undefined): AccountLog {
  return given => {
    if (!sink || !isEvent(given?.event)) return;
    const { event, code, count, ms } = given;
    const entry = Object.freeze({
      event,
      ...(isCodeWord(code) && { code }),
      ...(isCount(count) && { count }),
      ...(isCount(ms) && { ms }),
    });
    safely(() => sink(entry), undefined);
  };
}

const isEvent = oneOf(ACCOUNT_LOG_EVENTS);
const isCodeWord = text(40, { pattern: /^[a-z0-9-]+$/ });
