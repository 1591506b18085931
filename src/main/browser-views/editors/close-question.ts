import type { MessageBoxOptions } from '../../../platform/dialogs.ts';
import type { InterfaceLanguage } from '../../../shared/interface-language.ts';
import { UI } from '../../../shared/texts/window-texts.ts';

/** The answer that closes the document; any other keeps it. */
export const CLOSE_DOCUMENT = 1;

/** Before a document closes: nobody but Word knows whether all of it has been saved. */
export function wordEditorCloseCopy(language: InterfaceLanguage): MessageBoxOptions {
  return {
    type: 'question',
    title: UI.wordCloseTitle[language],
    message: UI.wordCloseMessage[language],
    detail: UI.wordCloseDetail[language],
    buttons: [UI.wordKeepEditing[language], UI.wordClose[language]],
    defaultId: 0,
    cancelId: 0,
  };
}

/** When Word holds it back again. */
export function wordEditorDiscardCopy(language: InterfaceLanguage): MessageBoxOptions {
  return {
    ...wordEditorCloseCopy(language),
    type: 'warning',
    message: UI.wordDiscardMessage[language],
    detail: UI.wordDiscardDetail[language],
    buttons: [UI.wordKeepEditing[language], UI.wordDiscard[language]],
  };
}
