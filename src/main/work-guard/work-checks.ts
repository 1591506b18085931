import type { Page } from '../../platform/pages.ts';
import { workGuard, workGuardAnswers } from '../../shared/contracts/page-bridge/shell-families.ts';
import { safely } from '../../shared/guarded.ts';
import type { Clock } from '../../shared/timers.ts';
import type { PageDesktop } from '../page-gate/doors/page-desktop.ts';
import { onDocumentEnd } from '../utils/document-end.ts';
import { showAndFocus } from '../utils/show-and-focus.ts';

/** `unattended`: the page keeps its work by itself, and can hold nobody. */
type CheckMode = 'interactive' | 'unattended';

const WORK_GUARD_ACK_TIMEOUT_MS = 3000;
const WORK_GUARD_TIMEOUT_MS: Readonly<Record<CheckMode, number>> = {
  interactive: 600_000,
  unattended: 45_000,
};
/** A page that can answer by itself needs no window in front of the person. */
const WORK_GUARD_REVEAL_DELAY_MS = 500;
const WORK_GUARD_MAX_PASSES = 5;

/** `works`: its time was over before it had kept everything. */
type Verdict = 'goes' | 'stays' | 'works';

interface Check {
  readonly page: Page;
  acknowledged(): void;
  settle(proceed: boolean): void;
}

/** Asks pages whether their unsaved work may go. */
export function workChecks({
  desktop: { channels, windows },
  clock,
}: {
  readonly desktop: Pick<PageDesktop, 'channels' | 'windows'>;
  readonly clock: Clock;
}) {
  const pending = new Map<string, Check>();
  /** A mark for each interactive round under way: some page was edited since it began. */
  const rounds = new Set<{ dirtied: boolean }>();
  let sequence = 0;
  /** The one that has a question on the screen. */
  let prompting: Check | null = null;

  function checkOf(sender: Page, id: unknown): Check | null {
    const check = typeof id === 'string' ? pending.get(id) : undefined;
    return check?.page === sender ? check : null;
  }
  channels.answer(workGuardAnswers.heard, ({ sender }, id) => checkOf(sender, id)?.acknowledged());
  channels.answer(workGuardAnswers.settled, ({ sender }, id, proceed) =>
    checkOf(sender, id)?.settle(proceed === true),
  );

  /** One that is gone, silent or shows something else by now holds nobody. */
  async function askWindowToResolveWork(
    page: Page,
    mode: CheckMode,
    { deadlineAt = Number.POSITIVE_INFINITY }: { readonly deadlineAt?: number | undefined } = {},
  ): Promise<Verdict> {
    // One that has shown nothing yet has no work, and no bridge that could say so.
    if (page.isDestroyed() || page.isCrashed() || page.url() === '') return 'goes';
    sequence += 1;
    const id = `wg-${clock.now().toString(36)}-${sequence}`;
    const bounded = (ms: number) => Math.max(0, Math.min(ms, deadlineAt - clock.elapsed()));
    const ends: (() => void)[] = [];
    const verdict = new Promise<Verdict>(settle => {
      const proceed = () => settle('goes');
      const endAck = clock.after(bounded(WORK_GUARD_ACK_TIMEOUT_MS), proceed);
      ends.push(endAck, onDocumentEnd(page, proceed));
      const check: Check = {
        page,
        settle: proceeds => settle(mode === 'unattended' || proceeds ? 'goes' : 'stays'),
        acknowledged() {
          endAck();
          if (mode === 'unattended') {
            const late = () => settle('works');
            ends.push(clock.after(bounded(WORK_GUARD_TIMEOUT_MS.unattended), late));
            return;
          }
          prompting = check;
          ends.push(
            () => {
              if (prompting === check) prompting = null;
            },
            clock.after(WORK_GUARD_REVEAL_DELAY_MS, () => revealWorkGuardWindow(page)),
            clock.after(WORK_GUARD_TIMEOUT_MS.interactive, () => settle('stays')),
          );
        },
      };
      pending.set(id, check);
      try {
        page.send(workGuard.onWorkGuardCheck.channel, id, mode);
      } catch {
        proceed();
      }
    });
    try {
      return await verdict;
    } finally {
      pending.delete(id);
      for (const end of ends) end();
    }
  }

  function revealWorkGuardWindow(page: Page) {
    safely(() => {
      const window = windows.ofPage(page);
      if (window !== null) showAndFocus(window);
    }, undefined);
  }

  /** One after the other, so that the person has one question at a time. */
  async function askEach(pages: readonly Page[]): Promise<boolean> {
    for (const page of pages) {
      if ((await askWindowToResolveWork(page, 'interactive')) === 'stays') return false;
    }
    return true;
  }

  return Object.freeze({
    askWindowToResolveWork,
    /** Again from the start when a page was edited meanwhile, perhaps after its answer. */
    async askUntilSettled(collect: () => readonly Page[]): Promise<boolean> {
      for (let pass = 0; pass < WORK_GUARD_MAX_PASSES; pass += 1) {
        const round = { dirtied: false };
        rounds.add(round);
        const proceeds = await askEach(collect()).finally(() => rounds.delete(round));
        if (!proceeds || !round.dirtied) return proceeds;
      }
      return false;
    },
    /** All together, and nobody is held. */
    async askUnattended(pages: readonly Page[]): Promise<void> {
      const deadlineAt = clock.elapsed() + WORK_GUARD_TIMEOUT_MS.unattended;
      await Promise.all(
        pages.map(page => askWindowToResolveWork(page, 'unattended', { deadlineAt })),
      );
    },
    dirtied() {
      for (const round of rounds) round.dirtied = true;
    },
    revealPromptingWindow() {
      if (prompting !== null) revealWorkGuardWindow(prompting.page);
    },
  });
}
