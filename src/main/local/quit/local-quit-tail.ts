const NAME = /^[a-z][a-z' -]{0,40}$/;
const MOST_ENTRIES = 24;

/** Tells in the run's last log line what a quit still waited for after the application's stop. */
export function createQuitTail(now: () => number = Date.now) {
  const entries: string[] = [];
  let stoppedAt: number | null = null;
  let lastAt = 0;

  function record(name: string, since: number) {
    if (entries.length >= MOST_ENTRIES || !NAME.test(name)) return;
    const at = now();
    entries.push(`${name} ${span(since, at)} ms`);
    lastAt = at;
  }

  return Object.freeze({
    /** The application's stop ended; only the first call counts. */
    stopped() {
      if (stoppedAt !== null) return;
      stoppedAt = now();
      lastAt = stoppedAt;
    },
    /** Times a step; the answered function ends it. */
    step(name: string) {
      if (stoppedAt === null) return () => {};
      const from = now();
      let open = true;
      return () => {
        if (open) record(name, from);
        open = false;
      };
    },
    /** Records the time since the last recorded entry. */
    mark(name: string) {
      if (stoppedAt !== null) record(name, lastAt);
    },
    line() {
      if (stoppedAt === null) return 'ended (nothing was stopped in this run)';
      const at = now();
      const steps = [...entries, `the end ${span(lastAt, at)} ms`].join(', ');
      return `ended (${span(stoppedAt, at)} ms after stopped; waited for: ${steps})`;
    },
  });
}

function span(from: number, to: number): number {
  return Math.max(0, Math.round(to - from));
}
