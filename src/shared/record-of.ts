/** A record with one value for each name. */
export function recordOf<Name extends string, T>(
  names: readonly Name[],
  answer: (name: Name) => T,
): Record<Name, T> {
  return Object.fromEntries(names.map(name => [name, answer(name)])) as Record<Name, T>;
}

/** The members of a record that has no others than its type names. */
export function entriesOf<Name extends string, T>(record: Readonly<Record<Name, T>>) {
  return Object.entries(record) as [Name, T][];
}
