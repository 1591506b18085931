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

/** Hears the keys, and the wheel, by which every browser draws a page larger or smaller. */
export function onSizeWanted(now: () => number, become: (size: number) => void): void {
  function step(by: 1 | -1) {
    const next = nextSize(now(), by);
    if (next !== undefined) become(next);
  }
  addEventListener('keydown', event => {
    const act = browserActOf(pressOf(event));
    const by = act && STEPS[act];
    if (!by) return;
    event.preventDefault();
    if (by === 'normal') become(1);
    else step(by);
  });
  let turned = 0;
  // The engine would do it in its own way, from which no key leads back.
  const turn = (event: WheelEvent) => {
    if (!event.ctrlKey) return;
    event.preventDefault();
    turned += event.deltaY;
    if (Math.abs(turned) < TURN_PX) return;
    step(turned < 0 ? 1 : -1);
    turned = 0;
  };
  addEventListener('wheel', turn, { passive: false });
}

/** One notch of a wheel turns a good deal further. */
const TURN_PX = 40;

const STEPS: Readonly<Partial<Record<BrowserAct, 1 | -1 | 'normal'>>> = {
  ...{ larger: 1, smaller: -1, 'normal-size': 'normal' },
};
