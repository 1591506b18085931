import { oneOf, readMembers, text } from '../../../../src/shared/strict-read.ts';
import { type Desk, type DeskWindow, isDeskWindow } from '../desk/desk.ts';
import { lastWritten, withWritten } from '../desk/written.ts';
import { remoteState, shareState } from '../shared-state.ts';

const CHANNEL = 'standing';
const TOLD = { id: text(120), window: isDeskWindow, isUsed: oneOf([true, false]) };

/** A lock ends this window too, and the workspace's page alone brings back what stood in it. */
export function tellStanding(id: string, { windows, onChange }: Desk): void {
  const now = () => ({
    id,
    window: windows().map(window => withWritten(window))[0],
    isUsed: document.hasFocus(),
  });
  const follow = (listener: () => void) => {
    for (const listen of [onChange, lastWritten.onChange]) listen(listener);
    addEventListener('focus', listener);
  };
  shareState(CHANNEL, { now, onChange: follow }, () => {});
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
