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
 * In which text of a room the person wrote last, or which of its files is open, and where in it.
 */
export const lastWritten = Object.freeze({
  in: (room: Room): Written | undefined => places.get(room) ?? earlierIn(room),
  bringBack(windows: readonly DeskWindow[]) {
    earlier.become(windows);
    store();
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
    store();
  },
  /**
   * Lets the next page in this window open the same file. Called when the page is left without a
   * crash.
   */
  keepFileOpen: () => store({ isLeaving: true }),
  onChange: changed.add,
});

function keep(room: Room, written: Written) {
  places.set(room, written);
  store();
  changed.tell();
}

/**
 * Stores the places for the next page in this window. The open file is stored as closed until the
 * page is left: if the file makes the page hang or crash, the next page doesn't open it again.
 */
function store({ isLeaving = false } = {}) {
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
 * Follows the caret as the person moves it: a text that is only shown anew moves it too. Answers
 * what does so where the page has moved it for them.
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
