import { MANAGED_BROWSER_CHANNELS } from '../../../shared/contracts/workspace-page-channels.ts';
import { entriesOf } from '../../../shared/record-of.ts';
import type { PageDesktop } from '../../page-gate/doors/page-desktop.ts';
import { untrustedSender } from '../../page-gate/untrusted-sender.ts';
import type { ViewHosts } from '../view-hosts.ts';
import type { Answers, ViewRequest } from './answer-forms.ts';
import { type LifeAnswerPorts, lifeAnswers } from './life-answers.ts';
import { type PageAnswerPorts, pageAnswers } from './page-answers.ts';
import { type PlaceAnswerPorts, placeAnswers } from './place-answers.ts';

export interface ViewRequestPorts extends LifeAnswerPorts, PlaceAnswerPorts, PageAnswerPorts {
  readonly channels: PageDesktop['channels'];
  readonly hosts: Pick<ViewHosts, 'hostOf'>;
  readonly registry: LifeAnswerPorts['registry'];
  readonly editors: LifeAnswerPorts['editors'] & PlaceAnswerPorts['editors'];
}

/** Answers all that a page may ask of the views in its own window. */
export function answerViewRequests(ports: ViewRequestPorts): void {
  const { channels, hosts } = ports;
  const answers: Answers<ViewRequest> = {
    ...lifeAnswers(ports),
    ...placeAnswers(ports),
    ...pageAnswers(ports),
  };
  for (const [name, answer] of entriesOf(answers)) {
    const channel = MANAGED_BROWSER_CHANNELS[name];
    channels.handle(channel, (event, ...values) => {
      const host = hosts.hostOf(event);
      return host === null ? untrustedSender(channel) : answer(host, ...values);
    });
  }
}
