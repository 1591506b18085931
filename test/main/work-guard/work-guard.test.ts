/*
 * Drives the guard that asks pages and open documents before the workspace quits, locks, reloads
 * or signs out. `guardRig` sets up two windows on a manual clock, and its `answer` plays a page:
 * it acknowledges the latest question and may then give a result. The further window is asked
 * first and the workspace's own page after it, so a test has to answer in that order. What the
 * guard did shows in the questions counted per page, the cancellations, the quits held or let go,
 * and the calls that free the detached windows.
 */
import { expect, it } from 'vitest';
import { createEditorProtection } from '../../../src/main/work-guard/editor-protection.ts';
import { createWorkGuard } from '../../../src/main/work-guard/work-guard.ts';
import type { Page } from '../../../src/platform/pages.ts';
import { manualClock, settled } from '../../support/manual-clock.ts';
import { OTHER } from '../../support/page-desktop.ts';
import { pageGround } from '../../support/page-ground.ts';

type Rig = Awaited<ReturnType<typeof guardRig>>;

/** The workspace with a further window of pages, whose quit ends the program. */
async function guardRig({ endsUnasked = false, isFurtherLoaded = true } = {}) {
  const clock = manualClock();
  const made = await pageGround({ clock });
  const { ground, main, host } = made;
  const further = ground.desktop.windows.create({ width: 500, height: 400, page: OTHER });
  // A page that has loaded nothing is not asked, so the tests that count two pages need this load.
  if (isFurtherLoaded) await further.page.load('https://example.com/');
  const freed: boolean[] = [];
  const editorProtection = createEditorProtection(ground.desktop, () => endsUnasked);
  const guard = createWorkGuard(ground, {
    editorProtection,
    detached: { pages: () => [further.page], free: free => void freed.push(free) },
  });
  const quits: string[] = [];
  // Registered after the guard was made, so that it sees whether the guard has already prevented
  // this quit.
  ground.desktop.application.on('before-quit', ({ defaultPrevented }) =>
    quits.push(defaultPrevented ? 'held' : 'goes on'),
  );

  const told = (page: Page, channel: string) =>
    host.sentTo(page).filter(sent => sent.channel === channel);
  return {
    ...{ ...made, clock, guard, editorProtection, freed, quits },
    /** In the order in which they are asked: in the workspace's own page a recording may run. */
    ...{ first: further, last: main },
    quit: ground.desktop.application.quit,
    /** How often each page was asked, and heard that the workspace stays. */
    asked: () => [further.page, main.page].map(page => told(page, 'work-guard:check').length),
    cancelled: () =>
      [further.page, main.page].map(page => told(page, 'work-guard:cancelled').length),
    /** The page takes its last question and, with an answer, answers it. */
    async answer(page: Page, ...proceed: readonly unknown[]) {
      // The question goes out asynchronously; without this wait `at(-1)` could find none, or the
      // one before.
      await settled();
      const [id] = told(page, 'work-guard:check').at(-1)?.values ?? [];
      host.from(page).send('work-guard:ack', id);
      // Rest parameters tell "no answer yet" from an answer of any value, even one that is not a
      // boolean.
      if (proceed.length > 0) host.from(page).send('work-guard:result', id, ...proceed);
      await settled();
    },
  };
}

it('quits once every page has let its work go, and asks each only once', async () => {
  const { guard, first, last, quit, answer, asked, quits, freed, clock } = await guardRig();
  quit();
  await answer(first.page);
  first.hide();
  // A second quit while the first still waits is held too and asks nobody again. A lock wanted
  // meanwhile is refused, and the hidden window of the page in question is back in view.
  quit();
  expect(await guard.confirmBeforeLock()).toBe(false);
  expect([asked(), first.isVisible()]).toEqual([[1, 0], true]);

  first.hide();
  await answer(first.page, true);
  await answer(last.page);
  // A page that answers by itself needs no window before the person.
  expect(first.isVisible()).toBe(false);
  // The page has acknowledged but not decided, so after 500 ms its window is brought back for the
  // person to answer in.
  last.minimize();
  await clock.advance(500);
  expect(last.isMinimized()).toBe(false);
  await answer(last.page, true);
  // The two quits by hand were held; the third is the guard's own, once both pages have agreed and
  // the detached windows are free.
  expect([asked(), quits, freed]).toEqual([[1, 1], ['held', 'held', 'goes on'], [true]]);
});

