/** A record with one value for each name. */
export function recordOf<Name extends string, T>(
  names: readonly Name[],
  answer: (name: Name) => T,
): Record<Name, T> {
  return Object.fromEntries(names.map(name => [name, answer(name)])) as Record<Name, T>;
}
