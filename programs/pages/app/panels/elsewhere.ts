import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import { succeeds } from '../../../../src/shared/guarded.ts';
import { listenerList } from '../../../../src/shared/listeners.ts';
import type { Tabs } from '../browser/tabs/tabs.ts';
import type { Desk, DeskWindow, Room } from '../desk/desk.ts';
import { tell } from '../desk/notices.tsx';
import { lastWritten, withWritten } from '../desk/written.ts';
import type { NotesDesk } from '../notes/notes-desk.ts';
import { noteInHand, takeFromElsewhere } from '../notes/notes-window.tsx';
import { texts } from '../words.ts';
import { idOf, panelPath, standingAs, windowBack } from './panel-places.ts';
import { followPins } from './pin.tsx';
import { followStanding } from './standing.ts';

interface ElsewherePorts {
  readonly program: PageBridge;
  readonly desk: Desk;
  readonly tabs: Tabs;
  readonly notes: Pick<NotesDesk, 'flush'>;
}

export type Elsewhere = ReturnType<typeof roomsElsewhere>;

interface Out {
  readonly kind: 'panel' | 'small';
  /** As it would stand on the desk now; null: it has not told since this page was loaded anew. */
  readonly stood: DeskWindow | null;
}

/**
 * What of the desk stands in windows of its own. No room stands in two windows at once: the person
 * would write over their own words.
 */
export function roomsElsewhere({ program, desk, tabs, notes }: ElsewherePorts) {
  const changed = listenerList();
  const out = new Map<string, Out>();
  /** In which of them the person works; null: here. */
  let used: string | null = null;
  /** For a moment two, when one takes the place of another. */
  let presentations = 0;

  /**
   * The other window reads from the workspace what was typed here. Of the browser one tab goes, with
   * the very page that it shows. Null: it has to stay.
   */
  async function release(window: DeskWindow): Promise<DeskWindow | null> {
    if (window.room === 'browser') {
      const tab = await tabs.sendAway();
      return tab && { ...window, tabs: { open: [tab], chosen: tab.id } };
    }
    await notes.flush();
    return window;
  }

  function goOnHere(window: DeskWindow) {
    lastWritten.comeBack(window);
    if (window.room === 'notes' && window.written) takeFromElsewhere(window.written);
  }

  function putBack(window: DeskWindow) {
    goOnHere(window);
    if (window.tabs) tabs.take(window.tabs);
    else desk.put(window);
  }

  function back(id: string) {
    const { stood = null } = out.get(id) ?? {};
    out.delete(id);
    changed.tell();
    if (stood !== null) putBack(stood);
  }

  async function move(kind: Out['kind'], window: DeskWindow) {
    const { room } = window;
    const stood = await release(withWritten(window));
    if (!stood) {
      return tell(tabs.chosen()?.view.isDocument ? texts.documentHere : texts.notDone);
    }
    const id = idOf(stood);
    out.set(id, { kind, stood });
    changed.tell();
    if (room !== 'browser') desk.close(window.id);
    const title = stood.tabs?.open[0]?.title || texts[room];
    const route = panelPath({ kind, room });
    const opening =
      kind === 'small'
        ? program.openPipWindow({ id, route: `${route}?${standingAs(stood)}`, title })
        : program.openDetachedWindow({ id, route, title, panelMeta: stood });
    const opened = await opening.catch(() => null);
    if (opened?.created) return;
    back(id);
    tell(texts.notDone);
  }

  program.onDetachedReattached(meta => {
    const window = windowBack(meta);
    if (!window) return;
    const { written } = out.get(idOf(window))?.stood ?? {};
    out.delete(idOf(window));
    putBack(written ? { ...window, written } : window);
  });
  program.onDetachedClosed(id => {
    const { stood } = out.get(id) ?? {};
    if (stood) goOnHere(stood);
    for (const tab of stood?.tabs?.open ?? [])
      void succeeds(program.managedBrowser.destroy(tab.id));
    out.delete(id);
    changed.tell();
  });
  program.onPipClosed(back);
  followPins(program);
  program.onPresentationClosed(() => countPresentations(-1));

  function use(id: string | null) {
    if (used === id) return;
    used = id;
    changed.tell();
  }

  function hearStanding(id: string, window: DeskWindow, isUsed: boolean) {
    const place = out.get(id);
    if (!place) return;
    if (isUsed) use(id);
    // There it fills its own window, whatever it filled here.
    const { frame, fill } = place.stood ?? window;
    out.set(id, { ...place, stood: { ...place.stood, ...window, frame, fill } });
    changed.tell();
  }

  function countPresentations(by: 1 | -1) {
    presentations = Math.max(0, presentations + by);
    changed.tell();
  }

  return Object.freeze({
    onChange: changed.add,
    /** True: others still stand, since this page alone was loaded anew. */
    async begin(): Promise<boolean> {
      const [panels, small] = await Promise.all([
        program.listDetachedWindows(),
        program.listPipWindows(),
      ]).catch(() => [[], []]);
      // Nothing is answered behind a card.
      for (const id of panels ?? []) out.set(id, { kind: 'panel', stood: null });
      for (const id of small ?? []) out.set(id, { kind: 'small', stood: null });
      followStanding(hearStanding);
      addEventListener('focus', () => use(null));
      for (const { id, room } of desk.windows()) if (out.has(room)) desk.close(id);
      return out.size > 0;
    },
    holds: (room: Room) => out.has(room),
    /** As they would stand on the desk. */
    windows: () => [...out.values()].flatMap(({ stood }) => stood ?? []),
    /** The one among them that the person has in front. */
    front: () => (used === null ? null : (out.get(used)?.stood ?? null)),
    bringForward(room: Room): boolean {
      const place = out.get(room);
      if (place?.kind === 'panel') program.focusDetachedWindow(room);
      else if (place) program.focusPipWindow(room);
      return place !== undefined;
    },
    takeOut: (window: DeskWindow) => move('panel', window),
    makeSmall: (window: DeskWindow) => move('small', window),

    isPresenting: () => presentations > 0,
    /** The note in which the person writes. */
    async present(displayId: number) {
      const shown = new URLSearchParams({ note: noteInHand() });
      const route = `${panelPath({ kind: 'presented', room: 'notes' })}?${shown}`;
      const answer = await program.startPresentation({ route, displayId }).catch(() => null);
      if (answer?.started) countPresentations(1);
      else tell(texts.notDone);
    },
    endPresentation: program.stopPresentation,
  });
}
