/*
 * Draws the tabs of a window in a list that scrolls sideways, and adds a menu of all tabs while
 * they don't fit. The order, the names and the chosen tab come from `tabs` at each render; the
 * only state kept here is whether the list is overfull. Clicks, keys and the menu call `tabs`,
 * while carrying a tab calls `tabs.move` during the movement, not at its end. A tab scrolls itself
 * into sight when it becomes the chosen one, and the list does the same for it when its size
 * changes.
 */
import type { RefObject, TargetedPointerEvent } from 'preact';
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { Icon } from '../../../../../src/shared/icon.tsx';
import { ticked } from '../../desk/choices.ts';
import { STILL } from '../../desk/desk-window.tsx';
import { Menu } from '../../desk/menu.tsx';
import { onwards } from '../../desk/onwards.ts';
import { Tool } from '../../desk/tool.tsx';
import { FileName } from '../../files/file-name.tsx';
import { texts } from '../../words.ts';
import { nameOf } from './tab-name.ts';
import type { Tab, Tabs } from './tabs.ts';

/** The site writes it, and its tip lies over the address. */
const MOST_TIP_CHARS = 100;

/** The title of each page, one of which is seen below. */
export function TabStrip({ tabs }: { readonly tabs: Tabs }) {
  const list = useRef<HTMLDivElement>(null);
  const isFull = useFullness(list);
  return (
    <div class={isFull ? 'tab-strip overfull' : 'tab-strip'}>
      <div
        ref={list}
        role="tablist"
        aria-label={texts.tabs}
        onWheel={({ currentTarget, deltaX, deltaY }) => {
          // An ordinary wheel gives only `deltaY`, which `onwards` turns into a way along the
          // strip; `deltaX` is sideways already and is added as it is.
          currentTarget.scrollLeft += deltaX + deltaY * onwards(currentTarget);
        }}
      >
        {tabs.all().map(tab => (
          <OneTab key={tab.id} tab={tab} tabs={tabs} />
        ))}
      </div>
      <Tool
        class="new-tab"
        name={texts.newTab}
        act={() => tabs.open()}
        drawn="M6 1.5v9M1.5 6h9"
        size={12}
      />
      {isFull && (
        <Menu
          name={texts.allTabs}
          entries={() => [
            tabs.all().map(tab => ({
              id: tab.id,
              name: ticked(nameOf(tab), tab === tabs.chosen()),
              act: () => tabs.choose(tab.id),
            })),
          ]}
        >
          <Icon drawn="M3 4.5l3 3l3-3" />
        </Menu>
      )}
    </div>
  );
}

/** Whether there are more than can be seen at once. */
function useFullness(list: RefObject<HTMLElement | null>): boolean {
  const [isFull, setFull] = useState(false);
  const look = () => setFull(list.current !== null && isOverfull(list.current));
  // Has no list of dependencies, so it measures after each render: a new tab or a longer title
  // changes the width of the content, but not the box that the observer below watches. Setting the
  // same value again causes no further render, which ends the round.
  useLayoutEffect(look);
  useLayoutEffect(() => {
    const resized = new ResizeObserver(() => {
      look();
      bringIntoSight(list.current?.querySelector('.chosen'));
    });
    if (list.current) resized.observe(list.current);
    return () => resized.disconnect();
  }, []);
  return isFull;
}

/**
 * `scrollWidth` is never less than `clientWidth`, so the two are equal while all fits: 900 in 600
 * is overfull, 600 in 600 is not.
 */
const isOverfull = ({ scrollWidth, clientWidth }: HTMLElement) => scrollWidth > clientWidth;

function bringIntoSight(tab: Element | null | undefined) {
  tab?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
}

/** The title of a page that is nothing but a file. */
const FILE_NAME = /\.\w{2,5}$/;

