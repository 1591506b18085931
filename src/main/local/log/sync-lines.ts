import { type Guard, oneOf, text } from '../../../shared/strict-read.ts';

/** How a program's line about mail synchronisation begins. */
const SYNC_LINE_HEADS = Object.freeze(['LOCAL_MAIL_SYNC', 'LOCAL_NEW_MAIL'] as const);
const SYNC_LINE_MAX_FIELDS = 8;
const SYNC_LINE_MAX_LENGTH = 240;

const SEGMENT = '(?:[A-Z]{1,20}[0-9]{0,3}|[0-9]{1,6})';
const CODE = new RegExp(`^(?:OK|[A-Z]{1,20}[0-9]{0,3}(?:_${SEGMENT}){1,11})$`);

/** A code such as LOCAL_MAIL_429: the only free words that the log admits from a program. */
export const isLogCode = text(64, { pattern: CODE });

const isCount = text(9, { pattern: /^(?:0|[1-9][0-9]*)$/ });
const isReasonWord = oneOf(['not-local', 'no-provider-registry']);

/** Every word that a line may hold: whatever else a program writes may be a person's data. */
const FIELD_RULES: ReadonlyMap<string, Guard<string>> = new Map<string, Guard<string>>([
  [
    'event',
    oneOf([
      'round',
      'off',
      'ready',
      'halt',
      'connection-changed',
      'accounts',
      'late-wake',
      'overran-settled',
      'page-signal',
      'new-mail-notice',
      'narrow',
      'record',
      'tell',
      'tell-away',
      'examine',
    ]),
  ],
  ['lane', oneOf(['mail', 'history', 'calendar', 'contacts', 'unknown'])],
  ['provider', oneOf(['microsoft', 'google', 'unknown'])],
  ['outcome', oneOf(['ok', 'skipped', 'failed'])],
  [
    'state',
    oneOf([
      'unknown',
      'active',
      'idle',
      'long-idle',
      'locked',
      'asleep',
      'offline',
      'not-signed-in',
      'needs-reconnect',
      'removed',
    ]),
  ],
  ['reason', (value): value is string => isReasonWord(value) || isLogCode(value)],
  ['code', isLogCode],
  ['changed', isCount],
  ['ms', isCount],
  ['found', isCount],
  ['told', isCount],
  ['count', isCount],
]);

/** A head and one to eight fields of the closed vocabulary, `event` first, each once. */
function isCodedSyncLine(line: string): boolean {
  if (line.length > SYNC_LINE_MAX_LENGTH) return false;
  const [head, ...fields] = line.split(' ');
  if (!oneOf(SYNC_LINE_HEADS)(head)) return false;
  if (fields.length < 1 || fields.length > SYNC_LINE_MAX_FIELDS) return false;
  const seen = new Set<string>();
  return fields.every(field => {
    const equals = field.indexOf('=');
    const key = field.slice(0, Math.max(0, equals));
    if (seen.has(key) || (seen.size === 0 && key !== 'event')) return false;
    seen.add(key);
    return FIELD_RULES.get(key)?.(field.slice(equals + 1)) === true;
  });
}

export type SyncLineReading =
  | Readonly<{ kind: 'none' }>
  | Readonly<{ kind: 'kept'; line: string }>
  | Readonly<{ kind: 'dropped' }>;

/** Finds the sync line in what a program's own logger made of it. */
export function readSyncLine(raw: string): SyncLineReading {
  if (!SYNC_LINE_HEADS.some(head => raw.includes(head))) return { kind: 'none' };
  const plain = raw.replace(TERMINAL_ESCAPE, '');
  const starts = SYNC_LINE_HEADS.map(head => plain.indexOf(`${head} `)).filter(at => at >= 0);
  if (starts.length === 0) return { kind: 'none' };
  const line = plain
    .slice(Math.min(...starts))
    .trimEnd()
    .replace(/ \+[0-9]{1,9}ms$/, '');
  return isCodedSyncLine(line) ? { kind: 'kept', line } : { kind: 'dropped' };
}

const ESCAPE = String.fromCharCode(0x1b);
const TERMINAL_ESCAPE = new RegExp(`${ESCAPE}\\[[0-9;?]*[ -/]*[@-~]`, 'g');
