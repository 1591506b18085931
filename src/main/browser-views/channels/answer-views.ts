/*
 * Puts the answers of three groups into one table and registers a handler for each under the
 * channel of the same name. Every call is first matched to its window through `hostOf`, and the
 * answer gets that window ahead of the page's own values. A call without a window ends there, with
 * a refusal made for its channel.
 */
import { MANAGED_BROWSER_CHANNELS } from '../../../shared/contracts/workspace-page-channels.ts';
import { entriesOf } from '../../../shared/record-of.ts';
import type { PageDesktop } from '../../local/shell-profile/doors/page-desktop.ts';
import type { ViewHosts } from '../view-hosts.ts';
import { type Answers, untrustedSender, type ViewRequest } from './view-answers.ts';
import { type ViewLifePorts, viewLives } from './view-lives.ts';
import { type ViewPagePorts, viewPages } from './view-pages.ts';
import { type ViewSightPorts, viewSights } from './view-sights.ts';

export interface ViewChannelPorts extends ViewLifePorts, ViewSightPorts, ViewPagePorts {
  readonly channels: PageDesktop['channels'];
  readonly hosts: Pick<ViewHosts, 'hostOf'>;
  readonly registry: ViewLifePorts['registry'];
  readonly editors: ViewLifePorts['editors'] & ViewSightPorts['editors'];
}

/** Answers all that a page may ask of the views in its own window. */
export function answerViewRequests(ports: ViewChannelPorts): void {
  const { channels, hosts } = ports;
  // A request that none of the groups answers is a type error here, so the loop below registers a
  // handler for every name.
  const answers: Answers<ViewRequest> = {
    ...viewLives(ports),
    ...viewSights(ports),
    ...viewPages(ports),
  };
  for (const [name, answer] of entriesOf(answers)) {
    // The names of the answers are the keys of the channel table, so a renamed request has to
    // change in both.
    const channel = MANAGED_BROWSER_CHANNELS[name];
    channels.handle(channel, (event, ...values) => {
      const host = hosts.hostOf(event);
      return host === null ? untrustedSender(channel) : answer(host, ...values);
    });
  }
}
