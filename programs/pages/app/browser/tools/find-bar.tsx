/*
 * Draws the row with which the person searches a page from outside. The typed words and the
 * matches found come in through the search prop and nothing is kept here. Typing, Enter,
 * Shift+Enter, Escape and the buttons only call the view, so the row changes when it is drawn
 * again with a new search.
 */
import { useLayoutEffect, useRef } from 'preact/hooks';
import { SIGNS, Tool } from '../../desk/tool.tsx';
import { ownDirection } from '../../typing/lines-side.ts';
import { filled, texts } from '../../words.ts';
import { useWantedField } from '../keys.ts';
import type { Search } from '../page/outside-page.ts';
import type { OutsideView } from '../page/outside-view.ts';

interface FindBarProps {
  readonly view: OutsideView;
  readonly search: Search;
}

export function FindBar({ view, search: { text, found } }: FindBarProps) {
  const field = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => field.current?.focus(), []);
  useWantedField('find', field);
  return (
    <form
      class="tools"
      onSubmit={event => {
        event.preventDefault();
        view.findNext();
      }}
      onKeyDown={event => {
        if (event.key === 'Escape') view.endFind();
      }}
    >
      <input
        ref={field}
        class="typed"
        {...ownDirection(text)}
        aria-label={texts.find}
        placeholder={texts.find}
        maxLength={512}
        value={text}
        onInput={({ currentTarget }) => view.search(currentTarget.value)}
        onKeyDown={event => {
          // A plain Enter goes on to the form, whose submit looks forward. Shift+Enter would
          // submit as well, so it is held back here and looks backwards instead.
          if (event.key !== 'Enter' || !event.shiftKey) return;
          event.preventDefault();
          view.findNext(false);
        }}
      />
      <output>{found && countOf(found)}</output>
      <Tool
        name={texts.previous}
        isOff={text === ''}
        act={() => view.findNext(false)}
        drawn={SIGNS.up}
      />
      <Tool name={texts.next} isOff={text === ''} act={() => view.findNext()} drawn={SIGNS.down} />
      <Tool name={texts.close} act={view.endFind} drawn={SIGNS.cross} />
    </form>
  );
}

/**
 * Called only once there is a result: until then the output stays empty. Zero matches get words of
 * their own instead of a count.
 */
function countOf({ matches, activeMatchOrdinal: active }: NonNullable<Search['found']>): string {
  return matches === 0 ? texts.nothingFound : filled(texts.foundOf, { active, matches });
}
