import bidi from 'bidi-js';
import type { ownDirection } from '../typing/lines-side.ts';

const { getEmbeddingLevels } = bidi();

/** What runs from one side, with what runs the other way in it. */
export interface Run {
  readonly dir: 'ltr' | 'rtl';
  readonly parts: readonly (string | Run)[];
}

const PAIRS = /[\ud800-\udbff][\udc00-\udfff]/g;

/**
 * How a line runs where it is written. On paper an old browser engine has older rules, by which brackets
 * and numbers change their places.
 */
export function runOf(line: string, { dir }: Pick<ReturnType<typeof ownDirection>, 'dir'>): Run {
  // Each half of a picture would count as a letter.
  const plain = line.replace(PAIRS, '☐☐');
  const { levels, paragraphs } = getEmbeddingLevels(plain, dir === 'rtl' ? dir : undefined);
  return within(0, line.length, paragraphs[0]?.level ?? 0);

  function within(from: number, to: number, level: number): Run {
    const parts: (string | Run)[] = [];
    for (let at = from; at < to; ) {
      const isInner = isDeeper(at);
      let end = at + 1;
      while (end < to && isDeeper(end) === isInner) end += 1;
      parts.push(isInner ? within(at, end, level + 1) : line.slice(at, end));
      at = end;
    }
    return { dir: level % 2 === 0 ? 'ltr' : 'rtl', parts };

    function isDeeper(place: number): boolean {
      return (levels[place] ?? level) > level;
    }
  }
}
