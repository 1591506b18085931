import {
  fieldsOf,
  type Guarded,
  listOf,
  parseJson,
  readMembers,
  record,
  text,
  whole,
} from '../../../../src/shared/strict-read.ts';
import { type KeptTabs, keptTab } from '../browser/tabs/kept-tabs.ts';
import { DESK_WINDOW, type DeskWindow, ROOMS, type Room, WRITTEN } from '../desk/desk.ts';

/**
 * How a room stands outside the workspace's window: in one of its own, in a small one above all
 * others, or over a whole display for people to see.
 */
const PANEL_KINDS = ['panel', 'small', 'presented'] as const;

export interface PanelPlace {
  readonly kind: (typeof PANEL_KINDS)[number];
  readonly room: Room;
}

export const panelPath = ({ kind, room }: PanelPlace) => `/${kind}/${room}`;

/** The page of each of them. */
export const PANEL_PLACES: ReadonlyMap<string, PanelPlace> = new Map(
  PANEL_KINDS.flatMap(kind => ROOMS.map(room => ({ kind, room }))).map(place => [
    panelPath(place),
    place,
  ]),
);

/** In the address of a small window: the program hands nothing else on to it. */
export const standingAs = (window: DeskWindow) =>
  new URLSearchParams({ stood: JSON.stringify(window) });
export const stoodBefore = ({ search }: Pick<Location, 'search'>): unknown =>
  parseJson(new URLSearchParams(search).get('stood') ?? '');

/** By which the program knows the window that a room or a tab has for itself. */
export function idOf({ room, tabs }: Pick<DeskWindow, 'room' | 'tabs'>): string {
  return tabs?.open[0]?.id ?? room;
}

/** A tab on its way back; the program takes no longer addresses, nor more tabs. */
const isSentTab = record(
  { nativeHostId: text(120), url: text(4096) },
  { title: text(512, { least: 0 }) },
);
const isSent = record({ tabs: listOf(isSentTab), activeIndex: whole(0) });
const MOST_SENT = 32;
/** All of them together have to stay short too. */
const MOST_ADDRESS = 1500;
const NO_ADDRESS = 'about:blank';

/** Null: there are too many. */
export function sentTabs({ open, chosen }: KeptTabs): Guarded<typeof isSent> | null {
  if (open.length > MOST_SENT) return null;
  const tabs = open.map(({ id, address, title }) => ({
    nativeHostId: id,
    // Its page goes along, and tells the whole address.
    url: address.length > MOST_ADDRESS ? new URL(address).origin : address || NO_ADDRESS,
    title,
  }));
  return { tabs, activeIndex: open.findIndex(({ id }) => id === chosen) };
}

/** What went out as one window of the desk; pages from outside may have opened further tabs. */
export function windowBack(meta: unknown): DeskWindow | null {
  const window = readMembers(meta, DESK_WINDOW, WRITTEN);
  const first = window?.tabs?.open[0];
  const sent = fieldsOf(meta).handoff;
  if (!window || !first || !isSent(sent)) return window;
  const open = sent.tabs.map(({ nativeHostId: id, url, title = '' }) =>
    keptTab({ ...first, id, address: url === NO_ADDRESS ? '' : url, title }),
  );
  return { ...window, tabs: { open, chosen: open[sent.activeIndex]?.id ?? first.id } };
}
