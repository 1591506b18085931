import {
  type Fields,
  isRecord,
  listOf,
  readMembers,
  text,
} from '../../../../src/shared/strict-read.ts';
import { DESK_WINDOW, type DeskWindow, ROOMS, type Room } from '../desk/desk.ts';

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

const areTabs = listOf(
  (tab): tab is Fields => readMembers(tab, { nativeHostId: text(120), url: text(4096) }) !== null,
);

/** What went out as one window of the desk; pages from outside may have opened further ones. */
export function windowsBack(meta: unknown): readonly DeskWindow[] {
  const window = readMembers(meta, DESK_WINDOW);
  if (window === null) return [];
  const handOff = isRecord(meta) && isRecord(meta.handoff) ? meta.handoff.tabs : null;
  if (window.room !== 'browser' || !areTabs(handOff)) return [window];
  return handOff.map(({ nativeHostId, url }) => ({
    ...window,
    id: String(nativeHostId),
    address: String(url),
  }));
}
