/** Where a text is cut rather than in the middle of a word, the best first. */
const ENDS = [/\n\s*\n/g, /\n/g, /[.!?\u2026]\s/g, /\s/g];

const letters = new Intl.Segmenter();
/** More than any one letter has, with all its marks. */
const LETTER_CODES = 64;

/** A long text as notes: together they have every letter of it, in its order. */
export function noteParts(text: string, most: number): readonly string[] {
  const parts: string[] = [];
  let rest = text;
  while (rest.length > most) {
    const end = endOfPart(rest.slice(0, most));
    parts.push(rest.slice(0, end));
    rest = rest.slice(end);
  }
  return [...parts, rest];
}

function endOfPart(part: string): number {
  // A note of a few words before a long one would look like a mistake.
  const from = Math.floor(part.length / 2);
  const second = part.slice(from);
  for (const end of ENDS) {
    const last = [...second.matchAll(end)].at(-1);
    if (last) return from + last.index + last[0].length;
  }
  // The last letter may go on behind the cut.
  const tail = part.slice(-LETTER_CODES);
  const [...found] = letters.segment(tail);
  return part.length - tail.length + (found.at(-1)?.index || tail.length);
}
