import type { NavigationEvent } from '../../../platform/pages.ts';
import type { Window } from '../../../platform/windows.ts';
import { isLocalPageUrl } from '../../utils/local-page.ts';

/** The window shows nothing but the workspace's own pages, wherever they lead. */
export function stayInside({ page }: Window): void {
  const judge = (event: NavigationEvent) => {
    if (event.isMainFrame && !isLocalPageUrl(event.url)) event.preventDefault();
  };
  page.on('will-navigate', judge);
  page.on('will-redirect', judge);
}
