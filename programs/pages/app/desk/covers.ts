import { useLayoutEffect } from 'preact/hooks';
import { listenerList } from '../../../../src/shared/listeners.ts';
import { kelvora } from '../program.ts';

let open = 0;
const preparations = new Set<() => Promise<void>>();
const uncovered = listenerList();

/** By then whoever had the keyboard before has it again. Answers the removal. */
export const afterCover = uncovered.add;

/** Done before pages from outside go out of sight, so it has to end soon. Answers the removal. */
export function beforeCover(prepare: () => Promise<void>): () => void {
  preparations.add(prepare);
  return () => preparations.delete(prepare);
}

/**
 * While a menu or a question of the page is open, the pages from outside go out of sight: they lie
 * above whatever the page draws.
 */
export function useCover(): void {
  useLayoutEffect(() => {
    void change(1);
    return () => void change(-1);
  }, []);
}

async function change(by: 1 | -1) {
  const wasCovered = open > 0;
  open += by;
  if (open > 0 === wasCovered) return;
  if (open > 0) await Promise.all([...preparations].map(prepare => prepare()));
  await kelvora?.managedBrowser.setModalOcclusion(open > 0).catch(() => {});
  if (open === 0) uncovered.tell();
}
