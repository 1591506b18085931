import type {
  CardFrame,
  LocalWindowView,
  ScreenFacts,
  WindowAction,
  WindowScreen,
} from '../../../shared/contracts/local-window-contract.ts';
import { deepFreeze } from '../../../shared/deep-freeze.ts';
import { isConnectionNotice } from '../access/access-snapshot.ts';
import type { ApplicationState } from '../application/application-state.ts';

/** What the screen shows, and what its card says otherwise than the state does. */
type Facts<Screen extends WindowScreen> = ScreenFacts[Screen] &
  Partial<Pick<CardFrame, 'busy' | 'error' | 'notices' | 'takesSecret' | 'pageDialogOpen'>>;

/** Makes the card of one screen; every card but a question also offers the languages. */
export function card<Screen extends WindowScreen>(
  state: ApplicationState,
  screen: Screen,
  actions: readonly WindowAction[],
  ...[facts]: object extends Facts<Screen> ? [facts?: Facts<Screen>] : [facts: Facts<Screen>]
): LocalWindowView<Screen> {
  const frame: CardFrame = {
    language: state.language,
    busy: state.busy,
    actions: [...actions, 'chooseLanguage'],
    error: state.lastError,
    notices: (state.access?.notices ?? []).filter(isPlainNotice),
  };
  return deepFreeze(Object.assign({ screen, ...frame }, facts));
}

/** The person who cancelled what the card had them wait for reads the card anew, and no complaint. */
export function errorUnlessCancelled({ lastError }: ApplicationState) {
  return lastError?.code === 'sign-in-cancelled' ? null : lastError;
}

export function firstRunNotices(state: ApplicationState) {
  return state.firstRunNotices.length > 0 ? { firstRunNotices: state.firstRunNotices } : {};
}

/**
 * The state of the account connection is said in the tray and the account screens only, and so is
 * that another account was refused: the PIN opens the workspace all the same.
 */
export function isPlainNotice(notice: string): boolean {
  return !isConnectionNotice(notice) && notice !== 'LOCAL_ACCOUNT_OTHER_ACCOUNT';
}
