import type { MainWindowPort } from '../../desktop-shell/main-window-port.ts';

/**
 * The quit that the person asks for: first they are asked where a recording or unsaved work would
 * be lost. A question that fails must not keep the program from ending.
 */
export function personsQuit({
  quitting,
  question,
  quit,
}: {
  readonly quitting: () => boolean;
  readonly question: Pick<MainWindowPort, 'confirmCloseOrQuit' | 'bringQuestionForward'>;
  readonly quit: () => void;
}): PersonsQuit {
  let asking: Promise<boolean> | null = null;
  async function ask() {
    const goesOn = await question.confirmCloseOrQuit('quit').catch(() => true);
    asking = null;
    if (goesOn) quit();
    return goesOn;
  }
  return async () => {
    if (quitting()) return true;
    if (asking) question.bringQuestionForward();
    asking ??= ask();
    return asking;
  };
}

/** False: the person stays. */
export type PersonsQuit = () => Promise<boolean>;
