import type { ApplicationState } from '../application/application-state.ts';
import type { LocalApplication } from '../application/local-application.ts';
import { createWindowsController, type WindowsController } from '../windows/windows-controller.ts';
import type { ShellGround } from './shell-ground.ts';

/** The windows that show the shell's cards and the open workspace. */
export function composeWindows(
  { desktop, pageDesktop, config, gate, pageSession, preferences, log }: ShellGround,
  { application }: { readonly application: LocalApplication },
): WindowsController {
  const speak = ({ language }: ApplicationState) => desktop.application.setLanguage(language);
  speak(application.current());
  application.onState(speak);
  return createWindowsController({
    application,
    desktop,
    pageDesktop,
    config,
    gate,
    pageSession,
    pageLanguage: preferences.pageLanguage,
    log,
  });
}
