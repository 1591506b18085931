/** A path and query that everyone behind us reads the same way. */
export function isPlainTarget(target: string): boolean {
  return target.length <= MOST_TARGET && PLAIN.test(target) && !DOT_SEGMENT.test(pathOf(target));
}

/** The target without its query. */
export function pathOf(target: string): string {
  const query = target.indexOf('?');
  return query < 0 ? target : target.slice(0, query);
}

const MOST_TARGET = 16_384;
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused
const PLAIN = /^\/[^\u0000-\u0020\u007f#\\]*$/;
const DOT_SEGMENT = /\/(?:\.|%2e){1,2}(?:\/|$)/i;
