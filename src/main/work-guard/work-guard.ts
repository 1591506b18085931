import type { Page } from '../../platform/pages.ts';
import { workGuard } from '../../shared/contracts/page-bridge/shell-families.ts';
import { safely } from '../../shared/guarded.ts';
import { until } from '../../shared/listeners.ts';
import { wait } from '../../shared/timers.ts';
import type { PageModuleGround } from '../page-gate/page-modules.ts';
import { tellPage } from '../utils/tell-page.ts';
import type { EditorProtection } from './editor-protection.ts';
import { LEAVE } from './leave.ts';
import { quitApproval } from './quit-approval.ts';
import { workChecks } from './work-checks.ts';

export type WorkGuard = ReturnType<typeof createWorkGuard>;

/** Which the program hears of from the page that makes it. */
export interface RunningRecording {
  recordingReported(): boolean;
  onChange(listener: () => void): () => void;
}

interface WorkGuardPorts {
  readonly editorProtection: Pick<
    EditorProtection,
    | 'hasOpenManagedEditors'
    | 'askToCloseManagedEditors'
    | 'blockManagedEditorHostReload'
    | 'endsUnasked'
  >;
  /** Further windows of pages that hold work. */
  readonly detached?: DetachedWork | undefined;
}

interface DetachedWork {
  /** Of those that ask before they close. */
  pages(): readonly Page[];
  /** True: for a quit they close without asking. */
  free(free: boolean): void;
}

const NONE_DETACHED: DetachedWork = Object.freeze({ pages: () => [], free: () => {} });
/** A quit asked for again so soon after a no is the same one, as some systems repeat it. */
const WORK_GUARD_DECLINE_SUPPRESS_MS = 2000;
const MAX_ATTEMPTS = 5;
/** After so long a page that still has something to do is asked anew. */
const ASK_AGAIN_MS = 45_000;
/** Later than this the person works on, and a page that went in mid-sentence would lose some letters. */
const EXPECTED_MS = 2000;
const PAUSE_SECONDS = 3;

