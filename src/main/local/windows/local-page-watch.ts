import { ERR_ABORTED } from '../../../platform/page-loads.ts';
import type { Page } from '../../../platform/pages.ts';
import { safely } from '../../../shared/guarded.ts';
import { isLocalPageUrl, isSignedOutPage } from '../../utils/local-page.ts';

interface PageWatchHandlers {
  readonly onFailed: (kind: 'load-failed' | 'renderer-gone') => void;
  readonly onLoaded: () => void;
  readonly onSignedOut: () => void;
}

/** Tells when the workspace's page fails, comes back, or goes to its own sign-in page. */
export function watchMainPage(
  { page }: { readonly page: Pick<Page, 'on' | 'url'> },
  handlers: PageWatchHandlers,
): void {
  const tell = (run: () => void) => safely(run, undefined);
  const navigated = (url: string) => {
    if (isSignedOutPage(url)) tell(handlers.onSignedOut);
  };
  page.on('did-fail-load', ({ errno }) => {
    if (errno !== ERR_ABORTED) tell(() => handlers.onFailed('load-failed'));
  });
  page.on('process-gone', reason => {
    if (reason !== 'clean-exit') tell(() => handlers.onFailed('renderer-gone'));
  });
  page.on('did-start-navigation', url => {
    // A page from the disk takes its place: it does not come back at once any more.
    if (url.startsWith('file:')) tell(() => handlers.onFailed('load-failed'));
  });
  page.on('did-finish-load', () => {
    if (isLocalPageUrl(safely(() => page.url(), ''))) tell(handlers.onLoaded);
  });
  page.on('did-navigate', navigated);
  page.on('did-navigate-in-page', navigated);
}