function OneTab({ tab, tabs }: { readonly tab: Tab; readonly tabs: Tabs }) {
  const { isAudible, isLoading } = tab.view.page();
  const isChosen = tabs.chosen() === tab;
  const name = nameOf(tab);
  const close = () => void tabs.close(tab.id);
  const place = useRef<HTMLDivElement>(null);
  // Runs when the tab becomes the chosen one or ceases to be it, not at each render. Otherwise a
  // new title would pull the list back while the person has scrolled elsewhere.
  useLayoutEffect(() => {
    if (isChosen) bringIntoSight(place.current);
  }, [isChosen]);
  return (
    <div
      ref={place}
      class={isChosen ? 'tab chosen' : 'tab'}
      role="presentation"
      onAuxClick={({ button }) => {
        if (button === 1) close();
      }}
      onPointerDown={press => carry(press, to => tabs.move(tab.id, to))}
    >
      <button
        type="button"
        role="tab"
        aria-selected={isChosen}
        aria-busy={isLoading}
        aria-keyshortcuts="Delete"
        tabIndex={isChosen ? 0 : -1}
        title={Array.from(name).slice(0, MOST_TIP_CHARS).join('')}
        onClick={() => tabs.choose(tab.id)}
        onKeyDown={event => {
          if (event.key === 'Delete') close();
          else walk(event);
        }}
      >
        {isAudible && (
          <span role="img" aria-label={texts.playsSound} title={texts.playsSound}>
            <Icon drawn="M1.5 4.5h2l3-2.5v8l-3-2.5h-2zM8.5 4a3 3 0 0 1 0 4" />
          </span>
        )}
        {FILE_NAME.test(name) ? <FileName name={name} /> : <bdi>{name}</bdi>}
      </button>
      <button
        type="button"
        class="close"
        tabIndex={-1}
        // A list of tabs holds nothing else for whoever hears it; they have the key.
        aria-hidden
        title={texts.closeTab}
        onClick={close}
      >
        <Icon drawn="M3 3l6 6m0-6l-6 6" />
      </button>
    </div>
  );
}

/** The arrows go along the strip as it is seen; Enter chooses. */
function walk({ key, currentTarget }: KeyboardEvent) {
  if (!(currentTarget instanceof HTMLElement)) return;
  const strip = currentTarget.closest('[role=tablist]');
  const all = [...(strip?.querySelectorAll<HTMLElement>('[role=tab]') ?? [])];
  const at = all.indexOf(currentTarget);
  const right = onwards(currentTarget);
  // With three tabs and `right` at 1, ArrowRight on the last gives 3 % 3, which is the first, and
  // ArrowLeft on the first gives -1, which `at` takes as the last. Other keys find no entry and
  // keep their usual effect.
  const to = { ArrowRight: at + right, ArrowLeft: at - right, Home: 0, End: -1 }[key];
  if (to !== undefined) all.at(to % all.length)?.focus();
}

/** The tab goes with the hand, past those beside it. */
function carry(press: TargetedPointerEvent<HTMLElement>, move: (to: number) => void) {
  if (press.button !== 0) return;
  // `currentTarget` has to be read now, since the event loses it after it has been handled. The
  // element stays the right one while the order changes, because each tab is keyed by its id.
  const { currentTarget: tab, clientX } = press;
  let isCarried = false;
  const end = new AbortController();
  const follow = ({ clientX: x }: PointerEvent) => {
    // Once the hand has gone further than `STILL` to either side, the tab stays carried, even if
    // the hand comes back to where it began.
    isCarried ||= Math.abs(x - clientX) > STILL;
    // Read anew at each movement, because an earlier one may have changed the order. The list
    // holds nothing but tabs, so an index here is also a place in `tabs`. Carrying A over C in A,
    // B, C calls `move(2)`, which gives B, C, A.
    const all = [...(tab.parentElement?.children ?? [])];
    const below = all.findIndex(other => {
      const { left, right } = other.getBoundingClientRect();
      return left <= x && x < right;
    });
    if (isCarried && below >= 0 && all[below] !== tab) move(below);
  };
  // The tab itself would lose the hand while it changes its place.
  addEventListener('pointermove', follow, { signal: end.signal });
  // All three listeners share the signal, so whichever end comes first removes them together.
  for (const over of ['pointerup', 'pointercancel'])
    addEventListener(over, () => end.abort(), { signal: end.signal });
}
