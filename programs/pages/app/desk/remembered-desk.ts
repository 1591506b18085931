import { succeeds } from '../../../../src/shared/guarded.ts';
import { singleFlight } from '../../../../src/shared/queues.ts';
import { parseJson } from '../../../../src/shared/strict-read.ts';
import type { Clock } from '../../../../src/shared/timers.ts';
import { DESK_FILE } from '../../../shared/desk.ts';
import type { WorkspaceFiles } from '../workspace.ts';
import type { Desk } from './desk.ts';

export interface RememberedDeskPorts {
  readonly desk: Pick<Desk, 'isNew' | 'windows' | 'bringBack' | 'onChange'>;
  readonly files: Pick<WorkspaceFiles, 'read' | 'write'>;
  readonly clock: Clock;
}

/** A page may change its title many times a second. */
const PAUSE_MS = 2000;

/** A lock ends the page with all that it remembers itself: the workspace has the desk until it opens again. */
export function rememberDesk({ desk, files, clock }: RememberedDeskPorts) {
  let remembered = '';
  let isWaiting = false;

  const keepDesk = singleFlight(async () => {
    const now = JSON.stringify(desk.windows());
    if (now === remembered) return;
    if (await succeeds(files.write(DESK_FILE, new Blob([now])))) remembered = now;
  });

  async function begin() {
    const last = desk.isNew ? await files.read(DESK_FILE).catch(() => null) : null;
    if (last) desk.bringBack(parseJson(await last.text()));
    desk.onChange(() => {
      if (isWaiting) return;
      isWaiting = true;
      clock.after(PAUSE_MS, () => {
        isWaiting = false;
        void keepDesk();
      });
    });
  }
  void begin();

  return Object.freeze({ keepDesk });
}
