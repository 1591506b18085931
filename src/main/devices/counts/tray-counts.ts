import { isBoolean, isFiniteNumber, isRecord } from '../../../shared/strict-read.ts';

const MAX_BADGE_COUNT = 999_999;
const COUNTED = ['emails', 'teams', 'whatsapp', 'reminders', 'tasks'] as const;

type Counts = Readonly<Record<(typeof COUNTED)[number], number>> & { readonly onCall: boolean };

const NOTHING: Counts = Object.freeze({
  ...{ emails: 0, teams: 0, whatsapp: 0, reminders: 0, tasks: 0 },
  onCall: false,
});

/** What waits for the person, as the workspace's page last told it. */
export function createTrayCounts() {
  let counts = NOTHING;
  return Object.freeze({
    /** What the update leaves out stays; answers how many wait in all. */
    updateTrayBadge(update: Partial<Counts>): number {
      counts = { ...counts, ...update };
      return COUNTED.reduce((sum, name) => sum + counts[name], 0);
    },
    reset() {
      counts = NOTHING;
    },
  });
}

/** Null when one of its counts is none: nothing of it holds then. */
export function normalizeTrayCounts(value: unknown): Partial<Counts> | null {
  if (!isRecord(value)) return null;
  const { onCall } = value;
  if (onCall !== undefined && !isBoolean(onCall)) return null;
  const given = COUNTED.filter(name => value[name] !== undefined);
  const counts = given.map(name => [name, normalizeBadgeCount(value[name])] as const);
  if (counts.some(([, count]) => count === null)) return null;
  return { ...Object.fromEntries(counts), ...(onCall !== undefined && { onCall }) };
}

export function normalizeBadgeCount(value: unknown): number | null {
  return isFiniteNumber(value) ? Math.min(MAX_BADGE_COUNT, Math.max(0, Math.trunc(value))) : null;
}
