import {
  type Guarded,
  isBoolean,
  isInstant,
  isUuid,
  listOf,
  oneOf,
  record,
  text,
} from '../../src/shared/strict-read.ts';

export const MOST_NAMED = 500;

/**
 * What a page has under way and would be lost with it, such as a film on its way in. The workspace
 * knows of it until it has ended, so that the person can be told when it broke off.
 */
export const isTask = record(
  {
    id: isUuid,
    kind: oneOf(['adding', 'download', 'copy', 'recording']),
    /** Of the files that it is about. */
    names: listOf(text(255), MOST_NAMED),
    begunAt: isInstant,
  },
  /** The person was shown that it broke off, and finds it in their files until they remove it. */
  { isTold: isBoolean },
);
export type Task = Guarded<typeof isTask>;
export const areTasks = listOf(isTask);
