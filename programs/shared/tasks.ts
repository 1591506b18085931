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
export const MOST_ADDRESS = 16_384;

const isSource = record({
  address: text(MOST_ADDRESS),
  /** Whose cookies it was asked for with. */
  partition: text(120),
});
/** Where a download comes from. */
export type Source = Guarded<typeof isSource>;

export const isTaskKind = oneOf(['adding', 'download', 'copy', 'recording', 'check']);

/**
 * What a page has under way and would be lost with it, such as a film on its way in. The workspace
 * knows of it until it has ended, so that the person can be told when it broke off.
 */
export const isTask = record(
  {
    id: isUuid,
    kind: isTaskKind,
    /** Of the files that it is about. */
    names: listOf(text(255), MOST_NAMED),
    begunAt: isInstant,
  },
  {
    /** The person was shown that it broke off, and finds it in their files until they remove it. */
    isTold: isBoolean,
    /** Of a download that can be asked for again. */
    source: isSource,
    /** Of a download that cannot come, however often it is asked for. */
    isTooLarge: isBoolean,
    /** Its files are kept, but the person may not have read so yet. */
    hasCome: isBoolean,
  },
);
export type ListedTask = Guarded<typeof isTask>;
export const areTasks = listOf(isTask);
