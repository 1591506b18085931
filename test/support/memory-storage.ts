/** What a page keeps beside itself while its window lives. */
export function memoryStorage(held: Readonly<Record<string, string>> = {}) {
  const items = new Map(Object.entries(held));
  return {
    getItem: (name: string) => items.get(name) ?? null,
    setItem(name: string, text: string) {
      items.set(name, text);
    },
  };
}
