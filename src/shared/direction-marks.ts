const DIRECTION_MARKS = /[\u202a-\u202e\u2066-\u2069\u200e\u200f\u061c]/g;

/**
 * Removes all invisible characters that change the direction of a text. They can reverse a name, so
 * that "fdp.exe" reads as "exe.pdf".
 */
export function withoutDirectionMarks(name: string): string {
  return name.replace(DIRECTION_MARKS, '');
}

/**
 * Removes only the characters that reverse the letters after them. The others stay, because titles
 * in Hebrew and Arabic need them.
 */
export function withoutReversal(title: string): string {
  return title.replace(/[\u202d\u202e]/g, '');
}
