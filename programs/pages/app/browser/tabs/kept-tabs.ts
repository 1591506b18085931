import {
  type Guarded,
  listOf,
  oneOf,
  record,
  text,
} from '../../../../../src/shared/strict-read.ts';

/** A `word` is a document in its editor: it opens, closes and saves by rules of its own. */
const TAB_KINDS = ['page', 'word'] as const;
export type TabKind = (typeof TAB_KINDS)[number];

const MOST_TITLE = 256;
const MOST_ADDRESS = 32_768;

const isKeptTab = record(
  {
    /** The view has the same, in whichever window it stands. */
    id: text(120),
    kind: oneOf(TAB_KINDS),
    /** Empty: the person has not typed one yet. */
    address: text(MOST_ADDRESS, { least: 0 }),
    /** Whose cookies it has; empty: those of all browsing. */
    partition: text(120, { least: 0 }),
    title: text(MOST_TITLE, { least: 0 }),
  },
  {
    /** The id of the tab whose link led here. */
    from: text(120),
    /** It hung or fell: loaded by itself, it could hold up all that is seen once more. */
    hasFailed: oneOf([true]),
  },
);
/** What of a tab outlives its page. */
export type KeptTab = Guarded<typeof isKeptTab>;

export const isKeptTabs = record({
  /** In the order of the strip. */
  open: listOf(isKeptTab),
  /** The id of the one that is seen. */
  chosen: text(120),
});
export type KeptTabs = Guarded<typeof isKeptTabs>;

/** A page says of itself whatever it likes. */
export function keptTab({ address, title, ...tab }: KeptTab): KeptTab {
  const isShort = address.length <= MOST_ADDRESS;
  return { ...tab, address: isShort ? address : '', title: title.slice(0, MOST_TITLE) };
}
