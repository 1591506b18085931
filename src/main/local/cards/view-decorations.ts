import type {
  LocalWindowView,
  WindowAction,
  WindowScreen,
} from '../../../shared/contracts/local-window-contract.ts';

/** The person may look at a PIN, too, as they type it. */
const SHOWS_OR_TAKES_A_SECRET: readonly WindowAction[] = [
  'unlockWithRecoveryKey',
  'recoverInstallation',
  'acknowledgeRecoveryKey',
  'confirmRecoveryKeyProof',
  'unlock',
  'uncover',
  'setPin',
  'changePin',
  'confirmPin',
];

/** The card as the over window draws it; without its hold on the pages no secret may be typed. */
export function overView(view: LocalWindowView, refusedCode?: string | null): LocalWindowView {
  if (!refusedCode || !view.takesSecret) return Object.freeze({ ...view, over: true });
  return Object.freeze({
    ...view,
    over: true,
    holdRefused: Object.freeze({ code: refusedCode }),
    actions: Object.freeze(['closeOver', 'chooseLanguage'] as const),
  });
}

/** A page's file dialog may lie over the card; a secret waits until it is closed. */
export function withPageDialogs(
  view: LocalWindowView | null,
  openDialogs: number,
): LocalWindowView | null {
  if (!view || openDialogs < 1) return view;
  const waits =
    view.screen === 'locked' ||
    view.screen === 'covered' ||
    (view.screen === 'remove-workspace' && view.takesSecret === true);
  return waits ? Object.freeze({ ...view, pageDialogOpen: true }) : view;
}

export function needsCaptureProtection(view: LocalWindowView | null): boolean {
  if (!view) return false;
  return (
    view.screen === 'recovery-key' ||
    view.actions.some(action => SHOWS_OR_TAKES_A_SECRET.includes(action))
  );
}

/** The key itself is sent only once the window is protected from being captured. */
export function withKeyWithheld(
  { recoveryKey: _, ...view }: LocalWindowView<'recovery-key'>,
  token: number,
): LocalWindowView<'recovery-key'> {
  return Object.freeze({ ...view, keyPending: token });
}

/** What Escape and the close of the over window mean for the card in it. */
export function overCancelAction(view: LocalWindowView | null): WindowAction | null {
  if (!view) return null;
  if (view.screen === 'question') return 'answerQuestion';
  if (!view.over || view.busy) return null;
  if (view.actions.includes('cancelSignIn')) return 'cancelSignIn';
  const action = view.holdRefused ? 'closeOver' : CANCELS[view.screen];
  return action && view.actions.includes(action) ? action : null;
}

const CANCELS: Partial<Record<WindowScreen, WindowAction>> = {
  account: 'closeOver',
  'remove-workspace': 'cancelRemoval',
  notice: 'dismissNotices',
  result: 'dismissResult',
};
