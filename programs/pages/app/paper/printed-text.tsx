import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import { tell } from '../desk/notices.tsx';
import { shownValue } from '../shown-value.ts';
import { useChanges } from '../use-changes.ts';
import { texts } from '../words.ts';

const printed = shownValue('');

/** The person still chooses a printer: the text stays until another one is printed. */
export function printText(text: string, program: PageBridge): void {
  printed.become(text);
  program.printDocument().catch(() => tell(texts.notDone));
}

/** Seen on paper alone, in place of all that follows it on the page. */
export function PrintedText() {
  useChanges(printed.onChange);
  if (printed.now() === '') return null;
  return (
    <div class="printed" aria-hidden="true">
      {printed
        .now()
        .split('\n')
        .map((line, place) => (
          <p key={place} dir="auto">
            {line}
          </p>
        ))}
    </div>
  );
}
