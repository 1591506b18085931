import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import { succeeds } from '../../../../src/shared/guarded.ts';
import { serialQueue } from '../../../../src/shared/queues.ts';
import type { Clock } from '../../../../src/shared/timers.ts';
import { DESK_FILE } from '../../../shared/desk.ts';
import type { Elsewhere } from '../panels/elsewhere.ts';
import { readRemembered } from '../remembered.ts';
import type { Workspace } from '../workspace.ts';
import { type Desk, withBelow, withFileClosed, withInFront } from './desk.ts';
import { type lastWritten, withWritten } from './written.ts';

type StandsElsewhere = Pick<Desk, 'windows' | 'front' | 'onChange'> & Pick<Elsewhere, 'begin'>;

interface RememberedDeskPorts {
  readonly desk: Pick<Desk, 'isNew' | 'windows' | 'bringBack' | 'onChange'>;
  /** What has left the desk for windows of its own, which a lock ends too. */
  readonly elsewhere?: StandsElsewhere | undefined;
  readonly browser?: Pick<PageBridge['managedBrowser'], 'beginsAtRest'> | undefined;
  readonly written: Pick<typeof lastWritten, 'in' | 'bringBack' | 'onChange'>;
  readonly files: Pick<Workspace['files'], 'read' | 'write'>;
  readonly clock: Clock;
}

/** What belongs to one act changes within this. */
const ACT_MS = 100;
/** A page may change its title many times a second. */
const PAUSE_MS = 2000;

/**
 * Saves in the workspace which windows are open, and opens them again when the page loads next.
 * This is needed because each lock closes the page.
 */
export function rememberDesk({
  desk,
  elsewhere,
  browser,
  written,
  files,
  clock,
}: RememberedDeskPorts) {
  /**
   * What was saved last. Null until the earlier windows have been read, so that nothing overwrites
   * them before.
   */
  let remembered: string | null = null;
  let isWaiting = false;
  let keptAt = Number.NEGATIVE_INFINITY;
  const writing = serialQueue();
  /**
   * The id of the file that was open when the main side last asked the page whether it may be
   * closed. The page could answer, so this file doesn't make it hang.
   */
  let harmlessFile: string | undefined;

  /**
   * Saves the open windows as soon as all earlier calls have finished. If the page isn't about to
   * be closed, an open file is saved as closed. Otherwise a file that makes the page hang or crash
   * would be opened again by the next page.
   */
  const save = (isLeaving: boolean) =>
    writing.run(async () => {
      const here = desk.windows().map(window => withWritten(window, written));
      const all = (elsewhere?.windows() ?? []).reduce(withBelow, here);
      const openFile = all.find(({ room }) => room === 'files')?.written?.text;
      if (isLeaving) harmlessFile = openFile;
      const saved = openFile === harmlessFile ? all : all.map(withFileClosed);
      const front = elsewhere?.front();
      const now = JSON.stringify(front ? withInFront(saved, front) : saved);
      if (remembered === null || now === remembered) return;
      if (await succeeds(files.write(DESK_FILE, new Blob([now])))) remembered = now;
    });

  async function begin() {
    // If apps are open in windows of their own, only this page has reloaded. If it was empty, it
    // stays empty, because the user has closed its inner windows or moved them out.
    const isCleared = await elsewhere?.begin();
    if (desk.isNew && !isCleared) {
      const [earlier, answer] = await Promise.all([
        readRemembered(files, DESK_FILE, clock),
        browser?.beginsAtRest().catch(() => null),
      ]);
      desk.bringBack(earlier, answer?.success === true && answer.atRest);
    }
    written.bringBack(desk.windows());
    remembered = '';
    keepSoon();
    desk.onChange(keepSoon);
    elsewhere?.onChange(keepSoon);
    written.onChange(keepSoon);
  }
  function keepSoon() {
    if (isWaiting) return;
    isWaiting = true;
    // Saves each change soon, and not only when the page is about to be closed, because the power
    // may fail.
    const rest = keptAt + PAUSE_MS - clock.elapsed();
    clock.after(Math.max(ACT_MS, rest), () => {
      isWaiting = false;
      keptAt = clock.elapsed();
      void save(false);
    });
  }
  void begin();

  return Object.freeze({
    /**
     * Called when the main side asks whether the page may be closed. Saves an open file as open,
     * because a page that can answer this question doesn't hang.
     */
    keepDesk: () => save(true),
  });
}
