import { UI } from '../../../shared/texts/window-texts.ts';
import type { QuitBreaksOff } from '../../desktop-shell/desktop-shell-ports.ts';
import type { ApplicationState } from '../application/application-state.ts';
import type { LocalApplication } from '../application/local-application.ts';

/** Of what a quit would end, or lose behind a lock, where no page asks; null: nothing. */
export function breakOffQuestion(
  { current, onState }: Pick<LocalApplication, 'current' | 'onState'>,
  losesTyped: boolean,
): QuitBreaksOff | null {
  const { language } = current();
  const ending = underWay(current());
  const message = ending ?? (losesTyped ? 'quitLosesTyped' : null);
  if (message === null) return null;
  const over = new AbortController();
  const hear = (state: ApplicationState) => {
    if (underWay(state) === null) over.abort();
  };
  return {
    question: {
      message: UI[message][language],
      keep: UI.keepKelvoraOpen[language],
      stop: UI[STOPPED.has(message) ? 'stopAndCloseKelvora' : 'close'][language],
    },
    over: over.signal,
    // What was typed is at stake for as long as the question stands.
    answered: ending ? onState(hear) : () => {},
  };
}

function underWay({ operation, hasUnkeptNotes }: ApplicationState) {
  // At its last step all is done but the start of what would end.
  if (operation && operation.step !== 'starting') return QUESTIONS[operation.kind];
  return hasUnkeptNotes ? 'quitLosesNotes' : null;
}

const QUESTIONS = { backup: 'quitStopsBackup', restore: 'quitStopsRestore' } as const;
const STOPPED: ReadonlySet<string> = new Set(Object.values(QUESTIONS));
