import type { Programs, RunningProgram } from '../../../platform/programs.ts';
import { type Clock, within } from '../../../shared/timers.ts';

export interface ProgramResult {
  readonly stdout: string;
  readonly stderr: string;
  /** -1: a signal ended it. */
  readonly exitCode: number;
}

export interface ProgramRun {
  /** Rejects with `SCAN_TIMEOUT`, or with the platform's own failure to start it. */
  readonly result: Promise<ProgramResult>;
  /** Once nothing of it runs any more. */
  readonly ended: Promise<void>;
  readonly end: () => void;
}

export interface ProgramPorts {
  readonly programs: Pick<Programs, 'start'>;
  readonly clock: Clock;
}

const SCAN_LIMIT_MS = 300_000;
/** How long it may take to end when it is asked to. */
const ENDING_MS = 10_000;
const MOST_OUTPUT_CHARS = 1024 * 1024;

export function runNaps2(
  { programs, clock }: ProgramPorts,
  [executable, ...args]: readonly [string, ...string[]],
  limitMs = SCAN_LIMIT_MS,
): ProgramRun {
  const program = programs.start(executable, args);
  const said = { stdout: '', stderr: '' };
  program.on('output', (stream, text) => {
    said[stream] += text.slice(0, MOST_OUTPUT_CHARS - said[stream].length);
  });
  const end = () => endProgram(program, clock);

  async function result(): Promise<ProgramResult> {
    const outcome = await within(program.exitCode, limitMs, { clock });
    if (outcome.end === 'done') return { ...said, exitCode: outcome.value ?? -1 };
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
  const cancel = clock.after(ENDING_MS, () => program.kill({ forced: true }));
  void gone(program).then(cancel);
}
