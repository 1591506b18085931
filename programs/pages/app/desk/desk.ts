import { listenerList } from '../../../../src/shared/listeners.ts';
import {
  fieldsOf,
  type Guarded,
  isBoolean,
  isFiniteNumber,
  listOf,
  nullable,
  oneOf,
  record,
  text,
  whole,
} from '../../../../src/shared/strict-read.ts';
import { isKeptTabs, type KeptTabs } from '../browser/tabs/kept-tabs.ts';
import { windowMemory } from '../window-memory.ts';

/** What a window of the page can hold. */
export const ROOMS = Object.freeze([
  'notes',
  'browser',
  'files',
  'recording',
  'scan',
  'radio',
  'connections',
] as const);
export type Room = (typeof ROOMS)[number];

const PLACE = {
  left: isFiniteNumber,
  top: isFiniteNumber,
  width: isFiniteNumber,
  height: isFiniteNumber,
};
const isFrame = record(PLACE);
/** In CSS pixels from the desk's corner. */
export type Frame = Guarded<typeof isFrame>;

/** What of the desk a window fills; without one it stands in its frame. */
const FILLS = ['whole', 'left', 'right'] as const;
export type Fill = (typeof FILLS)[number];

export const DESK_WINDOW = {
  id: text(40),
  room: oneOf(ROOMS),
  frame: isFrame,
  fill: nullable(oneOf(FILLS)),
  /** Those of a higher level lie above. */
  level: isFiniteNumber,
  /** Of the browser alone. */
  tabs: nullable(isKeptTabs),
};
/**
 * The text in which the person wrote last, by its own name, and where in it: how much stands behind
 * that place is still so when the text is kept a little longer than this. Of Files it is the file that
 * is open, and how many seconds of it were played.
 */
export const WRITTEN = {
  written: record({ text: text(40), at: whole(0) }, { behind: whole(0), isClosed: isBoolean }),
};
export const isDeskWindow = record(DESK_WINDOW, WRITTEN);
export type DeskWindow = Guarded<typeof isDeskWindow>;
const areDeskWindows = listOf(isDeskWindow);

interface DeskPorts {
  readonly storage: Pick<Storage, 'getItem' | 'setItem'>;
  readonly size: () => { readonly width: number; readonly height: number };
  /** What stands on an empty desk. */
  readonly first?: WantedWindow | undefined;
  /** Brings forward a room that has a window of its own; false: it has none. */
  readonly bringElsewhere?: ((room: Room) => boolean) | undefined;
}

type WantedWindow = Partial<DeskWindow> & Pick<DeskWindow, 'room'>;

export type Desk = ReturnType<typeof openDesk>;

const STEP = 28;
const MOST_STEPS = 6;

/** The windows that the page draws inside itself, as they were before it was loaded anew. */
export function openDesk({
  storage,
  size,
  first = { room: 'notes' },
  bringElsewhere = () => false,
}: DeskPorts) {
  const changed = listenerList();
  const memory = windowMemory(storage, 'desk', areDeskWindows);
  let windows = memory.read() ?? [];
  const isNew = windows.length === 0;
  if (isNew) put(first);
  const [begunWith] = windows;

  function become(next: readonly DeskWindow[]) {
    windows = next;
    memory.write(windows);
    changed.tell();
  }
  function change(id: string, change: Partial<DeskWindow>) {
    become(windows.map(window => (window.id === id ? { ...window, ...change } : window)));
  }
  function front(): DeskWindow | null {
    return uppermost(windows);
  }
  function above(): number {
    return (front()?.level ?? 0) + 1;
  }

  function bringToFront(id: string) {
    if (front()?.id !== id) change(id, { level: above() });
  }

  /**
   * Brings up what stands there: each room stands there once. False: it has a window of its own, which
   * came forward.
   */
  function open(room: Room): boolean {
    if (bringElsewhere(room)) return false;
    const standing = windows.find(window => window.room === room);
    // Also when it is in front: whoever chooses it wants to go on there.
    if (standing) change(standing.id, { level: above() });
    else put({ room });
    return true;
  }

  /** Above all others, in the place that it had before or in a new one. */
  function put({ room, ...known }: WantedWindow) {
    const { id = crypto.randomUUID(), frame = nextFrame(size(), windows) } = known;
    // One thing at a time: whoever wants more side by side makes them smaller.
    const { fill = 'whole', tabs = null } = known;
    become([...windows, { id, room, frame, fill, level: above(), tabs }]);
  }

  return Object.freeze({
    /** Nothing is known of an earlier one. */
    isNew,
    /** What stood on it then lies below whatever has been opened since; at rest it shows nothing by itself. */
    bringBack(earlier: unknown, isAtRest = false) {
      const known = isAtRest ? knownOf(earlier).map(withNothingLoaded) : knownOf(earlier);
      if (known.length === 0) return;
      const since = windows.filter(({ id }) => id !== begunWith?.id);
      const fromTop = [...known].sort((one, other) => other.level - one.level);
      become(fromTop.reduce(withBelow, since));
    },
    windows: () => windows,
    front,
    onChange: changed.add,
    open,
    put,
    bringToFront,
    isCovered: ({ level }: DeskWindow) =>
      windows.some(other => other.fill === 'whole' && other.level > level),
    close: (id: string) => become(windows.filter(window => window.id !== id)),
    move: (id: string, frame: Frame) => change(id, { frame: inSight(frame, size()), fill: null }),
    fill(id: string, fill: Fill | null) {
      const now = size();
      const { frame } = windows.find(window => window.id === id) ?? {};
      const isTooLarge = frame && (frame.width >= now.width || frame.height >= now.height);
      // One from a larger desk would look as if it still filled this one.
      const smaller = fill === null && isTooLarge && { frame: nextFrame(now, windows) };
      change(id, { fill, ...smaller });
    },
    keepTabs(tabs: KeptTabs | null) {
      become(windows.map(window => (window.room === 'browser' ? { ...window, tabs } : window)));
    },
    /** The lowest comes up; backwards, the uppermost goes below all others. */
    cycle(isBackwards: boolean) {
      const levels = windows.map(({ level }) => level);
      const last = windows.find(({ level }) => level === Math.min(...levels));
      const top = front();
      if (isBackwards && top) change(top.id, { level: Math.min(...levels) - 1 });
      else if (last) bringToFront(last.id);
    },
  });
}

