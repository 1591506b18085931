import { type BrowserAct, browserActOf } from './browser-keys.ts';
import { pressOf } from './key-press.ts';

/** As every browser has them. */
const SIZES: readonly number[] = [0.5, 0.67, 0.75, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3];

/** Undefined: there is none further that way. */
export function nextSize(size: number, by: 1 | -1): number | undefined {
  return SIZES[SIZES.indexOf(size) + by];
}

export function nearest(factor: number): number {
  const away = SIZES.map(size => Math.abs(size - factor));
  return SIZES[away.indexOf(Math.min(...away))] ?? 1;
}

/** Hears the keys by which every browser draws a page larger or smaller. */
export function onSizeKeys(now: () => number, become: (size: number) => void): void {
  addEventListener('keydown', event => {
    const act = browserActOf(pressOf(event));
    const step = act && STEPS[act];
    if (!step) return;
    event.preventDefault();
    const next = step === 'normal' ? 1 : nextSize(now(), step);
    if (next !== undefined) become(next);
  });
}

const STEPS: Readonly<Partial<Record<BrowserAct, 1 | -1 | 'normal'>>> = {
  ...{ larger: 1, smaller: -1, 'normal-size': 'normal' },
};
