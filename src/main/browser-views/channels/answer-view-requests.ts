/*
 * Merges three groups of answers into one table and hangs each entry on its page channel. The
 * event of a request is first turned into the window that asks; the answer then gets that window
 * as its first argument and the page's values after it, just as they came. Where no window belongs
 * to the event, no answer runs and the call's `others` goes back.
 */
import { managedBrowser } from '../../../shared/contracts/page-bridge/managed-browser.ts';
import type { PageCall } from '../../../shared/contracts/page-bridge/page-call.ts';
import { entriesOf } from '../../../shared/record-of.ts';
import type { PageDesktop } from '../../page-gate/doors/page-desktop.ts';
import type { ViewHosts } from '../view-hosts.ts';
import type { Answers, ViewRequest } from './answer-forms.ts';
import { type LifeAnswerPorts, lifeAnswers } from './life-answers.ts';
import { type PageAnswerPorts, pageAnswers } from './page-answers.ts';
import { type PlaceAnswerPorts, placeAnswers } from './place-answers.ts';

interface ViewRequestPorts extends LifeAnswerPorts, PlaceAnswerPorts, PageAnswerPorts {
  readonly channels: PageDesktop['channels'];
  readonly hosts: Pick<ViewHosts, 'hostOf'>;
  readonly registry: LifeAnswerPorts['registry'];
  /**
   * An interface cannot inherit one property with two differing types, so the intersection
   * satisfies both groups at once.
   */
  readonly editors: LifeAnswerPorts['editors'] & PlaceAnswerPorts['editors'];
}

/** Answers all that a page may ask of the views in its own window. */
export function answerViewRequests(ports: ViewRequestPorts): void {
  const { channels, hosts } = ports;
  // The type makes a request without an answer fail to compile; a name in two groups would go to
  // the later spread.
  const answers: Answers<ViewRequest> = {
    ...lifeAnswers(ports),
    ...placeAnswers(ports),
    ...pageAnswers(ports),
  };
  for (const [name, answer] of entriesOf(answers)) {
    const call: PageCall = managedBrowser[name];
    channels.answer(call, (event, ...values) => {
      const host = hosts.hostOf(event);
      return host === null ? call.others : answer(host, ...values);
    });
  }
}
