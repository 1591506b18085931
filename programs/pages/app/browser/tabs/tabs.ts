import { BROWSER_PARTITION } from '../../../../../src/shared/contracts/managed-browser.ts';
import type { ManagedBrowserBounds } from '../../../../../src/shared/contracts/page-bridge/managed-browser.ts';
import { listenerList } from '../../../../../src/shared/listeners.ts';
import type { Source } from '../../../../shared/tasks.ts';
import type { Desk } from '../../desk/desk.ts';
import { type OutsideView, type OutsideViewPorts, openOutsideView } from '../page/outside-view.ts';
import { type KeptTab, type KeptTabs, keptTab, type TabKind } from './kept-tabs.ts';

export interface Tab extends Pick<KeptTab, 'id' | 'kind' | 'partition' | 'from'> {
  readonly view: OutsideView;
  /** The id of the tab that the person saw when it opened. */
  readonly before: string | undefined;
}

export interface TabsPorts extends Pick<OutsideViewPorts, 'browser' | 'zoom' | 'openOutside'> {
  /** Its browser window stands exactly as long as there are tabs. */
  readonly desk: Desk;
  /** Whose cookies a new tab has; empty: those of all browsing. */
  readonly partition?: string | undefined;
}

interface WantedTab extends Partial<Omit<KeptTab, 'partition' | 'kind' | 'from'>> {
  readonly kind?: TabKind | undefined;
  /** The id of the tab with the link. */
  readonly from?: string | undefined;
  readonly partition?: string | undefined;
  /** The person goes on reading where they are. */
  readonly isBehind?: boolean | undefined;
  /** A page has led there by itself. */
  readonly isUnasked?: boolean | undefined;
}

export type Tabs = ReturnType<typeof openTabs>;

const MOST_CLOSED = 20;

