import type {
  Dialogs,
  FileDialogOptions,
  MessageBoxOptions,
  OpenAnswer,
  SaveAnswer,
} from '../../../platform/dialogs.ts';
import type { Window } from '../../../platform/windows.ts';
import { errorName } from '../../../shared/coded-error.ts';
import type { Log } from '../../../shared/guarded.ts';
import type { Clock } from '../../../shared/timers.ts';
import { windowFacts } from '../../utils/window-facts.ts';
import type { PageGate } from '../page-gate.ts';

interface PageDialogPorts {
  readonly dialogs: Dialogs;
  readonly gate: Pick<
    PageGate,
    | 'pageDialogRefusal'
    | 'pageWindowMayBeMade'
    | 'localMessageBoxSignal'
    | 'pageFileDialogSignal'
    | 'pageFileDialogOpened'
  >;
  readonly clock: Clock;
  readonly log: Log;
}

/**
 * The dialogs for all code that serves pages. While no dialog may appear on the screen, they resolve as if
 * the user had cancelled.
 */
export function createPageDialogs({ dialogs, gate, clock, log }: PageDialogPorts): Dialogs {
  /**
   * Returns why no dialog may open above this window now, or null if one may open. If a lock has
   * hidden the window, its dialog would appear above the lock card. Dialogs without a window may
   * open there: the app shows one if the user quits while the workspace is locked and a document is
   * open.
   */
  function refusalFor(window: Window | undefined) {
    const isHiddenByLock =
      window !== undefined && !window.isVisible() && !gate.pageWindowMayBeMade();
    return gate.pageDialogRefusal() ?? (isHiddenByLock ? 'LOCAL_DIALOG_REFUSED' : null);
  }

  async function choose<Answer extends SaveAnswer | OpenAnswer>(
    kind: 'save' | 'open',
    cancelled: Answer,
    window: Window | undefined,
    show: () => Promise<Answer>,
  ): Promise<Answer> {
    const tell = (what: string) => log(`local-shell dialog ${kind}: ${what}`);
    const refusal = refusalFor(window);
    if (refusal !== null) {
      tell(`refused (${refusal})`);
      return cancelled;
    }
    const from = clock.elapsed();
    const after = (what: string) => `${what} after ${Math.round(clock.elapsed() - from)} ms`;
    const closed = gate.pageFileDialogOpened();
    tell(`opened (${dialogWindowFacts(window)})`);
    try {
      const answer = await show();
      tell(after(answer.canceled ? 'cancelled' : 'chosen'));
      return answer;
    } catch (error) {
      tell(`${after('failed')} (${errorName(error)})`);
      throw error;
    } finally {
      closed();
    }
  }

  const untilLock = (options: FileDialogOptions) => closedBy(gate.pageFileDialogSignal(), options);

  return Object.freeze<Dialogs>({
    async showMessageBox(options: MessageBoxOptions, window?: Window) {
      if (refusalFor(window) !== null) {
        return Object.freeze({ response: options.cancelId, checkboxChecked: false });
      }
      return dialogs.showMessageBox(closedBy(gate.localMessageBoxSignal(), options), window);
    },
    showSaveDialog: (options: FileDialogOptions, window?: Window) =>
      choose<SaveAnswer>('save', { canceled: true, filePath: '' }, window, () =>
        dialogs.showSaveDialog(untilLock(options), window),
      ),
    showOpenDialog: (options, window) =>
      choose<OpenAnswer>('open', { canceled: true, filePaths: [] }, window, () =>
        dialogs.showOpenDialog(untilLock(options), window),
      ),
  });
}

function closedBy<Options extends { readonly signal?: AbortSignal }>(
  end: AbortSignal,
  options: Options,
): Options {
  return { ...options, signal: options.signal ? AbortSignal.any([options.signal, end]) : end };
}

/** What the log tells of the window from which a dialog came. */
export function dialogWindowFacts(window: Window | null | undefined): string {
  if (!window) return 'no window';
  return window.isDestroyed() ? 'window destroyed' : `window ${windowFacts(window)}`;
}
