import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { useCard } from '../card-context.ts';

export interface CardProps {
  readonly title: string;
  readonly wide?: boolean;
  readonly children?: ComponentChildren;
}

/**
 * The frame of every card. A new one takes the focus: its first field, else its heading; and so does
 * one whose focused button is gone, so that the keyboard never has to begin outside.
 */
export function Card({ title, wide = false, children }: CardProps) {
  const { view } = useCard();
  const card = useRef<HTMLElement>(null);
  const isNew = useRef(true);
  useLayoutEffect(() => {
    if (!isNew.current && document.activeElement !== document.body) return;
    isNew.current = false;
    const find = (what: string) => card.current?.querySelector<HTMLElement>(what);
    (find('.typed:not(:disabled)') ?? find('h1'))?.focus();
  });
  return (
    <section
      class={wide ? 'card wide' : 'card'}
      aria-labelledby="title"
      aria-busy={view.busy}
      ref={card}
    >
      <h1 id="title" tabIndex={-1}>
        {title}
      </h1>
      {children}
    </section>
  );
}

/** What went wrong; read out when it appears, but not again at every second of a wait. */
export function Problem({ children }: { readonly children: ComponentChildren }) {
  return (
    <p class="problem" role="alert">
      <span aria-live="off">{children}</span>
    </p>
  );
}
