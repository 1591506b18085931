import { UI } from '../../../shared/texts/window-texts.ts';
import type { QuitBreaksOff } from '../../desktop-shell/desktop-shell-ports.ts';
import type { ApplicationState } from '../application/application-state.ts';
import type { LocalApplication } from '../application/local-application.ts';

/** Of a backup or a restore that a quit would end; null: none runs. */
export function breakOffQuestion({
  current,
  onState,
}: Pick<LocalApplication, 'current' | 'onState'>): QuitBreaksOff | null {
  const { language } = current();
  const message = underWay(current());
  if (message === null) return null;
  const over = new AbortController();
  const stopHearing = onState(state => {
    if (underWay(state) !== null) return;
    stopHearing();
    over.abort();
  });
  return {
    question: {
      message: UI[message][language],
      keep: UI.keepKelvoraOpen[language],
      stop: UI.stopAndCloseKelvora[language],
    },
    over: over.signal,
  };
}

function underWay({ operation }: ApplicationState) {
  // At its last step all is done but the start of what would end.
  return operation && operation.step !== 'starting' ? QUESTIONS[operation.kind] : null;
}

const QUESTIONS = { backup: 'quitStopsBackup', restore: 'quitStopsRestore' } as const;
