import { tell } from '../desk/notices.tsx';
import { isMainWindow, kelvora } from '../program.ts';
import { shownValue } from '../shown-value.ts';
import { ownDirection } from '../typing/lines-side.ts';
import { useChanges } from '../use-changes.ts';
import { texts } from '../words.ts';
import { IN_BRACKETS } from './text-document.ts';

const NOTHING = { text: '' };
const printed = shownValue<{ readonly text: string } | { readonly picture: string }>(NOTHING);

/** The person still chooses a printer: the text stays until something else is printed. */
export function printText(text: string): void {
  if (text.trim() === '') return;
  printed.become({ text });
  printPage();
}

export function printPicture(address: string): void {
  printed.become({ picture: address });
  printPage();
}

/** The program prints the file in a frame that has the keyboard in place of the page around it. */
export function printFrame(frame: HTMLIFrameElement): void {
  frame.focus();
  printed.become(NOTHING);
  printPage();
}

/** Of the workspace's own window alone. */
function printPage() {
  if (isMainWindow) kelvora?.printDocument().catch(() => tell(texts.notDone));
}

/** Seen on paper alone, in place of all that follows it on the page. */
export function Printed() {
  useChanges(printed.onChange);
  const now = printed.now();
  if (now === NOTHING) return null;
  const { dir, style } = ownDirection('text' in now ? now.text : '');
  return (
    <div class="printed" style={style} aria-hidden="true">
      {'picture' in now ? (
        <img src={now.picture} alt="" />
      ) : (
        now.text.split('\n').map((line, place) => (
          <p key={place} dir={dir}>
            {line
              .split(IN_BRACKETS)
              .map((part, at) => (at % 2 === 0 ? part : <bdi key={at}>{part}</bdi>))}
          </p>
        ))
      )}
    </div>
  );
}
