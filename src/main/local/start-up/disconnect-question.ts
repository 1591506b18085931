/*
 * Puts a question in the interface language to the person, and on a yes hands over to the main
 * window's own check for signing out. The answer is true only when both agree; nothing is
 * disconnected here, so the caller acts on the result.
 */
import type { InterfaceLanguage } from '../../../shared/interface-language.ts';
import { UI } from '../../../shared/texts/window-texts.ts';
import type { MainWindowPort } from '../../desktop-shell/main-window-port.ts';
import type { PageGate } from '../../page-gate/page-gate.ts';
import type { WindowsController } from '../windows/windows-controller.ts';

/** Asks the person before this computer leaves the account, which also locks the workspace. */
export async function mayDisconnect(ports: {
  readonly windows: Pick<WindowsController, 'ask'>;
  readonly mainWindow: Pick<MainWindowPort, 'confirmCloseOrQuit'>;
  readonly gate: Pick<PageGate, 'localMessageBoxSignal'>;
  readonly language: InterfaceLanguage;
}): Promise<boolean> {
  const { windows, mainWindow, gate, language } = ports;
  const question = {
    title: UI.disconnectTitle[language],
    message: UI.disconnectBody[language],
    detail: null,
    yes: UI.disconnectButton[language],
    no: UI.cancel[language],
  };
  const agrees = await windows.ask(question, gate.localMessageBoxSignal());
  // After a no the main window is not asked at all, since && stops at the first false.
  return agrees && mainWindow.confirmCloseOrQuit('sign-out');
}
