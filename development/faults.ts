/** What a played service was told to do wrong, each thing at the next request of its route. */
export function faults<Fault extends { readonly route: string }>() {
  const waiting: Fault[] = [];
  return Object.freeze({
    add: (fault: Fault) => void waiting.push(fault),
    take(route: Fault['route']) {
      const index = waiting.findIndex(fault => fault.route === route);
      return index < 0 ? null : (waiting.splice(index, 1)[0] ?? null);
    },
    /** How many still wait for their request. */
    left: () => waiting.length,
  });
}
