import { type Log, safely } from '../../../shared/guarded.ts';
import { readSyncLine, type SyncLineReading } from './sync-lines.ts';

const SYNC_LINE_DROPPED_CODE = 'LOCAL_SYNC_LINE_OUT_OF_SHAPE';

/** Lets one program's coded sync lines into the log, and nothing else that programs write. */
export function createSyncLineKeeper({
  fromChild,
  write,
}: {
  readonly fromChild: string;
  readonly write: Log;
}) {
  let kept = 0;
  let dropped = 0;
  const tell = (line: string) => safely(() => write(line), undefined);
  return Object.freeze({
    /** One line that the program of this name has written. */
    take(child: string, line: string) {
      if (child !== fromChild) return;
      const reading = safely<SyncLineReading>(() => readSyncLine(line), { kind: 'dropped' });
      if (reading.kind === 'kept') {
        kept += 1;
        tell(reading.line);
      } else if (reading.kind === 'dropped') {
        dropped += 1;
        // Told ever more seldom, so that a program gone wrong cannot fill the log.
        if (/^10*$/.test(String(dropped))) {
          tell(`sync lines: ${SYNC_LINE_DROPPED_CODE} (${dropped} dropped so far)`);
        }
      }
    },
    get kept() {
      return kept;
    },
    get dropped() {
      return dropped;
    },
  });
}
