import type { Fields } from './strict-read.ts';

/** The members that hold something: an option that was not given does not stand there at all. */
export function given(members: Fields): Fields {
  return Object.fromEntries(
    Object.entries(members).filter(([, value]) => value !== undefined && value !== null),
  );
}
