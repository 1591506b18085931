import { succeeds } from '../../../../src/shared/guarded.ts';
import { singleFlight } from '../../../../src/shared/queues.ts';
import { parseJson } from '../../../../src/shared/strict-read.ts';
import type { Clock } from '../../../../src/shared/timers.ts';
import { DESK_FILE } from '../../../shared/desk.ts';
import type { WorkspaceFiles } from '../workspace.ts';
import type { Desk, DeskWindow } from './desk.ts';

export interface RememberedDeskPorts {
  readonly desk: Pick<Desk, 'isNew' | 'windows' | 'bringBack' | 'onChange'>;
  /** What has left the desk for windows of its own, which a lock ends too. */
  readonly elsewhere?: Pick<Desk, 'windows' | 'onChange'> | undefined;
  readonly files: Pick<WorkspaceFiles, 'read' | 'write'>;
  readonly clock: Clock;
}

/** A page may change its title many times a second. */
const PAUSE_MS = 2000;

/** A lock ends the page with all that it remembers itself: the workspace has the desk until it opens again. */
export function rememberDesk({ desk, elsewhere, files, clock }: RememberedDeskPorts) {
  let remembered = '';
  let isWaiting = false;

  const keepDesk = singleFlight(async () => {
    const now = JSON.stringify((elsewhere?.windows() ?? []).reduce(withBelow, desk.windows()));
    if (now === remembered) return;
    if (await succeeds(files.write(DESK_FILE, new Blob([now])))) remembered = now;
  });

  async function begin() {
    const last = desk.isNew ? await files.read(DESK_FILE).catch(() => null) : null;
    if (last) desk.bringBack(parseJson(await last.text()));
    desk.onChange(keepSoon);
    elsewhere?.onChange(keepSoon);
  }
  function keepSoon() {
    if (isWaiting) return;
    isWaiting = true;
    clock.after(PAUSE_MS, () => {
      isWaiting = false;
      void keepDesk();
    });
  }
  void begin();

  return Object.freeze({ keepDesk });
}

/** Pages from outside join those in the browser's window. */
function withBelow(windows: readonly DeskWindow[], added: DeskWindow): readonly DeskWindow[] {
  const standing = windows.find(({ room }) => room === added.room);
  const level = Math.min(added.level, ...windows.map(({ level }) => level - 1));
  if (!standing) return [{ ...added, level }, ...windows];
  if (!standing.tabs || !added.tabs) return windows;
  const open = [...standing.tabs.open, ...added.tabs.open];
  const joined = { ...standing, tabs: { ...standing.tabs, open } };
  return windows.map(window => (window === standing ? joined : window));
}
