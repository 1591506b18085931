import type { MenuEntry } from '../desk/menu.tsx';
import { tell } from '../desk/notices.tsx';
import { textDocument } from '../paper/text-document.ts';
import { isMainWindow, kelvora } from '../program.ts';
import { texts } from '../words.ts';

/** What puts a text where another program can take it as it looks here. */
export function copyActs(text: string): readonly MenuEntry[] {
  const program = kelvora;
  if (!program || !isMainWindow || text.trim() === '') return [];
  const copy = () => {
    program.copyHTML(textDocument(text));
    tell(texts.textCopied);
  };
  return [{ name: texts.copyWithLook, act: copy }];
}
