import type { RefObject } from 'preact';
import { useLayoutEffect, useState } from 'preact/hooks';
import { areAlike } from '../../../../src/shared/record-of.ts';

interface Rows {
  readonly first: number;
  /** The first one that is not drawn any more. */
  readonly end: number;
  readonly height: number;
  /** So many can be seen at once. */
  readonly seen: number;
}

/** So many are drawn beyond what is seen, since the eye is quicker than a scrolled page. */
const MARGIN = 10;
const FEW = 50;

/** Of a long list of rows, all of one height, those alone that the person can see. */
export function useRowsInSight(list: RefObject<HTMLElement | null>, count: number): Rows {
  const [rows, setRows] = useState<Rows>({ first: 0, end: FEW, height: 0, seen: 1 });
  useLayoutEffect(() => {
    const element = list.current;
    const frame = element?.closest('.content');
    if (!element || !frame) return;
    const look = () => {
      const height = element.querySelector('li')?.offsetHeight ?? 0;
      if (height === 0) return;
      const above = frame.getBoundingClientRect().top - element.getBoundingClientRect().top;
      const first = Math.max(0, Math.floor(above / height) - MARGIN);
      const end = Math.ceil((above + frame.clientHeight) / height) + MARGIN;
      const seen = Math.max(1, Math.floor(frame.clientHeight / height));
      const now = { first, end, height, seen };
      setRows(before => (areAlike(before, now) ? before : now));
    };
    look();
    const sizes = new ResizeObserver(look);
    sizes.observe(frame);
    sizes.observe(element);
    frame.addEventListener('scroll', look, { passive: true });
    return () => {
      sizes.disconnect();
      frame.removeEventListener('scroll', look);
    };
  }, [list, count === 0]);
  return rows;
}
