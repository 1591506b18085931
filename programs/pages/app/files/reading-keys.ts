import { report } from './file-page-reports.ts';

/**
 * These keys scroll a long text or an enlarged picture. If there is nothing to scroll, they open
 * the next or the previous file.
 */
const READING_KEYS = ['PageUp', 'PageDown', 'ArrowLeft', 'ArrowRight'];

/**
 * Reports Escape to the workspace's page, which also gets all keys that this page doesn't use. If
 * the content can be scrolled, the reading keys always count as used. Otherwise the user would open
 * the next file by pressing PageDown once more at the end of a text.
 */
export function keepReadingKeys(): void {
  // Shows the ring around the focused element only after a key press, because users who work with
  // the mouse don't expect it.
  const showRing = () => document.body.classList.add('uses-keys');
  // If the user moves the focus to the file by Tab, this page only notices that the key is
  // released.
  addEventListener('keyup', ({ key }) => key === 'Tab' && showRing());
  addEventListener('keydown', event => {
    // Shows no ring after shortcuts such as Ctrl+C, just as Chromium itself.
    if (!event.ctrlKey && !event.altKey && !event.metaKey) showRing();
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
    // In a text from right to left, `scrollLeft` is 0 at the start of a line and negative at its
    // end.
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
