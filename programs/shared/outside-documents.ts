import { type Guarded, isUuid, listOf, oneOf, record } from '../../src/shared/strict-read.ts';

/** How a document stands that the person opened in a program of their own. */
const isOutsideDocument = record({
  /** Of the file in the workspace. */
  id: isUuid,
  state: oneOf([
    'opening',
    'open',
    /** What was saved last has not come back yet, and is tried again. */
    'not-kept',
    /** It was changed in the workspace too: this is the version from outside. */
    'both-kept',
    'no-program',
    'disk-full',
    'failed',
  ]),
});
export type OutsideDocument = Guarded<typeof isOutsideDocument>;
export const areOutsideDocuments = listOf(isOutsideDocument);

/** What the page may ask for a file; "release" says that no other program has it open any more. */
export const OUTSIDE_ACTS = Object.freeze(['open', 'release'] as const);
export type OutsideAct = (typeof OUTSIDE_ACTS)[number];

/** Whether the person has a program for such a file, rather than the workspace. */
export function opensOutside(name: string): boolean {
  return /\.(?:docx|xlsx|pptx)$/i.test(name);
}
