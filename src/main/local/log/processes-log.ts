import { appendFileSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { safely } from '../../../shared/guarded.ts';
import { stampedLine } from './bounded-log.ts';

const PROCESSES_LOG_FILE = 'local-processes.log';

/** Keeps every line the local programs write, without a bound: for development runs alone. */
export function createProcessesLog(folder: string): (child: string, line: string) => void {
  const file = join(folder, PROCESSES_LOG_FILE);
  return (child, line) => {
    const write = () => {
      mkdirSync(folder, { recursive: true });
      appendFileSync(file, stampedLine(Date.now(), `${child}: ${line}`));
    };
    safely(write, undefined);
  };
}
