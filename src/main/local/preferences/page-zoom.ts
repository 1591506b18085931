import type { PageGate } from '../../page-gate/page-gate.ts';
import { MAX_SCALE, shownZoom } from '../../utils/zoom-range.ts';
import type { LocalShellSettings } from './local-shell-settings.ts';

/** How large the person wants the workspace's page: for every window of it, also after a restart. */
export function createPageZoom({
  preferences,
  gate,
}: {
  readonly preferences: Pick<LocalShellSettings, 'keptZoom' | 'recordZoom'>;
  readonly gate: Pick<PageGate, 'recordAppliedZoom'>;
}) {
  const atStart = preferences.keptZoom();
  // The lock screen and the cards are as large as the page that they stand for.
  if (atStart !== null) gate.recordAppliedZoom(atStart.factor);
  return Object.freeze({
    kept() {
      const zoom = preferences.keptZoom();
      return zoom && zoom.factor * zoom.magnification;
    },
    /** The page may be larger than those can be: the rest is its magnification. */
    keep: (zoom: number) => preferences.recordZoom(shownZoom(zoom), Math.max(1, zoom / MAX_SCALE)),
  });
}
