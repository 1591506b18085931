import type { ComponentChildren } from 'preact';
import type { AccountCardView } from '../../../shared/contracts/account-screens-view.ts';
import { WAY_NAME_KEYS } from '../../../shared/texts/sign-in-way-texts.ts';
import { useCard } from '../../card-context.ts';
import { Ask } from '../../parts/ask.tsx';

/** What every account screen is drawn from. */
export interface AccountProps {
  readonly account: AccountCardView;
  readonly buildLabel?: string | undefined;
}

/** Whoever changed something of a computer goes back to the list of them. */
export function screenBehind({ change }: AccountCardView): 'account' | 'computers' {
  return change && 'name' in change ? 'computers' : 'account';
}

/** Else whoever has several addresses would have to guess, or several accounts with the same one. */
export function WorkspaceAccount({ account: { boundEmail, lastSignInWay: way } }: AccountProps) {
  const { t } = useCard();
  return boundEmail === null ? null : (
    <p>
      {t('workspaceAccount')} <bdi dir="ltr">{boundEmail}</bdi>
      {way && way !== 'email' && ` (${t(WAY_NAME_KEYS[way])})`}
    </p>
  );
}

/** What concerns this computer alone: nobody waits for the account service to do it. */
export function OfThisComputer({ account: { removalOffered } }: AccountProps) {
  return (
    <>
      <Ask action="openAccountScreen" values={['pin']} look="link" says="pinChangeTitle" />
      <Ask
        action="openAccountScreen"
        values={['recovery-key']}
        look="link"
        says="recoveryKeyRenewOffer"
      />
      {removalOffered && (
        <Ask
          action="openAccountScreen"
          values={['remove-workspace']}
          look="link"
          says="removeWorkspaceOffer"
        />
      )}
    </>
  );
}

/** The way out of every account screen, beside those that the screen has of its own. */
export function CloseOver({ children }: { readonly children?: ComponentChildren }) {
  return (
    <div class="links">
      {children}
      <Ask action="closeOver" look="link" says="closeOver" />
    </div>
  );
}
