const NAME = /^[a-z][a-z' -]{0,40}$/;
const MOST_ENTRIES = 24;

interface QuitTail {
  /** The application's stop ended; only the first call counts. */
  stopped(): void;
  /** Times a step; the answered function ends it. */
  step(name: string): () => void;
  /** Records the time since the last recorded entry. */
  mark(name: string): void;
  line(): string;
}

/** Tells in the run's last log line what a quit still waited for after the application's stop. */
export function createQuitTail(now: () => number = Date.now): QuitTail {
  const entries: string[] = [];
  let stoppedAt: number | null = null;
  let lastAt = 0;

  function record(name: string, since: number) {
    if (entries.length >= MOST_ENTRIES || !NAME.test(name)) return;
    const at = now();
    entries.push(`${name} ${span(since, at)} ms`);
    lastAt = at;
  }

  return Object.freeze<QuitTail>({
    stopped() {
      if (stoppedAt !== null) return;
      stoppedAt = now();
      lastAt = stoppedAt;
    },
    step(name) {
      if (stoppedAt === null) return () => {};
      const from = now();
      let open = true;
      return () => {
        if (open) record(name, from);
        open = false;
      };
    },
    mark(name) {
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
