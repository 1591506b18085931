import type { MainWindowPort } from '../shell-profile/window-ports.ts';

/**
 * The quit that the person asks for: first they are asked where a recording or unsaved work would
 * be lost; false says that they stay. A question that fails must not keep the program from ending.
 */
export function personsQuit({
  quitting,
  question,
  quit,
}: {
  readonly quitting: () => boolean;
  readonly question: Pick<MainWindowPort, 'confirmCloseOrQuit' | 'bringQuestionForward'>;
  readonly quit: () => void;
}): () => Promise<boolean> {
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
    else asking = ask();
    return asking;
  };
}
