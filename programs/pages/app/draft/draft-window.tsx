import { useLayoutEffect, useRef } from 'preact/hooks';
import { MAX_NOTE_LENGTH } from '../../../shared/notes.ts';
import type { MenuEntry } from '../desk/menu.tsx';
import { TextMenu } from '../paper/text-menu.tsx';
import { useChanges } from '../use-changes.ts';
import { texts } from '../words.ts';
import type { Draft } from './draft.ts';

interface DraftWindowProps {
  readonly draft: Draft;
  readonly keep: () => void;
  readonly actsFor: (text: string) => readonly MenuEntry[];
}

export function DraftWindow({ draft, keep, actsFor }: DraftWindowProps) {
  const field = useRef<HTMLTextAreaElement>(null);
  useChanges(draft.onChange);
  useLayoutEffect(() => field.current?.focus(), []);
  const text = draft.text();
  return (
    <div class="draft-room">
      <textarea
        ref={field}
        class="typed"
        dir={text === '' ? undefined : 'auto'}
        aria-label={texts.draft}
        placeholder={texts.draftIsNoNote}
        readOnly={!draft.isRead()}
        maxLength={MAX_NOTE_LENGTH}
        value={text}
        onInput={({ currentTarget }) => draft.write(currentTarget.value)}
      />
      <div class="buttons">
        <button
          type="button"
          class="primary"
          disabled={draft.isEmpty()}
          onClick={() => {
            keep();
            // The button goes out of use, and would take the keyboard with it.
            field.current?.focus();
          }}
        >
          {texts.keepAsNote}
        </button>
        <TextMenu name={texts.draft} acts={actsFor(text)} />
      </div>
    </div>
  );
}
