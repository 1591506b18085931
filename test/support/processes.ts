import { execFileSync } from 'node:child_process';
import { safely } from '../../src/shared/guarded.ts';

interface RunningProcess {
  readonly pid: number;
  readonly parent: number;
  /** The program with its arguments. */
  readonly command: string;
}

/** What a process has started, and what that started, whose command has these words; 0 has started all. */
export function processesBelow(pid: number | undefined, words: string): readonly RunningProcess[] {
  const list = execFileSync('ps', ['-eo', 'pid=,ppid=,args='], {
    encoding: 'utf8',
    // Else it leaves out letters that the person's own language may lack here.
    env: { ...process.env, LC_ALL: 'C.UTF-8' },
  });
  const all = list.split('\n').flatMap(line => {
    const [, own, parent, command = ''] = /^ *(\d+) +(\d+) (.*)$/.exec(line) ?? [];
    return own === undefined ? [] : [{ pid: Number(own), parent: Number(parent), command }];
  });
  const below = (above: number | undefined): readonly RunningProcess[] =>
    all.filter(({ parent }) => parent === above).flatMap(one => [one, ...below(one.pid)]);
  return below(pid).filter(({ command }) => command.includes(words));
}

/** Some that a browser engine begins with are gone before they get it. */
export function signalAll(processes: readonly RunningProcess[], signal: NodeJS.Signals) {
  for (const { pid } of processes) safely(() => process.kill(pid, signal), false);
}
