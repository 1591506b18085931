import type { PrintBridge } from '../../../../src/shared/contracts/page-bridge/file-families.ts';
import { listenerList } from '../../../../src/shared/listeners.ts';
import { tell } from '../desk/notices.tsx';
import { useChanges } from '../use-changes.ts';
import { texts } from '../words.ts';

const changed = listenerList();
let printed = '';

/** The person still chooses a printer: the text stays until another one is printed. */
export function printText(text: string, program: PrintBridge): void {
  printed = text;
  changed.tell();
  program.printDocument().catch(() => tell(texts.notDone));
}

/** Seen on paper alone, in place of all that follows it on the page. */
export function PrintedText() {
  useChanges(changed.add);
  if (printed === '') return null;
  return (
    <div class="printed" aria-hidden="true">
      {printed.split('\n').map((line, place) => (
        <p key={place} dir="auto">
          {line}
        </p>
      ))}
    </div>
  );
}
