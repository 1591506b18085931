import type { Session } from '../../platform/sessions.ts';
import type { Log } from '../../shared/guarded.ts';
import type { Clock } from '../../shared/timers.ts';
import type { WorkspacePage } from '../main-window/workspace-page.ts';
import type { SiteFilter } from '../web-safety/site-filter.ts';
import type { PageDesktop } from './doors/page-desktop.ts';
import type { PageGate } from './page-gate.ts';

/**
 * Answers one family of the pages' calls. All are made once, in the order of their list, when the
 * desktop shell is put together; each says what it does when the workspace goes.
 */
export type PageModuleMaker = (ground: PageModuleGround) => PageModule;

/** What every module of page calls may use. */
export interface PageModuleGround {
  readonly desktop: PageDesktop;
  readonly gate: PageGate;
  readonly pageSession: Session;
  readonly siteFilter: SiteFilter;
  readonly workspacePage: WorkspacePage;
  readonly clock: Clock;
  readonly log: Log;
}

/** Each step is guarded: one that throws is logged by its name and the module's. */
export interface PageModule {
  /** For the log. */
  readonly name: string;
  /** The embedded views go out of sight while a card stands above them, and come back. */
  readonly hideViews?: ((hidden: boolean) => void) | undefined;
  /** What waits for the person's answer gets a no: at a cover, and whenever the pages go. */
  readonly refuseWaiting?: (() => void) | undefined;
  /** The pages go soon: what they have under way here ends, so that they can keep how far it came. */
  readonly stopWork?: (() => void) | undefined;
  /** Before a lock, a quit or the end of the computer's session, while the pages can still answer. */
  readonly beforeGoing?: (() => void | Promise<void>) | undefined;
  /** A quit would lose what was typed in an embedded view, which is not there to ask. */
  readonly losesTyped?: (() => boolean) | undefined;
  /** Destroys the embedded views. */
  readonly closeViews?: (() => void) | undefined;
  /** Closes the windows of its own, whatever they show. */
  readonly closeWindows?: (() => void) | undefined;
  /** Forgets what the pages were given while the workspace was open. */
  readonly forget?: (() => void) | undefined;
  /** The workspace locks: nothing of the computer's is held any more. */
  readonly lock?: (() => void) | undefined;
  /** The end of the run. */
  readonly dispose?: (() => void) | undefined;
}