/** A window that another version knows spoils none of the others. */
function knownOf(earlier: unknown): readonly DeskWindow[] {
  if (!Array.isArray(earlier)) return [];
  return earlier.map(draftAsNotes).filter(isDeskWindow);
}

/**
 * Returns the window in a state in which its tabs and its file load only when the user asks for
 * them.
 */
function withNothingLoaded(window: DeskWindow): DeskWindow {
  const { tabs } = window;
  return {
    ...withFileClosed(window),
    tabs: tabs && { ...tabs, open: tabs.open.map(tab => ({ ...tab, hasFailed: true })) },
  };
}

/** Returns a Files window that shows its list, and any other window as it is. */
export function withFileClosed(window: DeskWindow): DeskWindow {
  const { room, written } = window;
  return room === 'files' && written
    ? { ...window, written: { ...written, isClosed: true } }
    : window;
}

/** Long texts once had a room of their own: whoever wrote there goes on in Notes, where they are now. */
function draftAsNotes(window: unknown): unknown {
  const { written, ...rest } = fieldsOf(window);
  return rest.room === 'draft' ? { ...rest, room: 'notes' } : window;
}

/** Below all others; pages from outside join those in the browser's window. */
export function withBelow(
  windows: readonly DeskWindow[],
  added: DeskWindow,
): readonly DeskWindow[] {
  const standing = windows.find(({ room }) => room === added.room);
  const level = Math.min(added.level, ...windows.map(({ level }) => level - 1));
  if (!standing) return [{ ...added, level }, ...windows];
  if (!standing.tabs || !added.tabs) return windows;
  const open = [...standing.tabs.open, ...added.tabs.open];
  const isEmpty = standing.tabs.open.every(({ address }) => address === '');
  const joined = { ...standing, tabs: isEmpty ? added.tabs : { ...standing.tabs, open } };
  return windows.map(window => (window === standing ? joined : window));
}

/** The room comes up, with the page from outside that was seen there. */
export function withInFront(
  windows: readonly DeskWindow[],
  { room, tabs }: DeskWindow,
): readonly DeskWindow[] {
  const level = (uppermost(windows)?.level ?? 0) + 1;
  return windows.map(window => {
    if (window.room !== room) return window;
    const seen = window.tabs && tabs && { ...window.tabs, chosen: tabs.chosen };
    return { ...window, level, tabs: seen };
  });
}

function uppermost(windows: readonly DeskWindow[]): DeskWindow | null {
  return windows.reduce<DeskWindow | null>(
    (top, window) => (top && top.level > window.level ? top : window),
    null,
  );
}

/** The person drags it no further than to the desk's edge. */
function inSight(frame: Frame, { width, height }: ReturnType<DeskPorts['size']>): Frame {
  return {
    ...frame,
    left: Math.max(0, Math.min(frame.left, width - frame.width)),
    top: Math.max(0, Math.min(frame.top, height - frame.height)),
  };
}

/** A little below those that stand there, so that all their bars can be seen. */
function nextFrame(
  { width, height }: ReturnType<DeskPorts['size']>,
  standing: readonly DeskWindow[],
): Frame {
  const tops = standing.map(({ frame }) => frame.top);
  const steps = Array.from({ length: MOST_STEPS }, (_, place) => place * STEP);
  const step = steps.find(step => !tops.includes(STEP + step)) ?? 0;
  return {
    left: Math.round(width * 0.1) + step,
    top: STEP + step,
    width: Math.round(width * 0.7),
    height: Math.round(height * 0.7),
  };
}
