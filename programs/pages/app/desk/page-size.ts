import { type BrowserAct, browserActOf } from '../../../../src/shared/browser-keys.ts';
import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import { pressOf } from '../typing/pressed.ts';
import { share } from '../words.ts';
import { tell } from './notices.tsx';
import { nearest, nextSize } from './sizes.ts';

/** By the same keys as a page from outside. */
const STEPS: Readonly<Partial<Record<BrowserAct, 1 | -1 | 'normal'>>> = {
  ...{ larger: 1, smaller: -1, 'normal-size': 'normal' },
};

export type PageSize = ReturnType<typeof pageSize>;

/** How large everything is drawn; the program keeps it. */
export function pageSize({ display }: PageBridge) {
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
    const act = browserActOf(pressOf(event));
    const step = act && STEPS[act];
    if (!step) return;
    event.preventDefault();
    const next = step === 'normal' ? 1 : nextSize(now(), step);
    if (next !== undefined) become(next);
  });
  return Object.freeze({ now, become });
}
