import {
  type Guarded,
  isInstant,
  isUuid,
  listOf,
  record,
  text,
  whole,
} from '../../src/shared/strict-read.ts';

/** What the workspace's page shows of a file; the content lies in the file store under the id. */
export const isKeptFile = record({
  id: isUuid,
  name: text(255),
  size: whole(0),
  keptAt: isInstant,
});
export type KeptFile = Guarded<typeof isKeptFile>;
export const areKeptFiles = listOf(isKeptFile);

/** Asked with a content that gets its name once it is there: without one, it goes with the next start. */
export const TO_BE_LISTED = 'listed';

/** The status of what the disk has no room for. */
export const NO_ROOM = 507;
