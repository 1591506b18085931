import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import { nearest, onSizeWanted } from '../../../../src/shared/page-sizes.ts';
import { share } from '../words.ts';
import { tell } from './notices.tsx';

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

  onSizeWanted(now, become);
  return Object.freeze({ now, become });
}