/** Made before whatever else hears of a quit, so that it can hold one while everything stands. */
export function createWorkGuard(
  ground: PageModuleGround,
  { editorProtection, detached = NONE_DETACHED }: WorkGuardPorts,
) {
  const { desktop, gate, clock } = ground;
  const { application: app, channels } = desktop;
  const checks = workChecks(ground);
  const approval = quitApproval({ freeDetached: detached.free, tellCancelled, clock });
  /** One question at a time, whoever asks it. */
  let isAsking = false;
  let declinedAt: number | null = null;

  /** The workspace's own page last: with its yes a recording ends. */
  function targets(): readonly Page[] {
    const main = ground.workspacePage.getMainWindow();
    return main === null ? detached.pages() : [...detached.pages(), main.page];
  }

  function tellCancelled() {
    for (const page of targets()) {
      safely(() => tellPage(page, workGuard.onWorkGuardCancelled), undefined);
    }
  }

  async function confirmRendererWorkBeforeQuit(): Promise<boolean> {
    const epoch = gate.pageGateEpoch();
    const isSettled = await checks.askUntilSettled(targets);
    // What a lock took away with its page was answered by nobody.
    const proceeds = isSettled && gate.pageGateEpoch() === epoch;
    if (proceeds) approval.markRendererWorkApproved();
    else approval.cancelRendererWorkApproval({ alwaysNotify: true });
    return proceeds;
  }

  /** Everything is asked about before anything closes: whoever stays at one of them stays at all. */
  async function closeManagedEditorsBeforeQuit(): Promise<boolean> {
    // The answer about a document whose window a lock still takes away would count for nothing.
    await gate.pageTeardownOver();
    for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt += 1) {
      const closeEditors = await editorProtection.askToCloseManagedEditors();
      if (closeEditors === null) break;
      if (!(await confirmRendererWorkBeforeQuit())) return false;
      if (!(await closeEditors())) break;
      const isReady = approval.state() === 'approved';
      if (isReady && !editorProtection.hasOpenManagedEditors()) return true;
      // One was opened meanwhile, or the person worked on.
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

  /** False: the person has no question of these before them. */
  function bringQuestionForward(): boolean {
    if (isAsking) checks.revealPromptingWindow();
    return isAsking;
  }

  /** Asks about open documents too, which outlive a lock; true: the quit goes on. */
  const confirmBeforeQuit = () => asking(closeManagedEditorsBeforeQuit);
  let askFirst = async () => true;

  async function mayQuit(): Promise<boolean> {
    if (!(await askFirst())) return false;
    return approval.state() === 'approved' || confirmBeforeQuit();
  }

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
    void mayQuit().then(proceeds => {
      if (proceeds) app.quit();
      else declinedAt = clock.elapsed();
    });
  });
  app.on('will-quit', approval.markRendererWorkQuitCompleting);

  channels.answer(workGuard.notifyWorkDirtied, ({ sender }) => {
    if (!targets().includes(sender)) return;
    checks.dirtied();
    if (approval.state() === 'approved') approval.cancelRendererWorkApproval();
  });
  channels.answer(workGuard.confirmDetachedWork, (_, mode) =>
    confirmDetachedWork(mode !== 'unattended'),
  );

  return Object.freeze({
    /** The pages keep their work without asking anybody; ends at the deadline at the latest. */
    async keepWork(pages: readonly Page[], deadlineAt: number) {
      const keep = (page: Page) =>
        checks.askWindowToResolveWork(page, 'unattended', { deadlineAt });
      // What the person has just answered holds: the pages may have let go of their work for good.
      if (approval.state() !== 'leaving') await Promise.allSettled(pages.map(keep));
      return LEAVE;
    },
    /** Ends once nothing runs in the page that would be lost with it, however long that takes. */
    async whenDone(page: Page, recording: RunningRecording) {
      const isBusy = () => recording.recordingReported() || gate.secretEntryHeld();
      const { idleSeconds } = desktop.presence;
      const beganAt = clock.elapsed();
      for (;;) {
        // While a PIN is typed above it, no page is heard.
        await until(() => !isBusy(), [recording.onChange, gate.onSecretEntryHoldChange]);
        const deadlineAt = clock.elapsed() + ASK_AGAIN_MS;
        const verdict = await checks.askWindowToResolveWork(page, 'unattended', { deadlineAt });
        if (verdict === 'works' || isBusy()) continue;
        const isExpected = clock.elapsed() - beganAt < EXPECTED_MS;
        if (isExpected || safely(idleSeconds, PAUSE_SECONDS) >= PAUSE_SECONDS) return LEAVE;
        await wait(clock, 1000);
      }
    },
    /** A lock waits for nobody: what broke off is told after the unlock. */
    leaveAtOnce: () => LEAVE,
    /** Asks the person where a lock would lose work; true: it may come. */
    confirmBeforeLock: () => asking(confirmRendererWorkBeforeQuit),
    /** Asks the person where this page would lose work; null: it stays, as it does for an open document. */
    async confirmReload(page: Page) {
      const host = desktop.windows.ofPage(page);
      if (host !== null && editorProtection.blockManagedEditorHostReload(host)) return null;
      const endReload = gate.beginReload();
      const goes = await asking(() => checks.askUntilSettled(() => [page])).finally(endReload);
      return goes ? LEAVE : null;
    },
    confirmBeforeQuit,
    bringQuestionForward,
    /** What the person is asked first at a quit that comes from elsewhere than their menu. */
    quitAsksFirst(ask: () => Promise<boolean>) {
      askFirst = ask;
    },
    /** Documents that no quit passes by without a question. */
    hasOpenEditors: editorProtection.hasOpenManagedEditors,
    /** Asks about them as a quit does, and closes them; false: the person goes on with one. */
    async closeEditors() {
      const close = await editorProtection.askToCloseManagedEditors();
      return (await close?.()) ?? false;
    },
    /** For a while the pages are not asked again. */
    approveQuit: approval.markRendererWorkApproved,
    withdrawApproval: () => approval.cancelRendererWorkApproval(),
  });
}
