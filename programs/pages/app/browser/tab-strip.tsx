/*
 * Draws the row of tabs with a button for a new one, and turns clicks and keys into calls on
 * `tabs`. The components hold no state of their own: a render reads the list, the chosen tab and
 * the page's title afresh, so a change is seen only once the strip is rendered again. Arrow keys,
 * Home and End move nothing but the focus; a page is chosen through the click of its button.
 */
import { Icon } from '../../../../src/shared/icon.tsx';
import { filled, texts } from '../words.ts';
import type { Tab, Tabs } from './tabs.ts';

/** The title of each page, one of which is seen below. */
export function TabStrip({ tabs }: { readonly tabs: Tabs }) {
  return (
    <div class="tab-strip">
      <div role="tablist" aria-label={texts.tabs}>
        {tabs.all().map(tab => (
          <OneTab key={tab.id} tab={tab} tabs={tabs} />
        ))}
      </div>
      <button
        type="button"
        class="new-tab"
        title={texts.newTab}
        aria-label={texts.newTab}
        onClick={() => tabs.open()}
      >
        <Icon drawn="M6 1.5v9M1.5 6h9" />
      </button>
    </div>
  );
}

function OneTab({ tab, tabs }: { readonly tab: Tab; readonly tabs: Tabs }) {
  const { title, address, isAudible } = tab.view.page();
  const isChosen = tabs.chosen() === tab;
  const name = title || address || texts.newTab;
  const close = () => void tabs.close(tab.id);
  return (
    <div
      class={isChosen ? 'tab chosen' : 'tab'}
      role="presentation"
      onAuxClick={({ button }) => {
        // Button 1 is the middle one. The event bubbles, so it closes the tab from the title and
        // from the cross alike.
        if (button === 1) close();
      }}
    >
      <button
        type="button"
        role="tab"
        aria-selected={isChosen}
        tabIndex={isChosen ? 0 : -1}
        title={name}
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
        <bdi>{name}</bdi>
      </button>
      <button
        type="button"
        tabIndex={-1}
        title={texts.closeTab}
        aria-label={filled(texts.closeTabOf, { name })}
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
  const onwards = getComputedStyle(currentTarget).direction === 'rtl' ? -1 : 1;
  const to = { ArrowRight: at + onwards, ArrowLeft: at - onwards, Home: 0, End: -1 }[key];
  // With three tabs read from left to right, ArrowRight on the last gives 3, and 3 % 3 is 0, the
  // first. ArrowLeft on the first gives -1, which `at` counts from the end.
  if (to !== undefined) all.at(to % all.length)?.focus();
}
