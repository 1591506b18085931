import type { MainWindowPort } from '../shell-profile/window-ports.ts';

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
}): () => void {
  let isAsking = false;
  async function ask() {
    isAsking = true;
    const goesOn = await question.confirmCloseOrQuit('quit').catch(() => true);
    isAsking = false;
    if (goesOn) quit();
  }
  return () => {
    if (quitting()) return;
    if (isAsking) question.bringQuestionForward();
    else void ask();
  };
}
