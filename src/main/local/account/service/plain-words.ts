/** Characters that are not seen, that stand for no letter, or that space words apart. */
const NOT_PLAIN = /[\p{C}\p{Z}\p{Default_Ignorable_Code_Point}]/u;

/** An address as the directory confirmed it: of one line, with nothing hidden in it. */
export function isStatementEmail(value: unknown): value is string {
  return (
    typeof value === 'string' &&
    Buffer.byteLength(value) <= 254 &&
    /^[^@]+@[^@]+$/.test(value) &&
    !NOT_PLAIN.test(value)
  );
}

export function isStatementName(value: unknown): value is string {
  return isName(value, 64);
}

/** Whether the account's name may be shown. */
export function isShownAccountName(value: unknown): value is string {
  return isName(value, 256);
}

function isName(value: unknown, mostCodePoints: number): value is string {
  return (
    typeof value === 'string' &&
    value.trim() !== '' &&
    [...value].length <= mostCodePoints &&
    !NOT_PLAIN.test(value.replaceAll(' ', ''))
  );
}

const MOST_CHARACTERS = 256;

/** A name as somebody chose it, on one line and with nothing that turns or hides what follows it. */
export function shownNameOf(value: unknown): string | null {
  if (typeof value !== 'string') return null;
  const plain = value.replace(/[\s\p{Cc}\u2028-\u202e\u2066-\u2069]+/gu, ' ').trim();
  const head = [...plain].slice(0, MOST_CHARACTERS).join('');
  return head.length > MOST_CHARACTERS ? null : head.trim() || null;
}
