import { spawn } from 'node:child_process';
import { createInterface } from 'node:readline';

/** One of the programs in `bench/` that say what the display of this environment shows. */
export function watchScreen(program: string) {
  const watcher = spawn('/usr/bin/python3', [`scripts/bench/${program}`], {
    stdio: ['pipe', 'pipe', 'inherit'],
  });
  const lines = createInterface({ input: watcher.stdout })[Symbol.asyncIterator]();
  return Object.freeze({
    tell: (line: string) => void watcher.stdin.write(`${line}\n`),
    /** The next that it says. */
    async line(): Promise<string> {
      const { done, value } = await lines.next();
      if (done) throw new Error(`${program} has nothing more to say.`);
      return value;
    },
    end: () => void watcher.kill(),
  });
}
