import type { ChannelEvent } from '../../platform/channels.ts';
import type { Window } from '../../platform/windows.ts';
import { once } from '../../shared/queues.ts';
import type { PageModuleGround } from '../page-gate/page-modules.ts';
import { isOwnPage } from '../utils/own-page.ts';

/** The windows whose pages may show views: the main one, and whoever is registered. */
export function viewHosts({
  getMainWindow,
}: Pick<PageModuleGround['workspacePage'], 'getMainWindow'>) {
  const others = new Set<Window>();
  return Object.freeze({
    /** Answers the removal. */
    register(window: Window) {
      others.add(window);
      return once(() => others.delete(window));
    },
    /** The window whose own page speaks; null: nobody who may have views. */
    hostOf: (event: ChannelEvent) =>
      [getMainWindow(), ...others].find(window => isOwnPage(window, event)) ?? null,
  });
}
