import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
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
  const place = useRef<HTMLDivElement>(null);
  const close = () => {
    setOpen(false);
    place.current?.querySelector('button')?.focus();
  };
  return (
    <div
      ref={place}
      class={`menu ${kind}`}
      onPointerEnter={prepare}
      onFocusIn={prepare}
      onFocusOut={({ relatedTarget }) => {
        const stays = relatedTarget instanceof Node && place.current?.contains(relatedTarget);
        if (isOpen && !stays) setOpen(false);
      }}
    >
      <button
        type="button"
        aria-haspopup="menu"
        aria-expanded={isOpen}
        aria-label={name}
        title={name}
        onClick={() => setOpen(!isOpen)}
      >
        {children}
      </button>
      {isOpen && <Entries groups={entries()} close={close} />}
    </div>
  );
}

function Entries({
  groups,
  close,
}: {
  readonly groups: readonly (readonly MenuEntry[])[];
  readonly close: () => void;
}) {
  const list = useRef<HTMLDivElement>(null);
  useCover();
  useLayoutEffect(() => list.current?.querySelector('button')?.focus(), []);
  const walk = (event: KeyboardEvent) => {
    if (event.key === 'Escape') return close();
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    const buttons = [...(list.current?.querySelectorAll('button') ?? [])];
    if (step === undefined) return;
    event.preventDefault();
    const at = buttons.findIndex(button => button.matches(':focus'));
    buttons.at((at + step) % buttons.length)?.focus();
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
