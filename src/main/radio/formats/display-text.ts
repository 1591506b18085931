/** Makes one line to show of a text from outside, of so many characters at most. */
export function sanitizeDisplayText(raw: string, maxCodePoints: number): string {
  const text = withoutLooseTags(
    raw
      .slice(0, maxCodePoints * 4)
      .replace(/\p{Surrogate}/gu, '')
      .replace(/\p{Control}/gu, ' ')
      .replace(INVISIBLE_FORMAT_CHARACTERS, ''),
  )
    .replace(/\s+/g, ' ')
    .trim();
  const characters = [...text];
  if (characters.length <= maxCodePoints) return text;
  // The cut may have gone through a flag.
  return withoutLooseTags(characters.slice(0, maxCodePoints).join('')).trim();
}

function withoutLooseTags(text: string): string {
  return text.replace(TAG_CHARACTER_OR_FLAG, '$1');
}

/** Not the joiners U+200C and U+200D, on which writing and pictures depend. */
const INVISIBLE_FORMAT_CHARACTERS =
  /[\u00ad\u061c\u200b\u200e\u200f\u202a-\u202e\u2060-\u2064\u2066-\u2069\ufeff]/g;

/** Invisible too, but a region's flag is a black flag with its name in these. */
const TAG_CHARACTER_OR_FLAG =
  /(\u{1f3f4}[\u{e0061}-\u{e007a}]{2}[\u{e0030}-\u{e0039}\u{e0061}-\u{e007a}]{1,4}\u{e007f})|[\u{e0000}-\u{e007f}]/gu;
