/*
 * Reads the offer, puts it to the person as a question, and then either declines it or opens the
 * connections and asks for the sign-in. Without an ok answer or without an offer it ends before
 * any question.
 */
import type { LocalShellBridge } from '../../../../src/shared/contracts/page-bridge/local-shell-bridge.ts';
import type { Desk } from '../desk/desk.ts';
import { tell } from '../desk/notices.tsx';
import { ask } from '../desk/question.tsx';
import { filled, texts } from '../words.ts';
import type { ShownConnections } from './shown-connections.ts';

/** After their first sign-in the person may connect the mailbox with which they did it. */
export async function offerMailbox(
  { read, decline }: LocalShellBridge['mailAfterSignIn'],
  mailboxes: ShownConnections,
  desk: Desk,
): Promise<void> {
  const answer = await read();
  if (!answer.ok || answer.offer === null) return;
  const { provider, shownAddress: address } = answer.offer;
  const message = filled(texts.offerQuestion, { address });
  const answers = { connect: texts.connect, notNow: texts.notNow };
  // Escape gives the same answer as the button for not now, so both decline the offer.
  if ((await ask({ message, answers, escape: 'notNow' })) === 'notNow') {
    await decline();
    return;
  }
  // Opened before the request goes out, so that the row with its state and its cancel button can
  // be seen while the sign-in runs.
  desk.open('connections');
  await mailboxes.ask(provider, 'connect').catch(() => tell(texts.notDone));
}
