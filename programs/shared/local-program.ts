import { codeOf, errorName } from '../../src/shared/coded-error.ts';
import { MESSAGE } from '../../src/shared/contracts/child-protocol.ts';
import { once } from '../../src/shared/queues.ts';
import { refuseDebugger } from '../../src/shared/refuse-debugger.ts';
import { isCode, isRecord } from '../../src/shared/strict-read.ts';
import { type ParentPort, parentPort } from './parent-port.ts';
import { ProgramError } from './program-error.ts';
import { type ProgramStart, readStartMessage, type StartForm } from './start-message.ts';

/** A program that serves. */
export interface RunningProgram {
  readonly port: number;
  close(): void | Promise<void>;
}

export interface LocalProgram<Secret extends string, Setting extends string, Peer extends string>
  extends StartForm<Secret, Setting, Peer> {
  /** After an error that is not final the main side tries again. */
  open(start: ProgramStart<Secret, Setting, Peer>, port: ParentPort): Promise<RunningProgram>;
}

interface ProgramHost {
  readonly port?: ParentPort;
  readonly exit?: (code: number) => void;
  readonly platform?: NodeJS.Platform;
}

/** Ours, or that of a file or folder which no second try would open. */
function isFinal(code: string, platform: NodeJS.Platform): boolean {
  if (!isCode(code)) return false;
  // Windows says the same of a file that a virus scanner has open for a moment.
  return code.startsWith('LOCAL_') || (platform !== 'win32' && REFUSALS.includes(code));
}
const REFUSALS: readonly string[] = ['EACCES', 'EPERM', 'EROFS', 'ENOTDIR'];

/** A local program's life: one start, health answers while it runs, one stop. */
export function runLocalProgram<Secret extends string, Setting extends string, Peer extends string>(
  program: LocalProgram<Secret, Setting, Peer>,
  { port = parentPort(), exit = process.exit, platform = process.platform }: ProgramHost = {},
): void {
  refuseDebugger();
  let running: RunningProgram | null = null;

  const start = async (message: unknown) => {
    const given = readStartMessage(message, program);
    if (!given) return fail(new ProgramError('LOCAL_PROGRAM_START_INVALID'));
    try {
      running = await program.open(given, port);
      port.post({ type: MESSAGE.ready, port: running.port });
    } catch (error) {
      fail(error);
    }
  };
  const fail = (error: unknown) => {
    const code = codeOf(error, '');
    console.error(`${program.name}: the start failed: ${code || errorName(error)}`);
    if (isFinal(code, platform)) port.post({ type: MESSAGE.fatal, code });
    else exit(1);
  };
  const stop = once(async () => {
    port.post({ type: MESSAGE.stopping });
    try {
      await running?.close();
    } finally {
      exit(0);
    }
  });

  let started = false;
  port.onMessage(message => {
    if (!isRecord(message)) return;
    if (message.type === MESSAGE.start && !started) {
      started = true;
      void start(message);
    } else if (message.type === MESSAGE.health) {
      port.post({ type: MESSAGE.health, id: message.id, ok: true });
    } else if (message.type === MESSAGE.stop) stop();
  });
  port.onGone(stop);
}
