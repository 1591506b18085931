/*
 * Prepares the maker of the views that show outside pages and file pages inside the workspace.
 * Composition happens in two steps: the desktop, partitions and policies are bound first, and the
 * returned function finishes the work once the ground of the page modules is known. The fence, the
 * session security and the download routing are built in that second step, all over the same
 * sessions.
 */
import { FILE_PAGE_PARTITION } from '../../../shared/contracts/local-constants.ts';
import { createDownloadRouting } from '../../browser-views/downloads/download-routing.ts';
import type { FilePages } from '../../browser-views/files/file-views.ts';
import { createManagedSessionSecurity } from '../../browser-views/managed-session-security.ts';
import { createManagedViews } from '../../browser-views/managed-views.ts';
import type { SystemConsent } from '../../devices/media/system-consent.ts';
import type { OfficeLauncher } from '../../page-gate/doors/program-launches.ts';
import type { PageModuleGround } from '../../page-gate/page-modules.ts';
import { createPartitionFence } from '../../web-safety/partition-fence.ts';
import type { EditorProtection } from '../../work-guard/editor-protection.ts';
import { copyLocalSession } from '../session/session-cookies.ts';
import { admitFilePagesToFront } from '../session/session-policy.ts';
import { applyFileSessionRules } from '../session/session-rules.ts';
import type { ProgramGround } from './program-ground.ts';

interface Others {
  readonly editorProtection: EditorProtection;
  readonly officeLauncher: OfficeLauncher;
  readonly systemConsent: SystemConsent;
  readonly followLinks: FilePages['followLinks'];
}

/** The pages from outside inside the workspace's own, and all that stands between the two. */
export function composeBrowserViews(
  { desktop, pageSession, siteFilter, userPartitions, lostWindows }: ProgramGround,
  { systemConsent, followLinks, ...others }: Others,
) {
  const { application: app, sessions } = desktop;
  // Begins when the views are composed, not when they are made, and nothing waits for it.
  void userPartitions.removeOldCaches();
  // The workspace page that downloads are routed by arrives with this ground, which is why a
  // function is returned and not the views themselves.
  return (ground: PageModuleGround) =>
    createManagedViews(ground, {
      ...others,
      filePages: {
        // The rules and the admission to the front are applied before the session is returned, so
        // a caller never holds one without them.
        openSession(isShown) {
          const session = sessions.fromPartition(FILE_PAGE_PARTITION);
          applyFileSessionRules(session, isShown);
          admitFilePagesToFront(session);
          return session;
        },
        // Cookies go one way, from the workspace's session to the one for file pages, which is a
        // partition of its own and does not share them.
        signIn: session => copyLocalSession(pageSession.cookies, session.cookies),
        followLinks,
      },
      keyStore: desktop.keyStore,
      beginsAtRest: lostWindows.wereTooMany,
      fence: createPartitionFence({
        sessions,
        partitions: userPartitions,
        siteFilter,
        platform: app.platform,
      }),
      sessionSecurity: createManagedSessionSecurity({ sessions, systemConsent }),
      downloadRouting: createDownloadRouting({
        sessions,
        workspacePage: ground.workspacePage,
        temporaryFolder: app.folder('temp'),
      }),
    });
}
