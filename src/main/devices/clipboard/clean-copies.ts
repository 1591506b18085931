/** What one removal leaves may stand together as what it removes, though hardly on and on. */
const MOST_ROUNDS = 10;

/** Without what would run or load something where the text is pasted; null: it cannot be cleaned. */
export function sanitizeClipboardHtml(html: string): string | null {
  return settled(html, text =>
    HTML_REMOVALS.reduce((left, [opening, closing]) => withoutSpans(left, opening, closing), text),
  );
}

/** The same for RTF: no embedded objects, no pictures, and no links but to secure web addresses. */
export function sanitizeClipboardRtf(rtf: string): string | null {
  return settled(rtf, text =>
    withoutLinks(text.replace(EMBEDDED_OBJECT, '').replace(OBJECT_UPDATE, '')).replace(PICTURE, ''),
  );
}

function settled(text: string, clean: (text: string) => string): string | null {
  let left = text;
  for (let round = 0; round < MOST_ROUNDS; round += 1) {
    const next = clean(left);
    if (next === left) return left;
    left = next;
  }
  return null;
}

const HTML_REMOVALS: readonly (readonly [opening: RegExp, closing: RegExp])[] = [
  [/<script\b/gi, /<\/script>/gi],
  [/<iframe/gi, /<\/iframe>/gi],
  [/<object/gi, /<\/object>/gi],
  [/<embed/gi, />/g],
];

/** In one go through the text: an expression for the whole span would go back over it again and again. */
function withoutSpans(text: string, opening: RegExp, closing: RegExp): string {
  let left = '';
  let from = 0;
  for (;;) {
    const begin = next(opening, text, from);
    const end = begin && next(closing, text, begin.end);
    if (!end) return left + text.slice(from);
    left += text.slice(from, begin.at);
    from = end.end;
  }
}

function next(pattern: RegExp, text: string, from: number) {
  pattern.lastIndex = from;
  const found = pattern.exec(text);
  return found && { at: found.index, end: pattern.lastIndex, found: found[0] };
}

// Each takes what follows it up to a brace, and then whole groups: nowhere is there a choice.
const EMBEDDED_OBJECT = /\\object[A-Za-z]*\b[^{}]*(?:\{[^{}]*\})*/g;
const PICTURE = /\\pict\b[^{}]*(?:\{[^{}]*\})*/g;
const OBJECT_UPDATE = /\\objupdate\b/gi;

const LINK_WORDS = /\}|\\field|HYPERLINK\s+"/gi;
const BRACE = /[{}]/g;
const SECURE = 'https://';

function withoutLinks(rtf: string): string {
  let left = '';
  let from = 0;
  let at = 0;
  /** Of the field whose instruction this may be. */
  let field: number | null = null;
  for (;;) {
    const word = next(LINK_WORDS, rtf, at);
    if (!word) return left + rtf.slice(from);
    at = word.end;
    if (word.found === '}') field = null;
    else if (word.found.startsWith('\\')) field ??= word.at;
    else if (field !== null && !isSecure(rtf, word.end)) {
      left += rtf.slice(from, field);
      at = endOfGroups(rtf, field, rtf.indexOf('"', word.end));
      from = at;
      field = null;
    }
  }
}

function isSecure(rtf: string, target: number): boolean {
  return rtf.slice(target, target + SECURE.length).toLowerCase() === SECURE;
}

/** Behind the target, where all that began in between is closed: half a group would end the text early. */
function endOfGroups(rtf: string, from: number, target: number): number {
  let open = 0;
  for (let brace = next(BRACE, rtf, from); brace; brace = next(BRACE, rtf, brace.end)) {
    if (brace.found === '{') open += 1;
    else if (brace.at < target) open -= 1;
    else if (open <= 0) return brace.at;
    else if (open === 1) return brace.end;
    else open -= 1;
  }
  return rtf.length;
}
