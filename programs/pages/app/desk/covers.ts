import { useLayoutEffect } from 'preact/hooks';
import { kelvora } from '../program.ts';

let open = 0;

/**
 * While a menu or a question of the page is open, the pages from outside go out of sight: they lie
 * above whatever the page draws.
 */
export function useCover(): void {
  useLayoutEffect(() => {
    change(1);
    return () => change(-1);
  }, []);
}

function change(by: 1 | -1) {
  const wasCovered = open > 0;
  open += by;
  if (open > 0 === wasCovered) return;
  kelvora?.managedBrowser.setModalOcclusion(open > 0).catch(() => {});
}
