import type { Desktop } from '../../../platform/desktop.ts';
import { nativeBoxText } from '../texts/local-native-box-text.ts';
import { sentenceFor } from '../texts/sentence-for.ts';
import { shellLanguageFrom } from '../texts/shell-language.ts';
import { UI } from '../texts/window-texts.ts';

/** Tells the person why the program cannot start, where no window of its own can; true: try again. */
export async function askAfterFailedStart(
  { application: app, dialogs }: Pick<Desktop, 'application' | 'dialogs'>,
  code: string,
): Promise<boolean> {
  const language = shellLanguageFrom(app.languages());
  const words = (text: string) => nativeBoxText(text, language);
  const { response } = await dialogs.showMessageBox({
    type: 'error',
    title: words(UI.unavailableTitle[language]),
    message: words(sentenceFor(code, language)),
    buttons: [words(UI.retry[language]), words(UI.close[language])],
    defaultId: 0,
    cancelId: 1,
  });
  return response === 0;
}
