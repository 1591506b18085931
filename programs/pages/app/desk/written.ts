import type { RefObject } from 'preact';
import { useLayoutEffect } from 'preact/hooks';
import { listenerList } from '../../../../src/shared/listeners.ts';
import { listOf, oneOf, record } from '../../../../src/shared/strict-read.ts';
import { shownValue } from '../shown-value.ts';
import { useChanges } from '../use-changes.ts';
import { windowMemory } from '../window-memory.ts';
import { type DeskWindow, ROOMS, type Room, WRITTEN } from './desk.ts';

export type Written = NonNullable<DeskWindow['written']>;

const memory = windowMemory(
  sessionStorage,
  'written',
  listOf(record({ room: oneOf(ROOMS), ...WRITTEN })),
);
/** Where the person has written in this window, and where they had before a lock. */
const places = new Map((memory.read() ?? []).map(({ room, written }) => [room, written]));
const earlier = shownValue<readonly DeskWindow[]>([]);
const changed = listenerList();

const earlierIn = (room: Room) => earlier.now().find(window => window.room === room)?.written;

/**
 * Remembers for each app which text the user edited last, or which file is open, and the position
 * in it.
 */
export const lastWritten = Object.freeze({
  in: (room: Room): Written | undefined => places.get(room) ?? earlierIn(room),
  bringBack(windows: readonly DeskWindow[]) {
    earlier.become(windows);
    storePositions();
  },
  keep,
  /** Called when the user closes a note or a file, so that it isn't opened again by itself. */
  close(room: Room) {
    const last = lastWritten.in(room);
    if (last) keep(room, { ...last, isClosed: true });
  },
  /** Called when an app returns from a window of its own, with what the user has opened there. */
  comeBack(window: DeskWindow) {
    places.delete(window.room);
    earlier.become([window, ...earlier.now()]);
    storePositions();
  },
  /**
   * Lets the next page in this window open the same file. Called when the page is unloaded
   * normally, and not when it crashes.
   */
  keepFileOpen: () => storePositions({ isLeaving: true }),
  onChange: changed.add,
});

function keep(room: Room, written: Written) {
  places.set(room, written);
  storePositions();
  changed.tell();
}

/**
 * Stores the positions for the next page in this window. The open file is stored as closed until
 * the page is unloaded. Otherwise a file that makes the page hang or crash would be opened again by
 * the next page.
 */
function storePositions({ isLeaving = false } = {}) {
  const stored = new Map(places);
  const file = lastWritten.in('files');
  if (file) stored.set('files', isLeaving ? file : { ...file, isClosed: true });
  memory.write(Array.from(stored, ([room, written]) => ({ room, written })));
}

/** So that they go on there in another page. */
export function withWritten(
  window: DeskWindow,
  last: Pick<typeof lastWritten, 'in'> = lastWritten,
): DeskWindow {
  const written = last.in(window.room);
  return written ? { ...window, written } : window;
}

/** Shows a room once where the person wrote in it before the lock. */
export function useWrittenBefore(room: Room, show: (written: Written) => void, isReady = true) {
  useChanges(earlier.onChange);
  const written = earlierIn(room);
  useLayoutEffect(() => {
    if (isReady && written && !written.isClosed && !places.has(room)) show(written);
  }, [isReady, written]);
}

/**
 * Remembers the position of the caret whenever the user types, presses a key or clicks in the
 * field. Other movements don't count, because the caret also moves when the text is only shown
 * again. Returns a function that remembers the position after the page itself has moved the caret
 * for the user.
 */
export function useCaret(field: RefObject<HTMLTextAreaElement | null>, room: Room, text: string) {
  const follow = () => {
    if (!field.current) return;
    const { selectionEnd: at, value } = field.current;
    keep(room, { text, at, behind: value.length - at });
  };
  useLayoutEffect(() => {
    const acts = ['input', 'keyup', 'pointerup'];
    for (const act of acts) field.current?.addEventListener(act, follow);
    // The field goes with its listeners.
  }, [room, text]);
  return follow;
}
