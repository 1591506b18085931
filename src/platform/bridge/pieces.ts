/*
 * A large text crosses in pieces: in one, it would hold every window up until it is there. Both
 * functions are sent to pages as text, so they may use nothing from outside their own bodies.
 */

/** Each says where in the text it belongs, and how long that is. */
export function* inPieces(text: string): Iterable<string> {
  const most = 256 * 1024;
  for (let from = 0, to = 0; from < text.length; from = to) {
    to = Math.min(from + most, text.length);
    // Never between the halves of one character: alone, neither would survive the way.
    if (to < text.length && /[\ud800-\udbff]/.test(text.charAt(to - 1))) to -= 1;
    yield `${from} ${text.length}\n${text.slice(from, to)}`;
  }
}

/** Leaves out what never came whole, since its page went away. */
export function joinPieces(hear: (text: string) => void): (piece: string) => void {
  let joined = '';
  return piece => {
    const end = piece.indexOf('\n');
    const [from, length] = piece.slice(0, end).split(' ').map(Number);
    if (from === 0) joined = '';
    if (from !== joined.length) return;
    joined += piece.slice(end + 1);
    if (joined.length !== length) return;
    const text = joined;
    joined = '';
    hear(text);
  };
}
