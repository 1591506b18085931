/*
 * Draws the windows that the desk holds and draws them again when it tells of a change. Their
 * order in the list does not decide which lies on top: the frame takes that from the level of
 * each. The browser has a component of its own, while the other rooms put their content into the
 * common frame.
 */
import type { VNode } from 'preact';
import { BrowserWindow } from '../browser/browser-window.tsx';
import type { Tabs } from '../browser/tabs/tabs.ts';
import { kelvora } from '../program.ts';
import type { RoomContent } from '../rooms.tsx';
import type { Tasks } from '../tasks/tasks.ts';
import { useChanges } from '../use-changes.ts';
import { texts } from '../words.ts';
import type { Desk, DeskWindow } from './desk.ts';
import { DeskWindowFrame } from './desk-window.tsx';

interface DeskWindowsProps {
  readonly desk: Desk;
  readonly content: RoomContent;
  readonly tabs: Tabs | undefined;
  readonly tasks: Tasks;
  /** What else can be done with a window, in its bar. */
  readonly acts?: (window: DeskWindow) => VNode | null;
}

/** Below the title bar, as soon as that is drawn. */
export function deskSize() {
  // Without a desk element the size of the whole document stands in, so a caller gets numbers even
  // before the first drawing.
  const { clientWidth, clientHeight } = document.querySelector('.desk') ?? document.documentElement;
  return { width: clientWidth, height: clientHeight };
}

export function DeskWindows({ desk, content, tabs, tasks, acts = () => null }: DeskWindowsProps) {
  useChanges(desk.onChange);
  return (
    <main class="desk">
      {desk.windows().length === 0 && <p class="nothing">{texts.emptyDesk}</p>}
      {desk.windows().map(window => {
        const frame = { desk, window, acts: acts(window) };
        // Without the program or the tabs this draws nothing, yet the window stays in the desk's
        // list, and the words for an empty desk do not appear.
        if (window.room === 'browser')
          return (
            kelvora &&
            tabs && (
              <BrowserWindow key={window.id} {...frame} {...{ tabs, tasks }} program={kelvora} />
            )
          );
        return (
          <DeskWindowFrame key={window.id} {...frame} title={texts[window.room]}>
            {content[window.room]}
          </DeskWindowFrame>
        );
      })}
    </main>
  );
}