/** The pages from outside in the browser's window, one of which is seen. */
export function openTabs({ desk, partition: usual = '', ...ports }: TabsPorts) {
  const changed = listenerList();
  let tabs: readonly Tab[] = [];
  /** The ids of all, as the person saw them last; the last one is chosen. */
  let seen: readonly string[] = [];
  let place: ManagedBrowserBounds | null = null;
  /** Where those stood that went to another window or were closed, by their ids. */
  const gaps = new Map<string, number>();
  /** What the person closed at once each time, the last at the end. */
  let closed: readonly KeptTabs[] = [];
  /** The id of the desk's window in which the person was before they were asked about a document. */
  let askedFrom: string | null = null;

  const find = (id: string | undefined) => tabs.find(tab => tab.id === id);
  const chosen = () => find(seen.at(-1));
  const window = () => desk.windows().find(({ room }) => room === 'browser');

  function make(tab: KeptTab): Tab {
    const { id, kind, partition, from } = tab;
    const show = () => {
      choose(id);
      desk.open('browser');
    };
    const view = openOutsideView({ ...ports, tab, place, makeRoom, show });
    view.onChange(tell);
    return Object.freeze({ id, kind, partition, view, ...(from && { from }), before: seen.at(-1) });
  }

  /** The one unseen for longest is loaded anew when the person comes back to it. */
  async function makeRoom(): Promise<boolean> {
    for (const spare of seen.slice(0, -1).map(find).filter(maySleep)) {
      if (!(await spare.view.losesNothing())) continue;
      spare.view.sleep();
      return true;
    }
    return false;
  }

  function tell() {
    const standing = window();
    const now = JSON.stringify(kept());
    if (standing && now !== JSON.stringify(standing.tabs)) desk.keepTabs(kept());
    changed.tell();
  }

  function kept(): KeptTabs | null {
    const last = seen.at(-1);
    return last === undefined ? null : { open: tabs.map(keptOf), chosen: last };
  }

  function choose(id: string) {
    seen = [...seen.filter(other => other !== id), id];
    void chosen()?.view.wake();
    tell();
  }

  /** The person goes on in its page. */
  function show(id: string) {
    choose(id);
    chosen()?.view.focus();
  }

  function open({ from, isBehind = false, isUnasked = false, ...wanted }: WantedTab = {}) {
    const { id = crypto.randomUUID(), kind = 'page', address = '', title = '' } = wanted;
    const { partition = usual } = wanted;
    const opener = kind === 'word' ? find(from) : undefined;
    const isUnseen = opener && (opener !== chosen() || desk.front()?.room !== 'browser');
    const isFurther = isUnasked && tabs.some(tab => tab.kind === 'word' && tab.from === from);
    // A page could lead to one after the other by itself, and each stays until the person closes it.
    const isRead = opener?.view.isEmpty() === false;
    if (isRead && (isUnseen || isFurther)) return;
    const tab = make({ id, kind, address, title, partition, ...(from && { from }) });
    const at = from === undefined ? tabs.length : placeAfter(from);
    insert(tab, at);
    // What waits behind is what the person wants to see next.
    seen = [...seen.slice(0, -1), id, ...seen.slice(-1)];
    if ((isBehind || isUnseen || (isRead && isUnasked)) && tabs.length > 1) void tab.view.wake();
    else {
      show(id);
      desk.open('browser');
    }
    // It was opened for nothing but this document.
    if (opener?.view.isEmpty()) void end(opener.id);
    tell();
  }

  function insert(tab: Tab, at = tabs.length) {
    tabs = [...tabs.slice(0, at), tab, ...tabs.slice(at)];
  }

  /** After all that was opened from there already. */
  function placeAfter(from: string): number {
    const first = tabs.findIndex(({ id }) => id === from) + 1;
    const next = tabs.findIndex((tab, at) => at >= first && tab.from !== from);
    return next < 0 ? tabs.length : next;
  }

  function remove(id: string) {
    const at = tabs.findIndex(tab => tab.id === id);
    const before = tabs[at]?.before;
    if (at < 0) return;
    const wasChosen = seen.at(-1) === id;
    tabs = tabs.filter(tab => tab.id !== id);
    seen = seen.filter(other => other !== id);
    const standing = window();
    if (tabs.length === 0 && standing) desk.close(standing.id);
    // Whoever only had a look is back where they were.
    const next = before === seen.at(-1) ? find(before) : (tabs[at] ?? tabs.at(-1));
    if (wasChosen && next) show(next.id);
    else tell();
  }

  async function end(id: string): Promise<boolean> {
    if ((await find(id)?.view.close()) === false) return false;
    remove(id);
    return true;
  }

  /** Answers what keeps them, as they stand now, once they have closed. */
  function rememberClosed(closing: readonly Tab[], last = ''): () => true {
    for (const tab of closing) gaps.set(tab.id, tabs.indexOf(tab));
    const open = closing.map(keptOf).filter(({ address }) => address !== '');
    return () => {
      if (open.length > 0) closed = [...closed, { open, chosen: last }].slice(-MOST_CLOSED);
      return true;
    };
  }

  /** None of them is lost if the person stays at one. */
  async function mayClose(): Promise<boolean> {
    for (const { view } of tabs) if (!(await view.mayClose())) return false;
    return true;
  }

  function follow() {
    const standing = window();
    if (!standing) return;
    const kept = standing.tabs;
    if (!kept) return tabs.length === 0 ? open() : undefined;
    // Also those of an earlier desk, which comes back a moment after this one was opened.
    if (kept.open.every(({ id }) => find(id))) return;
    const opened = chosen();
    // A document outlived the page that it was open in, and waits for its place.
    for (const { view } of take(kept)) if (view.isDocument) void view.wake();
    // The person was quicker, and needs the empty tab only if they typed there, or opened it beside another.
    const page = opened?.view.page();
    if (!opened || !page) return;
    if (page.typed) choose(opened.id);
    else if (page.address === '' && !kept.open.some(({ id }) => id === opened.id))
      void end(opened.id);
  }

  function take({ open: kept, chosen }: KeptTabs): readonly Tab[] {
    const taken = kept.filter(({ id }) => !find(id)).map(tab => make(tab));
    for (const tab of taken) insert(tab, gaps.get(tab.id));
    seen = [...taken.map(({ id }) => id), ...seen];
    const next = find(chosen) ?? taken[0];
    if (next) choose(next.id);
    return taken;
  }

  ports.browser.onEvent(event => {
    if (event.type === 'editor-closed') {
      if (event.comesBack) find(event.id)?.view.sleep();
      else remove(event.id);
      // The person was only asked here, and goes on where they were.
      if (event.comesBack && askedFrom) {
        desk.bringToFront(askedFrom);
        askedFrom = null;
      }
    }
    if (event.type === 'editor-asked' && find(event.id)) {
      const front = desk.front();
      if (front?.room !== 'browser') askedFrom = front?.id ?? null;
      choose(event.id);
      desk.open('browser');
    }
    if (event.type === 'editor-stays') askedFrom = null;
    // Else the next space would press once more what was to close it.
    if (event.type === 'editor-stays' && chosen()?.id === event.id) chosen()?.view.focus();
  });
  follow();
  desk.onChange(follow);

  return Object.freeze({
    onChange: changed.add,
    all: () => tabs,
    chosen,
    open,
    choose: show,
    /** Along the strip, and around its ends. */
    step(by: 1 | -1) {
      const at = tabs.findIndex(({ id }) => id === seen.at(-1));
      const next = tabs.at((at + by) % tabs.length);
      if (next) show(next.id);
    },
    move(id: string, to: number) {
      const tab = find(id);
      if (!tab) return;
      const others = tabs.filter(other => other !== tab);
      tabs = [...others.slice(0, to), tab, ...others.slice(to)];
      tell();
    },
    /** False: the tab stays, since there is work in its page. */
    async close(id: string): Promise<boolean> {
      const tab = find(id);
      if (tab && !(await tab.view.mayClose())) return false;
      const keepClosed = rememberClosed(tab ? [tab] : [], id);
      return (await end(id)) && keepClosed();
    },
    lastClosed: () => closed.at(-1) ?? null,
    /** Whoever closed the wrong one has it back where it was. */
    async reopen() {
      const last = closed.at(-1);
      if (!last) return;
      closed = closed.slice(0, -1);
      const before = chosen();
      take(last);
      chosen()?.view.focus();
      if (before?.view.page().address === '') await end(before.id);
    },
    /** Whether the person would lose nothing with the pages, or lets them go. */
    mayClose,
    async closeAll(): Promise<boolean> {
      if (!(await mayClose())) return false;
      // Documents first, which may stay. The chosen one last: else each that takes its place would be loaded.
      const documents = tabs.filter(({ kind }) => kind === 'word').map(({ id }) => id);
      const keepClosed = rememberClosed(tabs, seen.at(-1));
      for (const id of new Set([...documents, ...seen])) if (!(await end(id))) return false;
      return keepClosed();
    },

    /**
     * Resolves to a screenshot of the current tab as a JPEG file, or to null if it shows nothing.
     */
    picture: async () => (await chosen()?.view.picture()) ?? null,
    /** Shows the current tab above this part of the workspace's page, and hides all other tabs. */
    lay(next: ManagedBrowserBounds | null) {
      place = next ?? place;
      chosen()?.view.lay(next);
      // Last: what lies below would be seen in between.
      for (const { id, view } of tabs) if (id !== seen.at(-1)) view.lay(null);
    },

    /** For another window, which takes it with all that its page has. Null: it has to stay here. */
    async sendAway(tab = chosen()): Promise<KeptTab | null> {
      if (!tab || !(await tab.view.leave())) return null;
      gaps.set(tab.id, tabs.indexOf(tab));
      remove(tab.id);
      return keptOf(tab);
    },
    /** The same for all, which still stand here in case that nobody takes them. */
    async lend(): Promise<KeptTabs | null> {
      await Promise.all(tabs.map(({ view }) => view.leave()));
      return kept();
    },
    takeBack() {
      for (const { view } of tabs) void view.wake();
    },
    /** What another window has sent. */
    take(sent: KeptTabs) {
      // None waits for long.
      for (const { view } of take(sent)) void view.wake();
      desk.open('browser');
      chosen()?.view.focus();
      tell();
    },
    /** As the page did that it came from, or else another one with the same cookies. */
    download({ address, partition }: Source) {
      const isBeside = (tab: Tab) => (tab.partition || BROWSER_PARTITION) === partition;
      const beside = tabs.find(tab => isBeside(tab) && tab.view.isAwake());
      if (beside) beside.view.download(address);
      else open({ address, partition });
    },
    /** Those that a link opened for a file, which has begun to come. */
    closeEmpty() {
      for (const { id, from, view } of tabs) if (from && view.ledToNoPage()) void end(id);
    },
    /** The program stays open, and has closed them for nothing. */
    reopenDocuments() {
      for (const { view } of tabs) if (view.isDocument) void view.wake();
    },
    /** The program has ended all their pages. */
    reload() {
      for (const { view } of tabs) if (!view.isDocument) view.sleep();
      void chosen()?.view.wake();
    },
  });
}

function keptOf({ id, kind, partition, from, view }: Tab): KeptTab {
  const { isSilent, failure } = view.page();
  const hasFailed = (kind === 'page' && isSilent) || failure === 'crashed';
  return keptTab({
    ...{ id, kind, partition, ...view.lasting() },
    ...(from && { from }),
    ...(hasFailed && { hasFailed }),
  });
}

function maySleep(tab: Tab | undefined): tab is Tab {
  return tab?.kind === 'page' && tab.view.isAwake() && !tab.view.page().isAudible;
}
