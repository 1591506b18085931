import type { Session } from '../../../platform/sessions.ts';
import type { Window } from '../../../platform/windows.ts';
import { LOCAL_ORIGIN } from '../../../shared/contracts/local-constants.ts';
import { navigation } from '../../../shared/contracts/page-bridge/shell-families.ts';
import {
  type Fields,
  isFiniteNumber,
  isUuid,
  readRecord,
  text,
} from '../../../shared/strict-read.ts';
import { PAGE_KINDS } from '../../page-gate/page-kinds.ts';
import type { PageModuleGround } from '../../page-gate/page-modules.ts';
import { tellPage } from '../../utils/tell-page.ts';
import { isSafeId, refuse, SUCCESS } from '../channels/answer-forms.ts';
import type { PrintView } from '../contents/print-view.ts';
import { forwardUnusedKeys } from '../contents/view-keys.ts';
import { whereabouts } from '../contents/whereabouts.ts';
import type { ViewPlacement } from '../view-placement.ts';
import type { ViewRecord } from '../view-record.ts';
import type { ViewRegistry } from '../view-registry.ts';

/** What the rest of the main side provides for the pages that show files. */
export interface FilePages {
  /**
   * Creates the session of these pages. They may load only the files for which `isShown` returns
   * true.
   */
  openSession(isShown: (fileId: string) => boolean): Session;
  /** Gives the session the cookies of the workspace's own page: the user's sign-in and language. */
  signIn(session: Session): Promise<void>;
  /** Makes links in the file open in the same way as links in the workspace's own page. */
  followLinks(page: ViewRecord['view']['page'], host: Window): void;
}

interface FileViewPorts extends FilePages {
  readonly desktop: Pick<PageModuleGround['desktop'], 'views'>;
  readonly registry: ViewRegistry;
  readonly placement: ViewPlacement;
  readonly print: PrintView;
  readonly platform: NodeJS.Platform;
}

const FILE = {
  id: isUuid,
  name: text(1000),
  size: isFiniteNumber,
  background: text(7, { pattern: /^#[\da-f]{6}$/ }),
};
const FROM = { from: isFiniteNumber };

export type FileViews = ReturnType<typeof fileViews>;

/**
 * Shows the user's files, each in a page of its own, because a hostile file can block or crash the
 * process that shows it.
 */
export function fileViews(ports: FileViewPorts) {
  const { desktop, registry, placement, print } = ports;
  let session: Session | null = null;

  const isShown = (fileId: string) => registry.records().some(({ file }) => file === fileId);

  function openSession(): Session {
    const opened = ports.openSession(isShown);
    // Called when the user presses the save button of the PDF viewer. The workspace's page then
    // saves the copy.
    opened.on('download', (event, _item, page) => {
      event.preventDefault();
      const host = registry.records().find(({ view }) => view.page === page)?.host;
      if (host) tellPage(host.page, navigation.onShortcut, 'save');
    });
    return opened;
  }

  function watch(record: ViewRecord, host: Window) {
    const { page } = record.view;
    const tell = registry.sendRecordEvent;
    page.on('destroyed', () => registry.releaseManagedRecord(record));
    forwardUnusedKeys(record, ports);
    ports.followLinks(page, host);
    page.on('wants-print', () => void print(record, {}).catch(() => {}));
    // The page changes its own address to report something: see `file-page-reports.ts`.
    page.on('did-navigate-in-page', () =>
      tell(record, { type: 'navigated', ...whereabouts(page) }),
    );
    page.on('did-finish-load', () => tell(record, { type: 'ready', ...whereabouts(page) }));
    page.on('unresponsive', () => tell(record, { type: 'responsive-state', responsive: false }));
    page.on('responsive', () => tell(record, { type: 'responsive-state', responsive: true }));
    page.on('process-gone', (reason, exitCode) =>
      tell(record, { type: 'crashed', reason, exitCode }),
    );
  }

  async function load({ view: { page } }: ViewRecord, owner: Session, url: string) {
    await ports.signIn(owner);
    if (!page.isDestroyed()) await page.load(url);
  }

  return Object.freeze({
    /**
     * Creates a view that shows a file. Returns the answer for the page that has asked for the
     * view.
     */
    create(host: Window, options: Fields) {
      const { id } = options;
      const file = readRecord(options.file, FILE, FROM);
      if (!isSafeId(id) || registry.find(id) !== null || file === null) {
        return refuse('Invalid file view');
      }
      session ??= openSession();
      const view = desktop.views.create({
        session,
        rule: PAGE_KINDS.file,
        background: file.background,
      });
      const record: ViewRecord = {
        ...{ id, view, host, file: file.id, editor: null },
        partition: session.partition,
        visible: false,
        zIndex: 0,
        lastCssBounds: null,
        generation: registry.nextGeneration(),
      };
      registry.register(record);
      watch(record, host);
      placement.applyHostedGeometry(record, options);
      const { background: _, ...shown } = file;
      const query = new URLSearchParams(
        Object.entries(shown).map(([name, value]) => [name, `${value}`]),
      );
      load(record, session, `${LOCAL_ORIGIN}/file?${query}`).catch(error =>
        registry.sendRecordEvent(record, { type: 'crashed', reason: String(error), exitCode: 0 }),
      );
      return SUCCESS;
    },
    /** Called at a lock, which ends the user's session. */
    signOut: () => void session?.cookies.clear().catch(() => {}),
  });
}
