import { useLayoutEffect } from 'preact/hooks';
import { kelvora } from '../program.ts';

let open = 0;
const preparations = new Set<() => Promise<void>>();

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
  kelvora?.managedBrowser.setModalOcclusion(open > 0).catch(() => {});
}
