import { useLayoutEffect, useRef } from 'preact/hooks';
import { Tool } from '../../desk/tool.tsx';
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
        dir="auto"
        aria-label={texts.find}
        placeholder={texts.find}
        maxLength={512}
        value={text}
        onInput={({ currentTarget }) => view.search(currentTarget.value)}
        onKeyDown={event => {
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
        drawn="M3 10l5-5 5 5"
      />
      <Tool
        name={texts.next}
        isOff={text === ''}
        act={() => view.findNext()}
        drawn="M3 6l5 5 5-5"
      />
      <Tool name={texts.close} act={view.endFind} drawn="M4 4l8 8m0-8l-8 8" />
    </form>
  );
}

function countOf({ matches, activeMatchOrdinal: active }: NonNullable<Search['found']>): string {
  return matches === 0 ? texts.nothingFound : filled(texts.foundOf, { active, matches });
}
