/*
 * Runs a program with a time limit and gathers what it prints. `result` settles with the output or
 * with the timeout, while `ended` waits for the process itself, which may take longer.
 */
import type { Programs, RunningProgram } from '../../../platform/programs.ts';
import { type Clock, within } from '../../../shared/timers.ts';

export type ProgramRun = ReturnType<typeof runNaps2>;
export type ProgramResult = Awaited<ProgramRun['result']>;

export interface Naps2Ports {
  readonly programs: Pick<Programs, 'start'>;
  readonly clock: Clock;
}

const SCAN_LIMIT_MS = 300_000;
/** How long it may take to end when it is asked to. */
const ENDING_MS = 10_000;
const MOST_OUTPUT_CHARS = 1024 * 1024;

export function runNaps2(
  { programs, clock }: Naps2Ports,
  [executable, ...args]: readonly [string, ...string[]],
  limitMs = SCAN_LIMIT_MS,
) {
  const program = programs.start(executable, args);
  const said = { stdout: '', stderr: '' };
  program.on('output', (stream, text) => {
    // Each stream has its own limit. Once it is full, `slice(0, 0)` adds nothing, and the program
    // may go on printing.
    said[stream] += text.slice(0, MOST_OUTPUT_CHARS - said[stream].length);
  });
  const end = () => endProgram(program, clock);

  /** Rejects with `SCAN_TIMEOUT`, or with the platform's own failure to start it. */
  async function result() {
    const outcome = await within(program.exitCode, limitMs, { clock });
    // -1: a signal ended it.
    if (outcome.end === 'done') return { ...said, exitCode: outcome.value ?? -1 };
    // Only asks the program to end; the rejection that follows does not wait for it.
    end();
    throw new Error('SCAN_TIMEOUT');
  }
  return Object.freeze({ result: result(), ended: gone(program), end });
}

function gone({ exitCode }: RunningProgram): Promise<void> {
  return exitCode.then(
    () => {},
    () => {},
  );
}

function endProgram(program: RunningProgram, clock: Clock): void {
  program.kill();
  // Force is used only if the first request has no effect in time; an exit before that cancels the
  // timer.
  const cancel = clock.after(ENDING_MS, () => program.kill({ forced: true }));
  void gone(program).then(cancel);
}