it('stays after a no, tells every page, and takes a repeated quit for the same one', async () => {
  const { first, quit, answer, asked, cancelled, quits, clock } = await guardRig();
  quit();
  // The no ends the round before the second page is asked, yet that page hears of the cancellation
  // as well.
  await answer(first.page, false);
  expect([asked(), cancelled()]).toEqual([
    [1, 0],
    [1, 1],
  ]);
  // For 2000 ms after the no a further quit is held without a question: at 1999 the count is still
  // 1, and one millisecond later a quit asks anew.
  await clock.advance(1999);
  quit();
  expect(asked()).toEqual([1, 0]);
  await clock.advance(1);
  quit();
  await settled();
  expect([asked(), quits]).toEqual([
    [2, 0],
    ['held', 'held', 'held'],
  ]);
});

// The boolean says whether the round goes on. A page that is silent, gone or replaced cannot hold
// up the workspace, but one that has acknowledged the question can: ten minutes without a decision
// count as no, and so does the text `true`, which is not a boolean.
it.each<[string, boolean, (rig: Rig) => unknown]>([
  ['says nothing for 3 s', true, ({ clock }) => clock.advance(3000)],
  ['is lost', true, ({ first }) => first.destroy()],
  [
    'loses its process',
    true,
    ({ first, host }) =>
      host.fire('page.gone', { page: first.page.id, reason: 'crashed', code: 1 }),
  ],
  ['shows something else', true, ({ first }) => first.page.load('https://example.com/')],
  ['answers a text', false, ({ first, answer }) => answer(first.page, 'true')],
  [
    'asks the person, who is away',
    false,
    async ({ first, answer, clock }) => {
      await answer(first.page);
      await clock.advance(600_000);
    },
  ],
])('of a page that %s takes the answer %s', async (_, proceeds, happens) => {
  const rig = await guardRig();
  const confirmed = rig.guard.confirmBeforeLock();
  await settled();
  await happens(rig);
  // The second page gets its question after the first is done with, so it has one to answer only
  // where the round goes on.
  if (proceeds) await rig.answer(rig.last.page, true);
  expect(await confirmed).toBe(proceeds);
});

it('waits for no page that has shown nothing yet', async () => {
  const { guard, last, answer, asked } = await guardRig({ isFurtherLoaded: false });
  const confirmed = guard.confirmBeforeLock();
  await answer(last.page, true);
  expect([await confirmed, asked()]).toEqual([true, [0, 1]]);
});

it('believes no page that speaks for another', async () => {
  const { guard, first, last, host, answer } = await guardRig();
  const confirmed = guard.confirmBeforeLock();
  await settled();
  // The id is the right one but the sender is not. Were it accepted, the round would move on to
  // the second page and the no that follows would come too late.
  const id = host.sentTo(first.page).at(-1)?.values[0];
  host.from(last.page).send('work-guard:result', id, true);
  await answer(first.page, false);
  expect(await confirmed).toBe(false);
});

it('asks anew when a page was edited after its answer, five times at most', async () => {
  const { guard, first, last, host, answer, asked } = await guardRig();
  const confirmed = guard.confirmBeforeLock();
  // The edit arrives after the first page's yes and while the second is being asked, which spoils
  // the pass. After five such passes the guard gives up and answers no, with each page asked five
  // times.
  for (let pass = 0; pass < 5; pass += 1) {
    await answer(first.page, true);
    host.from(first.page).send('work-guard:dirtied');
    await answer(last.page, true);
  }
  expect([await confirmed, asked()]).toEqual([false, [5, 5]]);
});

it.each<[string, (rig: Rig) => unknown]>([
  ['a page is edited', ({ host, first }) => host.from(first.page).send('work-guard:dirtied')],
  ['a minute has passed', ({ clock }) => clock.advance(60_000)],
  ['the workspace locks', ({ guard }) => guard.withdrawApproval()],
  [
    'a document was opened',
    ({ editorProtection }) =>
      editorProtection.registerManagedEditorHostProtection({
        hasEditors: () => true,
        recoverEditors: () => true,
        askToCloseEditors: async () => null,
        hasAnyEditors: () => true,
      }),
  ],
])('takes an approval back once %s', async (_, happens) => {
  const rig = await guardRig();
  // An approval lets the next quit pass without questions, so a quit that is held shows that it
  // was withdrawn.
  rig.guard.approveQuit();
  await happens(rig);
  rig.quit();
  await settled();
  expect([rig.quits, rig.cancelled()]).toEqual([['held'], [1, 1]]);
});

it('calls off a quit that gets stuck, and guards the windows again', async () => {
  const { guard, quit, host, freed, cancelled, clock } = await guardRig();
  // The window declines to close, so the approved quit never reaches its end.
  host.reply('page.ask-to-close', () => false);
  guard.approveQuit();
  quit();
  await clock.advance(5000);
  // `true` freed the detached windows for the quit; after 5 s `false` takes that back, and both
  // pages hear that the workspace stays.
  expect([freed, cancelled()]).toEqual([
    [true, false],
    [1, 1],
  ]);
});

