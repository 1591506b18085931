/*
 * Sets up the real managed views on the desktop in memory, with two windows whose pages may ask
 * for them. A test speaks as one of these pages through `ask` and reads with `events` what the
 * views sent back to it; both windows share one set of views, one clock and one list of launched
 * addresses. Downloads, file sign-in and Office launching are replaced by small stubs.
 */
import type { ViewRequest } from '../../src/main/browser-views/channels/answer-forms.ts';
import { createManagedSessionSecurity } from '../../src/main/browser-views/managed-session-security.ts';
import { createManagedViews } from '../../src/main/browser-views/managed-views.ts';
import { createPartitionFence } from '../../src/main/web-safety/partition-fence.ts';
import { createEditorProtection } from '../../src/main/work-guard/editor-protection.ts';
import type { Page } from '../../src/platform/pages.ts';
import type { Window } from '../../src/platform/windows.ts';
import { FILE_PAGE_PARTITION, LOCAL_ORIGIN } from '../../src/shared/contracts/local-constants.ts';
import type { ManagedBrowserEvent } from '../../src/shared/contracts/managed-browser.ts';
import { managedBrowser } from '../../src/shared/contracts/page-bridge/managed-browser.ts';
import { manualClock } from './manual-clock.ts';
import { OWN } from './page-desktop.ts';
import { pageGround } from './page-ground.ts';

/**
 * Views over a desktop in memory, as the pages of two windows have them.
 *
 *     const { main } = await managedViews();
 *     await main.ask('create', { id: 'a', url: 'https://a.example/' });
 *     expect(main.heard('a')).toContain('ready');
 */
export async function managedViews() {
  const clock = manualClock();
  // The same clock goes to the ground and to the test, so `advance` moves the timers made with it.
  const around = await pageGround({ clock });
  const { ground, desktop, host } = around;
  const launched: string[] = [];
  const editorProtection = createEditorProtection(ground.desktop);
  const views = createManagedViews(ground, {
    fence: createPartitionFence({
      sessions: desktop.sessions,
      partitions: { recordUserPartition: () => {} },
      siteFilter: ground.siteFilter,
      platform: 'linux',
    }),
    sessionSecurity: createManagedSessionSecurity(desktop),
    downloadRouting: {
      ensureDownloadRoutingForPartition: () => {},
      cancel: () => {},
      goOn: () => null,
    },
    officeLauncher: {
      launchOfficeUri: () => ({ accepted: false, reason: '' }),
      // The address picks the outcome: one with `refused` answers false at once, one with
      // `unopened` answers true and then fails in a microtask, after the caller has its answer.
      // Both are noted in `launched`.
      launchOfficeUriFireAndForget(url, onFailed) {
        launched.push(url);
        if (url.includes('unopened') && onFailed) queueMicrotask(onFailed);
        return !url.includes('refused');
      },
    },
    filePages: {
      openSession: () => desktop.sessions.fromPartition(FILE_PAGE_PARTITION),
      signIn: async () => {},
      followLinks: () => {},
    },
    editorProtection,
    keyStore: desktop.keyStore,
  });

  const speaker = (window: Window) => ({
    window,
    ask: (name: ViewRequest, ...values: readonly unknown[]) =>
      host.from(window.page).request(managedBrowser[name].channel, ...values),
    // Without an id the events of all views come, with one only those that carry it.
    events: (id?: string) =>
      host
        .sentTo(window.page)
        .filter(({ channel }) => channel === managedBrowser.onEvent.channel)
        .map(({ values }) => values[0] as ManagedBrowserEvent)
        .filter(event => id === undefined || event.id === id),
  });
  const other = ground.desktop.windows.create({
    width: 500,
    height: 400,
    page: OWN,
  });
  await other.page.load(`${LOCAL_ORIGIN}/detached`);
  views.registerManagedBrowserHostWindow(other);

  return {
    ...around,
    clock,
    views,
    launched,
    editorProtection,
    main: speaker(around.main),
    other: speaker(other),
    /** The newest page that a view got. */
    newest(): Page {
      // Looks at all pages of the desktop, those of the windows too, so before a view is made this
      // is a window's page.
      const page = desktop.pages.all().at(-1);
      if (page === undefined) throw new Error('There is no page.');
      return page;
    },
  };
}
