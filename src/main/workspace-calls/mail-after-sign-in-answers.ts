/*
 * Reads or declines the offer to connect a mailbox after sign-in, passing what the port offers
 * through a check for each member.
 */
import { refused } from '../../shared/coded-error.ts';
import {
  isShownMaskedAddress,
  type LocalMailAfterSignInAnswer,
  MAIL_AFTER_SIGN_IN_PROVIDERS,
} from '../../shared/contracts/local-shell-contract.ts';
import { oneOf, readMembers } from '../../shared/strict-read.ts';
import type { LocalShellCallPorts } from './local-shell-ports.ts';

const OFFER = {
  provider: oneOf(MAIL_AFTER_SIGN_IN_PROVIDERS),
  shownAddress: isShownMaskedAddress,
};

/** The mailbox that the person may connect after their first sign-in. */
export function mailAfterSignInAnswers({
  mailAfterSignIn: port,
}: Pick<LocalShellCallPorts, 'mailAfterSignIn'>) {
  const read = (): LocalMailAfterSignInAnswer =>
    port === undefined
      ? refused('LOCAL_SHELL_NOT_AVAILABLE')
      : { ok: true, offer: readMembers(port.offer(), OFFER) };
  return {
    read,
    // The answer is the offer as it stands after the decline; without a port nothing is declined
    // and the read refuses.
    decline() {
      port?.decline();
      return read();
    },
  };
}
