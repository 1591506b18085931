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

/** Whether two records of plain values say the same. */
export function areAlike<Plain extends object>(one: Plain, other: Plain): boolean {
  return Object.entries(one).every(([name, value]) => value === other[name as keyof Plain]);
}
