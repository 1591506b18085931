import { useLayoutEffect, useMemo, useRef } from 'preact/hooks';

/**
 * Minimum number of characters in a block of text. Chromium needs up to 0.1 s to lay out such a
 * block if no font has its characters.
 */
const MIN_BLOCK_LENGTH = 2_000;
/**
 * The usual number of characters in a line on the screen, and the height of such a line in `em`.
 */
const LINE_LENGTH = 80;
const LINE_HEIGHT = 1.2;

/**
 * A text of any length inside the element that scrolls it. Only the blocks that are visible, or
 * nearly so, are laid out, because some texts of 1 MB would take half a minute. The others are in
 * the document too, so that the whole text can be selected, copied and printed.
 */
export function LongText({ text }: { readonly text: string }) {
  const blocks = useMemo(() => blocksOf(text), [text]);
  const element = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const scroller = element.current?.parentElement;
    if (!scroller) return;
    const stop = layOutVisibleBlocks(scroller, [...(element.current?.children ?? [])]);
    scroller.addEventListener('copy', copyWholeSelection);
    return () => {
      stop();
      scroller.removeEventListener('copy', copyWholeSelection);
    };
  }, [blocks]);
  return (
    <div ref={element} class="long-text">
      {blocks.map((block, at) => (
        <div key={at} style={{ '--estimated-height': `${LINE_HEIGHT * countLines(block)}em` }}>
          <span>{block}</span>
        </div>
      ))}
    </div>
  );
}

/** Divides a text into blocks of whole lines. */
function blocksOf(text: string): readonly string[] {
  const blocks: string[] = [];
  for (let start = 0, end = 0; start < text.length; start = end) {
    end = text.indexOf('\n', start + MIN_BLOCK_LENGTH) + 1 || text.length;
    blocks.push(text.slice(start, end));
  }
  return blocks;
}

/** Returns about how many lines a block has on the screen. */
function countLines(block: string): number {
  const lines = block.replace(/\n$/, '').split('\n');
  return lines.reduce((sum, { length }) => sum + Math.max(1, Math.ceil(length / LINE_LENGTH)), 0);
}

/**
 * Lays out each block when it is about to become visible, until the returned function is called.
 */
function layOutVisibleBlocks(scroller: Element, blocks: readonly Element[]): () => void {
  const observer = new IntersectionObserver(
    entries => {
      const [first, ...others] = entries.flatMap(entry =>
        entry.isIntersecting ? entry.target : [],
      );
      if (!first) return;
      observer.unobserve(first);
      const isAtEnd = scroller.scrollTop + scroller.clientHeight >= scroller.scrollHeight - 1;
      first.classList.add('laid-out');
      // The block may be higher than estimated. If the user has scrolled to the end of the text,
      // the last line stays visible.
      if (isAtEnd && scroller.scrollTop > 0) scroller.scrollTop = scroller.scrollHeight;
      // Lays out only one block in each frame, so that the page keeps responding. The observer
      // reports the other blocks again in the next frame, if they are still visible then.
      for (const block of others) {
        observer.unobserve(block);
        observer.observe(block);
      }
    },
    { root: scroller, rootMargin: '50% 0px' },
  );
  for (const block of blocks) observer.observe(block);
  return () => observer.disconnect();
}

/** Copies all of the selected text. Chromium itself copies only the blocks that are laid out. */
function copyWholeSelection(event: ClipboardEvent) {
  const selected = getSelection();
  if (!selected || selected.isCollapsed) return;
  event.preventDefault();
  event.clipboardData?.setData('text/plain', String(selected.getRangeAt(0)));
}
