/*
 * Turns what lies under a click into menu rows, without showing anything itself. Rows are built in
 * groups, each empty where it does not apply, and the groups that remain are joined with
 * separators. What a click does is left to the acts passed in, while the edit rows carry a role
 * instead.
 */
import type { MenuRole, MenuRow } from '../../../platform/menus.ts';
import type { ContextMenuRequest } from '../../../platform/pages.ts';
import type { InterfaceLanguage } from '../../../shared/interface-language.ts';
import { fill } from '../../../shared/texts/text-record.ts';
import { UI, type UiKey } from '../../../shared/texts/window-texts.ts';

const LOOK_UP_LABEL_MAX_CHARS = 24;

/**
 * The menu keeps this order, whatever the order in which the request names the possible edits.
 */
const EDITS = [
  ['cut', 'menuCut'],
  ['copy', 'menuCopy'],
  ['paste', 'menuPaste'],
  ['select-all', 'menuSelectAll'],
] as const;

interface ContextMenuActs {
  correct(word: string): void;
  copyAddress(address: string): void;
  /** These three are a Mac's own. */
  lookUp(text: string): void;
  speak(text: string): void;
  stopSpeaking(): void;
}

/** What can be done with what the person clicked on; no rows: nothing. */
export function buildContextMenuTemplate(
  { selectionText, isEditable, edits, suggestions, linkUrl }: ContextMenuRequest,
  {
    platform,
    language,
  }: { readonly platform: NodeJS.Platform; readonly language: InterfaceLanguage },
  acts: ContextMenuActs,
): readonly MenuRow[] {
  const role = (role: MenuRole, text: UiKey): MenuRow => ({ role, label: UI[text][language] });
  // Empty on other systems, and for a selection of nothing but blanks or control characters; both
  // the look-up and the speech group hang on it.
  const shown = platform === 'darwin' ? lookUpLabelSelection(selectionText) : '';
  const only = (isThere: boolean, ...rows: readonly MenuRow[]) => (isThere ? rows : []);
  return inGroups([
    only(shown !== '', {
      label: fill(UI.menuLookUp[language], { text: shown }),
      // The whole selection is looked up, not the shortened label.
      click: () => acts.lookUp(selectionText.trim()),
    }),
    only(
      isEditable,
      ...suggestions.map(word => ({ label: word, click: () => acts.correct(word) })),
    ),
    isEditable
      ? EDITS.filter(([edit]) => edits.includes(edit)).map(([edit, text]) => role(edit, text))
      : only(selectionText.trim() !== '', role('copy', 'menuCopy')),
    only(shown !== '', {
      label: UI.menuSpeech[language],
      submenu: [
        { label: UI.menuStartSpeaking[language], click: () => acts.speak(selectionText) },
        { label: UI.menuStopSpeaking[language], click: acts.stopSpeaking },
      ],
    }),
    only(linkUrl !== '', {
      label: UI.menuCopyLinkAddress[language],
      click: () => acts.copyAddress(linkUrl),
    }),
  ]);
}

function inGroups(groups: readonly (readonly MenuRow[])[]): readonly MenuRow[] {
  // Empty groups go first, so that no separator leads, trails or doubles: groups of 1, 0 and 2
  // rows give 1 row, a separator and 2 rows. With no group left the result is empty.
  const [first = [], ...others] = groups.filter(rows => rows.length > 0);
  return [...first, ...others.flatMap(rows => [{ type: 'separator' } as const, ...rows])];
}

/** One short line; a letter of several units stays whole. */
export function lookUpLabelSelection(selection: string): string {
  const letters = Array.from(
    selection
      .replace(/[\p{Cc}\p{Cf}]/gu, ' ')
      .replace(/\s+/g, ' ')
      .trim(),
  );
  // With 30 letters the first 24 stay, lose a blank at their end and get the ellipsis; exactly 24
  // stay as they are.
  const shown = letters.slice(0, LOOK_UP_LABEL_MAX_CHARS).join('');
  return letters.length > LOOK_UP_LABEL_MAX_CHARS ? `${shown.trimEnd()}…` : shown;
}
