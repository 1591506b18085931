import type { ComponentChildren } from 'preact';
import { useEffect, useLayoutEffect, useRef, useState } from 'preact/hooks';
import { plain } from '../../../shared/find-text.ts';
import { useCover } from './covers.ts';

export interface MenuEntry {
  /** Where others may have the same name. */
  readonly id?: string;
  readonly name: string;
  readonly act: () => void;
}

interface MenuProps {
  /** Read out where the button shows no words. */
  readonly name?: string;
  readonly class?: string;
  /** The person may be about to open it: what the entries need to know is asked for now. */
  readonly prepare?: () => void;
  /** In groups, with a line between them; made when the menu opens. */
  readonly entries: () => readonly (readonly MenuEntry[])[];
  readonly children: ComponentChildren;
}

export function Menu({ name, class: kind = '', prepare, entries, children }: MenuProps) {
  const [isOpen, setOpen] = useState(false);
  // A row that is known only once the menu is open would push another one below the hand.
  useEffect(() => prepare?.(), []);
  const place = useRef<HTMLDivElement>(null);
  const isWithin = (target: EventTarget | null) =>
    target instanceof Node && place.current?.contains(target) === true;
  /** Where the person was writing, and writes on. */
  const field = useRef<HTMLElement | null>(null);
  const close = () => {
    setOpen(false);
    place.current?.querySelector('button')?.focus();
    field.current?.focus();
  };
  return (
    <div
      ref={place}
      class={`menu ${kind}`}
      onPointerEnter={prepare}
      onFocusIn={({ relatedTarget }) => {
        prepare?.();
        if (!isWithin(relatedTarget)) field.current = asField(relatedTarget);
      }}
      onFocusOut={({ relatedTarget }) => {
        if (isOpen && !isWithin(relatedTarget)) setOpen(false);
      }}
    >
      <button
        type="button"
        aria-expanded={isOpen}
        aria-label={name}
        title={name}
        onClick={() => (isOpen ? close() : setOpen(true))}
        onKeyDown={event => {
          if (event.key !== 'ArrowDown') return;
          event.preventDefault();
          setOpen(true);
        }}
      >
        {children}
      </button>
      {isOpen && <Entries groups={entries()} close={close} />}
    </div>
  );
}

const asField = (target: EventTarget | null) =>
  target instanceof HTMLTextAreaElement || target instanceof HTMLInputElement ? target : null;

interface EntriesProps {
  readonly groups: readonly (readonly MenuEntry[])[];
  readonly close: () => void;
}

function Entries({ groups, close }: EntriesProps) {
  const list = useRef<HTMLDivElement>(null);
  useCover();
  useLayoutEffect(() => {
    const { top = 0 } = list.current?.getBoundingClientRect() ?? {};
    list.current?.style.setProperty('--top', `${top}px`);
    list.current?.querySelector('button')?.focus();
  }, []);
  const walk = (event: KeyboardEvent) => {
    if (event.key === 'Escape') {
      event.preventDefault();
      return close();
    }
    const buttons = [...(list.current?.querySelectorAll('button') ?? [])];
    const at = buttons.findIndex(button => button.matches(':focus'));
    const to = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: -1 }[event.key];
    const next =
      to === undefined ? beginningWith(event, buttons, at) : buttons.at(to % buttons.length);
    if (!next) return;
    event.preventDefault();
    next.focus();
  };
  return (
    <div ref={list} role="menu" class="entries" onKeyDown={walk}>
      {groups.map(group => (
        // biome-ignore lint/a11y/useSemanticElements: a group of a menu is no fieldset
        <div key={group[0]?.name} role="group">
          {group.map(({ id, name, act }) => (
            <button
              key={id ?? name}
              type="button"
              role="menuitem"
              onClick={() => {
                close();
                act();
              }}
            >
              {name}
            </button>
          ))}
        </div>
      ))}
    </div>
  );
}

/** The next one after that place, and around the end of the menu. */
function beginningWith(
  { key, ctrlKey, altKey, metaKey }: KeyboardEvent,
  buttons: readonly HTMLButtonElement[],
  at: number,
): HTMLButtonElement | undefined {
  if (ctrlKey || altKey || metaKey || !/^[\p{L}\p{N}]$/u.test(key)) return undefined;
  const letter = plain(key);
  return [...buttons.slice(at + 1), ...buttons.slice(0, at + 1)].find(({ textContent }) =>
    plain(textContent ?? '')
      .trim()
      .startsWith(letter),
  );
}