it('closes the documents once all pages may go, and asks no page if one stays open', async () => {
  const { guard, first, last, editorProtection, answer, asked, cancelled } = await guardRig();
  // One entry is used up each time the documents are asked about: the first refuses, and the
  // others hand back a function that does the closing later.
  const answers = [false, true, true, true];
  let isOpen = true;
  let closed = 0;
  editorProtection.registerManagedEditorHostProtection({
    hasEditors: () => isOpen,
    recoverEditors: () => true,
    async askToCloseEditors() {
      if (answers.shift() !== true) return null;
      return async () => {
        closed += 1;
        // The person has opened another one while the pages were asked.
        isOpen = closed === 1;
        return true;
      };
    },
    hasAnyEditors: () => isOpen,
  });
  // The documents come before the pages, so a refusal there leaves both question counts at 0.
  expect([await guard.confirmBeforeQuit(), asked(), cancelled()]).toEqual([false, [0, 0], [1, 1]]);
  const stays = guard.confirmBeforeQuit();
  await answer(first.page, false);
  // The documents had agreed, but as a page said no the closing function was not run and `closed`
  // is still 0.
  expect([await stays, closed, cancelled()]).toEqual([false, 0, [2, 2]]);
  const confirmed = guard.confirmBeforeQuit();
  // Two rounds: the first closing leaves a document open, so documents and pages are asked again.
  // With the earlier refusal that makes 3 questions for the first page and 2 for the last, and the
  // second closing ends it.
  for (const { page } of [first, last, first, last]) await answer(page, true);
  expect([await confirmed, closed, asked(), cancelled()]).toEqual([true, 2, [3, 2], [2, 2]]);
});

it('gives a page the time to keep its work, and no more', async () => {
  const { guard, first, answer, clock } = await guardRig();
  const refuses = guard.keepWork([first.page], clock.elapsed() + 10_000);
  await answer(first.page, false);
  // The clock has not moved, so a no ends the wait at once instead of using up the 10 s.
  await refuses;
  let isOver = false;
  void guard.keepWork([first.page], clock.elapsed() + 10_000).then(() => (isOver = true));
  // Acknowledged without a result, the page may use its whole time: still waiting at 9999 ms, over
  // at 10,000.
  await answer(first.page);
  await clock.advance(9999);
  expect(isOver).toBe(false);
  await clock.advance(1);
  expect(isOver).toBe(true);
});

it('asks nobody when everything ends', async () => {
  const { quit, asked, quits } = await guardRig({ endsUnasked: true });
  quit();
  await settled();
  expect([asked(), quits]).toEqual([[0, 0], ['goes on']]);
});

it('asks the further windows for the page that signs out', async () => {
  const { page, first, last, host, answer, asked, cancelled } = await guardRig();
  // The same request from a page other than the workspace's own is turned down and asks nobody.
  const stranger = host.from(first.page).request('shell:confirm-detached-work', 'interactive');
  expect(await stranger).toBe(false);
  const confirmed = page.request('shell:confirm-detached-work', 'interactive');
  await answer(first.page, false);
  expect([await confirmed, asked(), cancelled()]).toEqual([false, [1, 0], [1, 1]]);
  // Unattended, the further page is still asked, but its no does not stop the sign-out.
  const kept = page.request('shell:confirm-detached-work', 'unattended');
  await answer(first.page, false);
  expect([await kept, last.isDestroyed()]).toEqual([true, false]);
});

it('loads no page anew beside which a document is open, and asks nothing of it', async () => {
  const { guard, editorProtection, last, asked, host } = await guardRig();
  editorProtection.registerManagedEditorHostProtection({
    hasEditors: window => window === last,
    recoverEditors: () => true,
    askToCloseEditors: async () => null,
    hasAnyEditors: () => true,
  });
  // `null` refuses the reload. The person gets one message about the document, and the page itself
  // no question.
  expect(await guard.confirmReload(last.page)).toBeNull();
  await settled();
  expect([asked(), host.asked('dialog.message').length]).toEqual([[0, 0], 1]);
});

it('asks about documents only once a lock has taken their windows away', async () => {
  const { guard, ground, editorProtection } = await guardRig();
  let asked = 0;
  editorProtection.registerManagedEditorHostProtection({
    hasEditors: () => true,
    recoverEditors: () => true,
    async askToCloseEditors() {
      asked += 1;
      return null;
    },
    hasAnyEditors: () => true,
  });
  // While the pages are being taken down the guard holds back the question about documents; ending
  // the teardown releases it, and the refusal then makes the answer false.
  const endTeardown = ground.gate.beginPageTeardown();
  const confirmed = guard.confirmBeforeQuit();
  await settled();
  expect(asked).toBe(0);
  endTeardown();
  expect([await confirmed, asked]).toEqual([false, 1]);
});
