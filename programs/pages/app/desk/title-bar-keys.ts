import type { Desk } from './desk.ts';
import { isModalOpen } from './question.tsx';

export function goToTitleBar(): void {
  document.querySelector<HTMLElement>('.title-bar button')?.focus();
}

/** As in other programs F10 leads to the menu, here with all rooms beside it, and Escape back again. */
export function followTitleBarKeys(desk: Pick<Desk, 'front' | 'open'>): void {
  addEventListener('keydown', event => {
    if (event.defaultPrevented || isModalOpen()) return;
    const front = desk.front();
    const isInBar = document.activeElement?.closest('.title-bar') != null;
    if (event.key === 'Escape' && isInBar && front) desk.open(front.room);
    if (event.key !== 'F10' || event.shiftKey) return;
    event.preventDefault();
    goToTitleBar();
  });
}
