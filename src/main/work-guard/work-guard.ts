import type { Page } from '../../platform/pages.ts';
import { WORK_GUARD_CHANNELS } from '../../shared/contracts/workspace-page-channels.ts';
import { safely } from '../../shared/guarded.ts';
import type { PageModuleGround } from '../page-gate/page-modules.ts';
import type { EditorProtection } from './editor-protection.ts';
import { quitApproval } from './quit-approval.ts';
import { workChecks } from './work-checks.ts';

/** How pages are asked about work that is not saved yet. */
export interface WorkGuard {
  /** The page keeps its work without asking anybody; ends at the deadline at the latest. */
  keepWork(page: Page, deadlineAtMs: number): Promise<void>;
  /** Asks the person where a lock would lose work; true: it may come. */
  confirmBeforeLock(): Promise<boolean>;
  /** Asks about open documents too, which outlive a lock; true: the quit goes on. */
  confirmBeforeQuit(): Promise<boolean>;
  /** False: the person has no question of these before them. */
  bringQuestionForward(): boolean;
  /** Documents that no quit passes by without a question. */
  hasOpenEditors(): boolean;
  /** For a while the pages are not asked again. */
  approveQuit(): void;
  withdrawApproval(): void;
}

export interface WorkGuardPorts {
  readonly editorProtection: Pick<
    EditorProtection,
    'hasOpenManagedEditors' | 'closeManagedEditors' | 'endsUnasked'
  >;
  /** Further windows of pages that hold work. */
  readonly detached?: DetachedWork | undefined;
}

export interface DetachedWork {
  /** Of those that ask before they close. */
  pages(): readonly Page[];
  /** True: for a quit they close without asking. */
  free(free: boolean): void;
}

const NONE_DETACHED: DetachedWork = Object.freeze({ pages: () => [], free: () => {} });
/** A quit asked for again so soon after a no is the same one, as some systems repeat it. */
const WORK_GUARD_DECLINE_SUPPRESS_MS = 2000;
const MAX_ATTEMPTS = 5;

/** Made before whatever else hears of a quit, so that it can hold one while everything stands. */
export function createWorkGuard(
  ground: PageModuleGround,
  { editorProtection, detached = NONE_DETACHED }: WorkGuardPorts,
): WorkGuard {
  const { desktop, clock } = ground;
  const { application: app, channels } = desktop;
  const checks = workChecks(ground);
  const approval = quitApproval({ freeDetached: detached.free, tellCancelled, clock });
  /** One question at a time, whoever asks it. */
  let isAsking = false;
  let declinedAt: number | null = null;

  function targets(): readonly Page[] {
    const main = ground.workspacePage.getMainWindow();
    return main === null ? detached.pages() : [main.page, ...detached.pages()];
  }

  function tellCancelled() {
    for (const page of targets()) {
      safely(() => page.send(WORK_GUARD_CHANNELS.cancelled), undefined);
    }
  }

  async function confirmRendererWorkBeforeQuit(): Promise<boolean> {
    const proceeds = await checks.askUntilSettled(targets);
    if (proceeds) approval.markRendererWorkApproved();
    else approval.cancelRendererWorkApproval({ alwaysNotify: true });
    return proceeds;
  }

  /** The documents first: one that stays open needs no page to give up its work. */
  async function closeManagedEditorsBeforeQuit(): Promise<boolean> {
    for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt += 1) {
      if (!(await editorProtection.closeManagedEditors())) break;
      if (!(await confirmRendererWorkBeforeQuit())) return false;
      if (!editorProtection.hasOpenManagedEditors()) return true;
      // One was opened meanwhile.
      approval.withdrawRendererWorkApproval();
    }
    approval.cancelRendererWorkApproval({ alwaysNotify: true });
    return false;
  }

  async function confirmDetachedWork(isAttended: boolean): Promise<boolean> {
    if (!isAttended) {
      await checks.askUnattended(detached.pages());
      return true;
    }
    const proceeds = await checks.askUntilSettled(detached.pages);
    if (!proceeds) tellCancelled();
    return proceeds;
  }

  async function asking(confirm: () => Promise<boolean>): Promise<boolean> {
    if (bringQuestionForward()) return false;
    isAsking = true;
    declinedAt = null;
    const proceeds = await confirm().catch(() => false);
    isAsking = false;
    if (!proceeds) declinedAt = clock.elapsed();
    return proceeds;
  }

  function bringQuestionForward(): boolean {
    if (isAsking) checks.revealPromptingWindow();
    return isAsking;
  }

  const confirmBeforeQuit = () => asking(closeManagedEditorsBeforeQuit);

  /** Whether the quit may go on at once. */
  function passes(): boolean {
    if (approval.state() === 'ending') return true;
    if (editorProtection.endsUnasked()) {
      approval.markRendererWorkQuitCompleting();
      return true;
    }
    if (approval.state() !== 'approved') return false;
    if (editorProtection.hasOpenManagedEditors()) {
      approval.withdrawRendererWorkApproval();
      return false;
    }
    approval.beginApprovedQuit();
    return true;
  }

  app.on('before-quit', event => {
    if (passes()) return;
    event.preventDefault();
    if (declinedAt !== null && clock.elapsed() - declinedAt < WORK_GUARD_DECLINE_SUPPRESS_MS)
      return;
    void confirmBeforeQuit().then(proceeds => {
      if (proceeds) app.quit();
    });
  });
  app.on('will-quit', approval.markRendererWorkQuitCompleting);

  channels.on(WORK_GUARD_CHANNELS.dirtied, ({ sender }) => {
    if (!targets().includes(sender)) return;
    checks.dirtied();
    if (approval.state() === 'approved') approval.cancelRendererWorkApproval();
  });
  channels.handle(
    WORK_GUARD_CHANNELS.confirmDetached,
    async (event, mode) =>
      ground.isTrustedShellSender(event) && confirmDetachedWork(mode !== 'unattended'),
  );

  return Object.freeze<WorkGuard>({
    async keepWork(page, deadlineAt) {
      // What the person has just answered holds: the page may have let go of its work for good.
      if (approval.state() === 'leaving') return;
      await checks.askWindowToResolveWork(page, 'unattended', { deadlineAt });
    },
    confirmBeforeLock: () => asking(confirmRendererWorkBeforeQuit),
    confirmBeforeQuit,
    bringQuestionForward,
    hasOpenEditors: editorProtection.hasOpenManagedEditors,
    approveQuit: approval.markRendererWorkApproved,
    withdrawApproval: () => approval.cancelRendererWorkApproval(),
  });
}
