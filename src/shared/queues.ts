export type SerialQueue = ReturnType<typeof serialQueue>;

export function serialQueue() {
  let last: Promise<unknown> = Promise.resolve();
  return Object.freeze({
    /** Runs the work after all that was given before; a failure reaches its caller alone. */
    run<T>(work: () => T | Promise<T>): Promise<T> {
      const result = last.then(work);
      last = result.catch(() => {});
      return result;
    },
  });
}

export type KeyedQueue<Key> = ReturnType<typeof keyedQueue<Key>>;

export function keyedQueue<Key>() {
  const queues = new Map<Key, { readonly queue: SerialQueue; waiting: number }>();
  return Object.freeze({
    /** One at a time for each key; different keys do not wait for each other. */
    async run<T>(key: Key, work: () => T | Promise<T>): Promise<T> {
      const entry = queues.get(key) ?? { queue: serialQueue(), waiting: 0 };
      queues.set(key, entry);
      entry.waiting += 1;
      try {
        return await entry.queue.run(work);
      } finally {
        entry.waiting -= 1;
        if (entry.waiting === 0) queues.delete(key);
      }
    },
  });
}

/** Callers who come while a run is under way share its outcome. */
export function singleFlight<T>(run: () => Promise<T>): () => Promise<T> {
  let current: Promise<T> | null = null;
  return () => {
    current ??= Promise.resolve()
      .then(run)
      .finally(() => {
        current = null;
      });
    return current;
  };
}

/** The first call acts, every later one does nothing: for removals and releases. */
export function once(run: () => void): () => void {
  let open = true;
  return () => {
    if (!open) return;
    open = false;
    run();
  };
}

/** One end for all of them. */
export function together(ends: readonly (() => void)[]): () => void {
  return once(() => {
    for (const end of ends) end();
  });
}

/** Works on the items, no more than so many at once. A failure lets what has begun end first. */
export async function eachOf<T>(
  items: Iterable<T> | AsyncIterable<T>,
  most: number,
  work: (item: T) => Promise<unknown>,
): Promise<void> {
  const shared = (async function* () {
    yield* items;
  })();
  const worker = async () => {
    for await (const item of shared) await work(item);
  };
  const ends = await Promise.allSettled(Array.from({ length: most }, worker));
  const failed = ends.find(end => end.status === 'rejected');
  if (failed) throw failed.reason;
}
