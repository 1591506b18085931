import {
  type Guarded,
  hexOf,
  isBoolean,
  isUuid,
  listOf,
  nullable,
  record,
  text,
  whole,
} from '../../../src/shared/strict-read.ts';

/** What the workspace remembers of a file that it laid open, sealed like the files themselves. */
const isCopyRecord = record({
  copyId: isUuid,
  /** The workspace's file that it becomes. */
  fileId: isUuid,
  folder: text(8, { least: 8 }),
  name: text(255),
  /** The digest of what both held when they were last the same; null when they never were. */
  base: nullable(hexOf(32)),
  /** The digest of what is being brought back, which the workspace may have already. */
  coming: nullable(hexOf(32)),
  /** A program showed that it had the copy open: that it lets go will show too. */
  wasHeld: isBoolean,
  /** The file was changed in the workspace too, and this version became one of its own. */
  isParted: isBoolean,
  /** For how many seconds the computer had been running when a program could last take the copy. */
  uptime: whole(0),
});
export type CopyRecord = Guarded<typeof isCopyRecord>;
export const areCopyRecords = listOf(isCopyRecord);
