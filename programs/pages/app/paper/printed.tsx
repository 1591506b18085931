import { tell } from '../desk/notices.tsx';
import { TableRows } from '../files/table-text.tsx';
import { isMainWindow, kelvora } from '../program.ts';
import { shownValue } from '../shown-value.ts';
import { beginsFromRight, ownDirection } from '../typing/lines-side.ts';
import { useChanges } from '../use-changes.ts';
import { texts } from '../words.ts';
import { type Run, runOf } from './runs.ts';

const NOTHING = { text: '' };
type OnSheets =
  | { readonly text: string }
  | {
      readonly rows: readonly (readonly string[])[];
      /** It has more columns than a sheet has room for. */
      readonly isWide: boolean;
    };
const printed = shownValue<OnSheets>(NOTHING);

/** The person still chooses a printer: it stays until something else is printed. */
export function print(onSheets: OnSheets): void {
  if (!isMainWindow) {
    tell(texts.printsElsewhere);
    return;
  }
  printed.become(onSheets);
  kelvora?.printDocument().catch(() => tell(texts.notDone));
}

/** Sets the content that will be printed instead of what the page shows on the screen. */
export const putOnSheets: (content: OnSheets) => void = printed.become;

export function printText(text: string): void {
  if (text.trim() !== '') print({ text });
}

/** Seen on paper alone, in place of all that follows it on the page. */
export function Printed() {
  useChanges(printed.onChange);
  const now = printed.now();
  if (now === NOTHING) return null;
  if ('rows' in now)
    return (
      <div class={`printed ${now.isWide ? 'wide' : ''}`} aria-hidden="true">
        <TableRows
          rows={now.rows}
          dir={beginsFromRight(now.rows.flat().join(' ')) ? 'rtl' : 'ltr'}
          drawn={field => <OnPaper {...runOf(field, {})} />}
        />
      </div>
    );
  const direction = ownDirection(now.text);
  return (
    <div class="printed" style={direction.style} aria-hidden="true">
      {now.text.split('\n').map((line, place) => {
        const run = runOf(line, direction);
        return (
          <p key={place} dir={run.dir}>
            <OnPaper {...run} />
          </p>
        );
      })}
    </div>
  );
}

function OnPaper({ dir, parts }: Run) {
  return (
    <bdo dir={dir}>
      {parts.map((part, at) => (typeof part === 'string' ? part : <OnPaper key={at} {...part} />))}
    </bdo>
  );
}
