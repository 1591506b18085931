/*
 * Places views in their window, shows or hides them, zooms them and gives them the keyboard.
 * Requests about one view go through own, which supplies its record, and values are checked before
 * placement or page sees them. Changes of bounds and visibility both end in changed, which tidies
 * up after a view that is no longer seen.
 */
import { isBoolean, isFiniteNumber, isRecord } from '../../../shared/strict-read.ts';
import { clampZoom } from '../../main-window/page-size.ts';
import type { WordEditors } from '../editors/word-editors.ts';
import type { ViewPlacement } from '../view-placement.ts';
import type { ViewRecord } from '../view-record.ts';
import type { ViewRegistry } from '../view-registry.ts';
import { type Answers, ownViews, refuse, SUCCESS } from './answer-forms.ts';

interface PlaceAnswerPorts {
  readonly registry: Pick<ViewRegistry, 'find'>;
  readonly placement: ViewPlacement;
  readonly editors: Pick<WordEditors, 'closeEditorAuthDialog'>;
}

/** Where views stand, and whether they are seen. */
export function placeAnswers({
  registry,
  placement,
  editors,
}: PlaceAnswerPorts): Answers<
  'setBounds' | 'setVisible' | 'setModalOcclusion' | 'setZoom' | 'focus'
> {
  const { own } = ownViews(registry);

  /** Nobody signs in to a document that is out of sight. */
  function changed(record: ViewRecord) {
    // Call this after the placement has changed, because it goes by the visibility that the record
    // has by then.
    if (!record.visible) editors.closeEditorAuthDialog(record);
    return SUCCESS;
  }

  return {
    setBounds: own((record, bounds) =>
      isRecord(bounds) && placement.setBounds(record, bounds)
        ? changed(record)
        : refuse('Invalid bounds'),
    ),
    setVisible: own((record, visible) => {
      if (!isBoolean(visible)) return refuse('Invalid view');
      placement.setVisible(record, visible);
      return changed(record);
    }),
    // This concerns the host as a whole and takes no view id, so it does not go through own.
    // Passing null lifts the occlusion.
    setModalOcclusion(host, occluded) {
      if (!isBoolean(occluded)) return refuse('Invalid state');
      placement.setHostModalOcclusion(host, occluded ? host.page : null);
      return SUCCESS;
    },
    setZoom: own((record, factor) => {
      if (!isFiniteNumber(factor)) return refuse('Invalid zoom');
      record.view.page.setZoom(clampZoom(factor));
      return SUCCESS;
    }, 'Invalid zoom'),
    focus: own(async ({ visible, view }, isPressed, lastInput) => {
      if (!visible) return refuse('Invalid view');
      const pressed = isPressed === true;
      // With the time or count of an input given, the focus is conditional, and a result other
      // than null goes back as newerInput. Without a finite number the page is focused outright.
      if (isFiniteNumber(lastInput)) {
        const newerInput = await view.page.focusUnlessUsed(lastInput, { pressed });
        return newerInput === null ? SUCCESS : { success: true, newerInput };
      }
      view.page.focus({ pressed });
      return SUCCESS;
    }),
  };
}
