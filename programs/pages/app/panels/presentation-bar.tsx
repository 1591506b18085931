/*
 * Gives a presentation its controls: Escape or a button ends it, and a further button for a row of
 * displays spreads the picture over that row or draws it back to one display. The rows are asked
 * for once, when the bar first appears, and the row now covered is kept in state.
 */
import { useEffect, useState } from 'preact/hooks';
import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import { Act } from '../desk/acts.tsx';
import { isModalOpen } from '../desk/question.tsx';
import { filled, texts } from '../words.ts';

/** What whoever presents may do in the presentation itself. */
export function PresentationBar({ program }: { readonly program: PageBridge }) {
  useEffect(() => {
    const listen = ({ key }: KeyboardEvent) => {
      // A question takes the key for itself, and would come back at once.
      if (key === 'Escape' && !isModalOpen()) program.stopPresentation();
    };
    addEventListener('keydown', listen);
    return () => removeEventListener('keydown', listen);
  }, []);
  return (
    <>
      <AcrossDisplays program={program} />
      <Act look="title-act" name={texts.endPresentation} act={program.stopPresentation} />
    </>
  );
}

/** Displays that stand beside each other can show one large picture. */
function AcrossDisplays({ program }: { readonly program: PageBridge }) {
  const [rows, setRows] = useState<readonly number[]>([]);
  const [covered, setCovered] = useState<number | null>(null);
  useEffect(() => {
    program.getWindowSnapMetrics().then(
      ({ displayRows, spanSupport }) => {
        // Rows keep their place in the full list, since the program is told that number: display
        // counts of 1, 3 and 2 give rows 1 and 2.
        const wide = displayRows.flatMap(({ displayCount }, row) =>
          displayCount > 1 ? [row] : [],
        );
        setRows(spanSupport ? [] : wide);
      },
      () => {},
    );
  }, []);
  return rows.map(row => (
    <button
      key={row}
      type="button"
      class="title-act"
      aria-pressed={covered === row}
      onClick={() => {
        // A second press on the covered row goes back to one display; a press on another row moves
        // straight to that one.
        if (covered === row) program.fullscreenBorderlessThisDisplay();
        else program.spanDisplayRowBorderless(row);
        setCovered(covered === row ? null : row);
      }}
    >
      {rows.length === 1 ? texts.allDisplays : filled(texts.displayRow, { count: row + 1 })}
    </button>
  ));
}
