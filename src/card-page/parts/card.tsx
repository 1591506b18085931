import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { useCard } from '../card-context.ts';

interface CardProps {
  readonly title: string;
  readonly wide?: boolean;
  /** What takes the focus where nothing is typed; else the card itself. */
  readonly first?: '.primary';
  readonly children?: ComponentChildren;
}

/**
 * The frame of every card. A new one takes the focus: its first field, else the safe answer or
 * itself; and so does one that speaks another language by now, and one whose focused button is gone, so
 * that the keyboard never begins outside.
 */
export function Card({ title, wide = false, first, children }: CardProps) {
  const { view, language } = useCard();
  const card = useRef<HTMLElement>(null);
  /** In which language it took the focus. */
  const begun = useRef('');
  useLayoutEffect(() => {
    const find = (what: string) => card.current?.querySelector<HTMLElement>(what);
    const start = (first && find(first)) ?? card.current;
    const active = document.activeElement as HTMLElement;
    const isNew = begun.current !== language && !card.current?.contains(active);
    begun.current = language;
    // From there it goes on to a field that takes no keys before a dialog has closed.
    const isFree = [document.body, start].includes(active);
    if (!isNew && !isFree) return;
    const target = find('.typed:not(:disabled)') ?? start;
    if (!target) return;
    tellWith(target);
    find('h1')?.scrollIntoView({ block: 'nearest' });
    target.focus({ preventScroll: target === card.current });
  });
  return (
    <section
      class={wide ? 'card wide' : 'card'}
      aria-labelledby="title"
      aria-busy={view.busy}
      tabIndex={-1}
      ref={card}
    >
      <h1 id="title">{title}</h1>
      {children}
    </section>
  );
}

const WORDS = ':scope > :is(h1, p, .warning):not(.quiet, .recovery-key)';
let ids = 0;

/** Whoever hears the card is told with its first stop what all others see around that. */
function tellWith(stop: HTMLElement) {
  const words = [...(stop.closest('.card')?.querySelectorAll(WORDS) ?? [])];
  for (const one of words) one.id ||= `words-${++ids}`;
  // The card itself is named by its title.
  const told = stop.matches('.card') ? words.slice(1) : words;
  stop.setAttribute('aria-describedby', told.map(({ id }) => id).join(' '));
}

interface ProblemProps {
  readonly id?: string;
  readonly children: ComponentChildren;
}

/** What went wrong; read out when it appears, but not again at every second of a wait. */
export function Problem({ id, children }: ProblemProps) {
  return children ? (
    <p id={id} class="problem" role="alert">
      <span aria-live="off">{children}</span>
    </p>
  ) : null;
}
