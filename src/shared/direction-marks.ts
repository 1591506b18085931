const DIRECTION_MARKS = /[\u202a-\u202e\u2066-\u2069\u200e\u200f\u061c]/g;

/** They can turn a name around, so that "fdp.exe" reads as "exe.pdf". */
export function withoutDirectionMarks(name: string): string {
  return name.replace(DIRECTION_MARKS, '');
}
