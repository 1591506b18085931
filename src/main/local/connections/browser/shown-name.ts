const MOST_CHARACTERS = 256;

/** A name as somebody chose it, on one line and with nothing that turns or hides what follows it. */
export function shownNameOf(value: unknown): string | null {
  if (typeof value !== 'string') return null;
  const plain = value.replace(/[\s\p{Cc}\u2028-\u202e\u2066-\u2069]+/gu, ' ').trim();
  const head = [...plain].slice(0, MOST_CHARACTERS).join('');
  return head.length > MOST_CHARACTERS ? null : head.trim() || null;
}
