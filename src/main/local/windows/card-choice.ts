import type {
  LocalWindowView,
  WindowScreen,
} from '../../../shared/contracts/local-window-contract.ts';
import type { ApplicationState } from '../application/application-state.ts';
import { accountView } from '../cards/account-view.ts';
import { questionView, viewFor } from '../cards/local-window-view.ts';
import { withPageDialogs } from '../cards/view-decorations.ts';
import type { WindowsControllerPorts } from './controller-ports.ts';
import type { ShellQuestion } from './shell-question.ts';

interface CardChoicePorts extends Pick<WindowsControllerPorts, 'accountScreens' | 'buildLabel'> {
  readonly question: Pick<ShellQuestion, 'card'>;
  readonly openDialogs: () => number;
}

type Card = LocalWindowView | null;

/** The account screens wait behind these. */
const BEFORE_THE_ACCOUNT: readonly WindowScreen[] = ['restarting', 'remove-workspace'];

/** Which card is to be seen, out of those that the state, the question and the account screens give. */
export function cardChoice(ports: CardChoicePorts) {
  const { accountScreens, buildLabel, question, openDialogs } = ports;

  function asked(state: ApplicationState): Card {
    const card = question.card();
    return card && questionView(state, card);
  }

  function ofAccount(state: ApplicationState): Card {
    const account = accountScreens.view();
    if (!account) return null;
    const view = accountView(state, account, openDialogs());
    const isFirst = account.screen === 'account' && !account.busy;
    return isFirst ? Object.freeze({ ...view, buildLabel }) : view;
  }

  return Object.freeze({
    asked,
    ofState: (state: ApplicationState): Card => withPageDialogs(viewFor(state), openDialogs()),
    /** Above the open workspace: the question, else the account screens, else the state's own. */
    aboveMain(state: ApplicationState, card: Card): Card {
      const first = asked(state);
      if (first) return first;
      if (card && BEFORE_THE_ACCOUNT.includes(card.screen)) return card;
      return ofAccount(state) ?? (card?.screen === 'opening-workspace' ? null : card);
    },
  });
}
