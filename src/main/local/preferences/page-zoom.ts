import type { Application } from '../../../platform/application.ts';
import type { PageGate } from '../../page-gate/page-gate.ts';
import { MAX_SCALE, shownZoom } from '../../utils/zoom-range.ts';
import type { LocalShellSettings } from './local-shell-settings.ts';

/** How large the person wants the workspace's page: for every window of it, also after a restart. */
export function createPageZoom({
  preferences,
  gate,
  setLetters,
}: {
  readonly preferences: Pick<LocalShellSettings, 'keptZoom' | 'recordZoom'>;
  readonly gate: Pick<PageGate, 'recordAppliedZoom'>;
  readonly setLetters: Application['setLetters'];
}) {
  function kept() {
    const zoom = preferences.keptZoom();
    return zoom && zoom.factor * zoom.magnification;
  }
  const atStart = kept();
  if (atStart !== null) {
    // The lock screen and the cards are as large as the page that they stand for.
    gate.recordAppliedZoom(Math.min(MAX_SCALE, atStart));
    setLetters(atStart);
  }
  return Object.freeze({
    kept,
    keep(zoom: number) {
      setLetters(zoom);
      // The page may be larger than cards can be: the rest is its magnification.
      return preferences.recordZoom(shownZoom(zoom), Math.max(1, zoom / MAX_SCALE));
    },
  });
}
