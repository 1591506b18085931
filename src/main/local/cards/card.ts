import type {
  LocalWindowView,
  WindowAction,
  WindowScreen,
} from '../../../shared/contracts/local-window-contract.ts';
import { isConnectionNotice } from '../access/access-snapshot.ts';
import type { ApplicationState } from '../application/application-state.ts';

type Facts = Partial<Omit<LocalWindowView, 'screen' | 'language' | 'actions'>>;

/** Makes the card of one screen; every card but a question also offers the languages. */
export function card(
  state: ApplicationState,
  screen: WindowScreen,
  actions: readonly WindowAction[],
  facts: Facts = {},
): LocalWindowView {
  return Object.freeze({
    screen,
    language: state.language,
    busy: state.busy,
    actions: Object.freeze([...actions, 'chooseLanguage' as const]),
    error: state.lastError,
    notices: Object.freeze((state.access?.notices ?? []).filter(isPlainNotice)),
    ...facts,
  });
}

export function firstRunNotices(state: ApplicationState): Facts {
  return state.firstRunNotices.length > 0 ? { firstRunNotices: state.firstRunNotices } : {};
}

/** The state of the account connection is said in the tray and the account screens only. */
export function isPlainNotice(notice: string): boolean {
  return !isConnectionNotice(notice);
}
