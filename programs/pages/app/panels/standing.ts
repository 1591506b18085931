import { oneOf, readMembers, text } from '../../../../src/shared/strict-read.ts';
import { systemClock } from '../../../../src/shared/timers.ts';
import { type Desk, type DeskWindow, isDeskWindow, withFileClosed } from '../desk/desk.ts';
import { lastWritten, withWritten } from '../desk/written.ts';
import { openFile } from '../files/open-file.ts';
import { remoteState, shareState } from '../shared-state.ts';
import { shownValue } from '../shown-value.ts';

const CHANNEL = 'standing';
/** A file that makes the page hang or crash does so within this time after it was opened. */
const MAX_HANG_DELAY_MS = 5_000;
const TOLD = { id: text(120), window: isDeskWindow, isUsed: oneOf([true, false]) };

/**
 * Reports what this window shows to the workspace's page, which shows it again after a lock, or
 * when this window is closed. A file that was just opened is reported as closed: if it makes this
 * page hang, it would do the same to the workspace's page. Returns a function that reports it as
 * open without waiting.
 */
export function tellStanding(id: string, { windows, onChange }: Desk): () => void {
  const openFileId = () => openFile.before()?.id;
  const harmlessFile = shownValue(openFileId());
  lastWritten.onChange(() => {
    const file = openFileId();
    if (file === undefined || file === harmlessFile.now()) return;
    systemClock.after(MAX_HANG_DELAY_MS, () => {
      if (file === openFileId()) harmlessFile.become(file);
    });
  });
  const now = () => {
    const [window] = windows().map(window => withWritten(window));
    const isHarmless = openFileId() === harmlessFile.now();
    return {
      id,
      window: window && !isHarmless ? withFileClosed(window) : window,
      isUsed: document.hasFocus(),
    };
  };
  const follow = (listener: () => void) => {
    for (const listen of [onChange, lastWritten.onChange, harmlessFile.onChange]) listen(listener);
    addEventListener('focus', listener);
  };
  shareState(CHANNEL, { now, onChange: follow }, () => {});
  return () => harmlessFile.become(openFileId());
}

/** Hears what each of the other windows shows, at every change. */
export function followStanding(
  hear: (id: string, window: DeskWindow, isUsed: boolean) => void,
): void {
  const told = remoteState(CHANNEL, value => readMembers(value, TOLD), null);
  told.onChange(() => {
    const { id, window, isUsed = false } = told.now() ?? {};
    if (id && window) hear(id, window, isUsed);
  });
}
