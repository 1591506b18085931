import type { DisplayScaleBridge } from '../../../../src/shared/contracts/page-bridge/window-families.ts';
import { share } from '../words.ts';
import { tell } from './notices.tsx';
import { nearest, nextSize } from './sizes.ts';

/** By steps among them; the first two lie on one key, with and without Shift. */
const KEYS: Readonly<Record<string, 1 | -1 | 'normal'>> = {
  ...{ '+': 1, '=': 1, '-': -1, _: -1, '0': 'normal', '٠': 'normal' },
};

export type PageSize = ReturnType<typeof pageSize>;

/** How large everything is drawn; the program keeps it. */
export function pageSize({ display }: DisplayScaleBridge) {
  /** Known by itself after the first change: the window takes a moment to follow. */
  let wanted: number | null = null;
  const now = () => wanted ?? nearest(display.getZoomFactor());

  function become(factor: number) {
    wanted = factor;
    display.setZoomFactor(factor).then(
      isDone => isDone && tell(share(factor)),
      () => {},
    );
  }

  addEventListener('keydown', event => {
    const key = KEYS[event.key];
    if (!key || event.altKey || !(event.ctrlKey || event.metaKey)) return;
    event.preventDefault();
    const next = key === 'normal' ? 1 : nextSize(now(), key);
    if (next !== undefined) become(next);
  });
  return Object.freeze({ now, become });
}
