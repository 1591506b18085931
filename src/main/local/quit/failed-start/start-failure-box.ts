/*
 * Asks the person in a native box whether to try a failed start again or to close, and words the
 * reason for the failure. The sentence is made apart from the box, from the failure code and the
 * application state. While the box is open, a second start brings it forward; that listener and
 * the helper window go when the box is answered or fails.
 */
import type { Desktop } from '../../../../platform/desktop.ts';
import type { Window } from '../../../../platform/windows.ts';
import type { InterfaceLanguage } from '../../../../shared/interface-language.ts';
import { nativeBoxText } from '../../../../shared/texts/local-native-box-text.ts';
import { programNameKey } from '../../../../shared/texts/program-names.ts';
import { sentenceFor } from '../../../../shared/texts/sentence-for.ts';
import { fill } from '../../../../shared/texts/text-record.ts';
import { UI } from '../../../../shared/texts/window-texts.ts';
import { PAGE_KINDS } from '../../../page-gate/page-kinds.ts';
import type { ApplicationState } from '../../application/application-state.ts';

export type StartFailureChoice = 'try-again' | 'close';

interface StartFailure {
  /** Why, as the person is to read it. */
  readonly sentence: string;
  readonly language: InterfaceLanguage;
}

/** Tells the person why the program cannot start, where no window of its own does. */
export async function showStartFailure(
  { application: app, windows, dialogs }: Pick<Desktop, 'application' | 'windows' | 'dialogs'>,
  { sentence: plainSentence, language }: StartFailure,
): Promise<StartFailureChoice> {
  const words = (text: string) => nativeBoxText(text, language);
  const title = words(UI.unavailableTitle[language]);
  const sentence = words(plainSentence);
  const isMac = app.platform === 'darwin';
  // On macOS there is no helper window: the box stands alone, and the application itself is
  // activated instead.
  const holder = isMac ? null : openHolder(windows, title);
  const comeForward = () => (holder ? bringForward(holder) : app.activate());
  const forget = app.on('second-start', comeForward);
  try {
    if (holder) holder.showInactive();
    else app.activate();
    const { response } = await dialogs.showMessageBox(
      {
        type: 'error',
        title,
        ...(isMac ? { message: title, detail: sentence } : { message: sentence }),
        buttons: [words(UI.retry[language]), words(UI.close[language])],
        defaultId: 0,
        cancelId: 1,
      },
      holder ?? undefined,
    );
    // Dismissing the box gives cancelId 1, so anything but the first button means close.
    return response === 0 ? 'try-again' : 'close';
  } finally {
    // Runs after a failed box too, whose error still reaches the caller; a listener left behind
    // would act on a destroyed window.
    forget();
    if (holder && !holder.isDestroyed()) holder.destroy();
  }
}

/** Gives the box a place in the taskbar, by which the person finds it again. */
function openHolder(windows: Desktop['windows'], title: string): Window {
  return windows.create({
    width: 360,
    height: 1,
    title,
    show: false,
    frame: false,
    resizable: false,
    backgroundColor: '#00000000',
    page: { rule: PAGE_KINDS.empty },
  });
}

function bringForward(holder: Window) {
  if (holder.isDestroyed()) return;
  holder.show();
  holder.focus();
}

/** The state tells which program failed, once there is an application. */
export function failureSentence(
  code: string,
  language: InterfaceLanguage,
  state?: ApplicationState | undefined,
): string {
  // The program the supervisor names as failed goes before the part named by the unavailable
  // state; with neither, the name key is looked up for undefined.
  const program = state?.supervisor?.failure?.child ?? state?.unavailable?.part;
  const part = UI[programNameKey(program)][language];
  return fill(sentenceFor(code, language, { space: state?.unavailable?.space }), { part });
}
