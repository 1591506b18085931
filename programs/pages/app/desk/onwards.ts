import type { TargetedKeyboardEvent } from 'preact';

/** 1 where one goes on to the right there. */
export function onwards(element: HTMLElement): 1 | -1 {
  return getComputedStyle(element).direction === 'rtl' ? -1 : 1;
}

/** By an arrow key from one, which has the keyboard, to another beside it. */
export function walk(event: TargetedKeyboardEvent<HTMLElement>, columns = 1): void {
  const { key, currentTarget: from } = event;
  const right = onwards(from);
  const steps: Readonly<Record<string, number>> = {
    ArrowRight: right,
    ArrowLeft: -right,
    ArrowDown: columns,
    ArrowUp: -columns,
  };
  const step = steps[key];
  if (step === undefined) return;
  event.preventDefault();
  const all = [...(from.parentElement?.children ?? [])];
  const next = all[all.indexOf(from) + step];
  if (next instanceof HTMLElement) next.focus();
}
