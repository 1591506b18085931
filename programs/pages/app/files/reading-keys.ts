import { report } from './file-page-reports.ts';

/**
 * With these keys the user reads a long text or an enlarged picture. Otherwise they lead to the
 * next file.
 */
const READING_KEYS = ['PageUp', 'PageDown', 'ArrowLeft', 'ArrowRight'];

/**
 * Reports Escape, and keeps the reading keys in this page while its content is longer than the
 * window. The workspace's page gets each key for which this page has no use, and at the end of a
 * text the engine has none for them.
 */
export function keepReadingKeys(): void {
  // Until then the user may have worked with the mouse, and expects no ring around the file.
  const showRing = () => document.body.classList.add('uses-keys');
  // The Tab key that leads to the file is pressed in the workspace's page, and released here.
  addEventListener('keyup', ({ key }) => key === 'Tab' && showRing());
  addEventListener('keydown', event => {
    showRing();
    if (event.key === 'Escape') report('escape');
    const { target, key } = event;
    const read = target instanceof Element && target.closest('pre, .shown-picture');
    if (!read || !READING_KEYS.includes(key)) return;
    const [down, right] = [
      read.scrollHeight - read.clientHeight,
      read.scrollWidth - read.clientWidth,
    ];
    if (down <= 0 && right <= 0) return;
    const { scrollTop, scrollLeft } = read;
    // From right to left, the start is 0 and the end is negative.
    const [least, most] = getComputedStyle(read).direction === 'rtl' ? [-right, 0] : [0, right];
    const hasMore = {
      PageUp: scrollTop > 0,
      PageDown: scrollTop < down - 1,
      ArrowLeft: scrollLeft > least + 1,
      ArrowRight: scrollLeft < most - 1,
    }[key];
    if (!hasMore) event.preventDefault();
  });
}
