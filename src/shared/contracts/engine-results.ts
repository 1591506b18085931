import {
  type Fields,
  hexOf,
  isBoolean,
  isRecord,
  listOf,
  oneOf,
  type Read,
  readMembers,
  text,
  WITHOUT_CONTROLS,
} from '../strict-read.ts';
import { isCount, workSpaceOf } from './engine-work.ts';

const areNames = listOf(text(255, { pattern: WITHOUT_CONTROLS }), 100_000);

const SCHEMA = { migrationCount: isCount };
const PROOF = { objects: isCount, proven: isCount, damaged: isCount };
/** What a backup holds. */
const EXPECTED = {
  directories: isCount,
  databaseFiles: isCount,
  databaseBytes: isCount,
  objects: isCount,
  objectBytes: isCount,
  store: isBoolean,
};

export type ArchiveAmounts = Read<typeof EXPECTED>;

export type ArchiveSummary = Readonly<{
  /** Absent where the backup does not tell which migrations its database has. */
  schema?: Readonly<{ migrationCount: number }>;
  expected: ArchiveAmounts;
  /** By the clock of its computer; absent in backups from before this was written. */
  madeAt?: number;
  /** What the main side had written beside it; the engine doesn't read it. */
  account?: Fields;
}>;

export function readArchiveSummary(value: unknown): ArchiveSummary | null {
  if (!isRecord(value)) return null;
  const expected = readMembers(value.expected, EXPECTED);
  const schema = readMembers(value.schema, SCHEMA);
  if (!expected || (!schema && Object.hasOwn(value, 'schema'))) return null;
  const { account, madeAt } = value;
  return Object.freeze({
    ...(schema && { schema }),
    expected,
    ...(isCount(madeAt) && { madeAt }),
    ...(isRecord(account) && { account }),
  });
}

/** Reads what the worker answers to each operation; null when the answer is out of form. */
export const ENGINE_RESULTS = Object.freeze({
  'chain-summary': (result: Fields) =>
    readMembers(result, {
      migrationCount: isCount,
      chainSha256: hexOf(32),
      lastMigration: text(255, { least: 0 }),
    }),
  'upgrade-workspace': (result: Fields) =>
    readMembers(result, { upgraded: isBoolean, applied: areNames, removedBackups: areNames }),
  'upgrade-database': (result: Fields) =>
    readMembers(result, { upgraded: isBoolean, applied: areNames }),
  'complete-switch': (result: Fields) =>
    readMembers(
      result,
      { state: oneOf(['none', 'completed', 'abandoned']), previousStoreKept: isBoolean },
      { brokeOff: oneOf([true]) },
    ),
  'back-up': (result: Fields) =>
    readMembers(result, {
      databaseFiles: isCount,
      databaseBytes: isCount,
      objects: isCount,
      objectBytes: isCount,
      damagedObjects: isCount,
      archiveBytes: isCount,
    }),
  restore(result: Fields) {
    const counts = readMembers(result, {
      databaseFiles: isCount,
      objects: isCount,
      previousStoreKept: isBoolean,
    });
    const proof = readMembers(result.proof, PROOF);
    return counts && (proof || result.proof === null) ? Object.freeze({ ...counts, proof }) : null;
  },
  'check-archive'(result: Fields) {
    const counts = readMembers(result, { objects: isCount, databaseFiles: isCount });
    const summary = readArchiveSummary(result.summary);
    return counts && summary && Object.freeze({ ...counts, summary });
  },
  'estimate-backup'(result: Fields) {
    const space = workSpaceOf(result);
    const read = readMembers(result, { enough: isBoolean });
    return space && read && Object.freeze({ ...space, ...read });
  },
});
