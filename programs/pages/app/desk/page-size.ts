import type { DisplayScaleBridge } from '../../../../src/shared/contracts/page-bridge/window-families.ts';
import { language } from '../words.ts';
import { tell } from './notices.tsx';

/** As every browser has them. */
const SIZES = [0.5, 0.67, 0.75, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3] as const;
const NORMAL = SIZES.indexOf(1);
/** The first two lie on one key, with and without Shift. */
const KEYS: Readonly<Record<string, 'larger' | 'smaller' | 'normal'>> = {
  ...{ '+': 'larger', '=': 'larger', '-': 'smaller', _: 'smaller', '0': 'normal', '٠': 'normal' },
};

export type PageSize = ReturnType<typeof pageSize>;

/** How large everything is drawn; the program keeps it. */
export function pageSize({ display }: DisplayScaleBridge) {
  /** Known by itself after the first change: the window takes a moment to follow. */
  let at: number | null = null;

  function step(by: number) {
    at ??= nearest(display.getZoomFactor());
    become(at + by);
  }
  function become(next: number) {
    at = Math.min(SIZES.length - 1, Math.max(0, next));
    const factor = SIZES[at] ?? 1;
    display.setZoomFactor(factor).then(
      isDone => isDone && tell(factor.toLocaleString(language, { style: 'percent' })),
      () => {},
    );
  }

  const change = {
    larger: () => step(1),
    smaller: () => step(-1),
    normal: () => become(NORMAL),
  };
  addEventListener('keydown', event => {
    const wanted = KEYS[event.key];
    if (!wanted || event.altKey || !(event.ctrlKey || event.metaKey)) return;
    event.preventDefault();
    change[wanted]();
  });
  return Object.freeze(change);
}

function nearest(factor: number): number {
  const away = SIZES.map(size => Math.abs(size - factor));
  return away.indexOf(Math.min(...away));
}
