/*
 * Runs the desktop shell's holds: what is hidden, put off or undone while a card or a PIN entry
 * stands above the workspace, and what comes back after it. A test shows the workspace, opens a
 * window above it with openOver and passes that window to a hold method of the port, which gives
 * back a function that ends the hold. A hold can also end without that function, through a lock or
 * the loss of its window, and the tests cover these ways too. The language tests share
 * choosingLanguage, which changes the language while a card is up, so that each starts with a
 * reload still waiting.
 */
import { expect, it } from 'vitest';
import type { DesktopShellOptions } from '../../../src/main/desktop-shell/desktop-shell-ports.ts';
import { createEditorProtection } from '../../../src/main/work-guard/editor-protection.ts';
import { createWorkGuard } from '../../../src/main/work-guard/work-guard.ts';
import type { Page } from '../../../src/platform/pages.ts';
import { LOCAL_ORIGIN } from '../../../src/shared/contracts/local-constants.ts';
import { OTHER, OWN } from '../../support/page-desktop.ts';
import { desktopShellRig } from './rig.ts';

const WINDOW = { width: 400, height: 300 };

it('hides the other page windows while a PIN is typed, and brings back those that were seen', async () => {
  const rig = await desktopShellRig();
  const { port, pageDesktop, settle, log } = rig;
  const workspace = await rig.showWorkspace();
  const detached = pageDesktop.windows.create({ ...WINDOW, page: OWN });
  // The control case: a window that was out of sight before the hold must stay so after it.
  const closedBefore = pageDesktop.windows.create({
    ...WINDOW,
    show: false,
    page: OWN,
  });
  // A child window with a page of another origin, so that the hold is tested on more than the
  // workspace's direct companions.
  const above = pageDesktop.windows.create({ ...WINDOW, parent: detached, page: OTHER });
  await settle();
  const release = port.holdPageForSecretEntry(rig.openOver());
  const seen = () => [workspace, detached, closedBefore, above].map(window => window.isVisible());
  // The order is workspace, detached, closedBefore, above. The workspace alone stays, as the PIN
  // is typed above it.
  expect(seen()).toEqual([true, false, false, false]);
  // Both ways of getting a window on screen during a hold, creating one and calling show, must
  // come to nothing.
  const made = pageDesktop.windows.create({ ...WINDOW, page: OWN });
  detached.show();
  await settle();
  expect([...seen(), made.isVisible()]).toEqual([true, false, false, false, false]);
  expect(log).toEqual([
    'local-shell window shown while hidden: LOCAL_PAGE_WINDOW_SHOWN_DURING_HOLD',
  ]);
  release?.();
  // The window made during the hold appears now as well, since it was created to be shown; only
  // closedBefore stays hidden.
  expect([...seen(), made.isVisible()]).toEqual([true, true, false, true, true]);
});

it('gives back after a cover what it hid for a PIN', async () => {
  const rig = await desktopShellRig();
  const { shell, port, pageDesktop } = rig;
  const workspace = await rig.showWorkspace();
  const detached = pageDesktop.windows.create({ ...WINDOW, page: OWN });
  await rig.settle();
  // The release function is dropped on purpose: the windows must come back through the uncovering
  // alone.
  port.holdPageForSecretEntry(rig.openOver());
  shell.idleLock.report({ kinds: ['dictation'] }, workspace.page);
  expect(shell.idleLock.lockCovers('os-lock', 0, 900)).toBe(true);
  // The PIN hold had left the workspace visible; the cover hides that too.
  expect([workspace.isVisible(), detached.isVisible()]).toEqual([false, false]);
  await shell.idleLock.uncoverWithPin(1, async () => ({ ok: true }));
  expect([workspace.isVisible(), detached.isVisible()]).toEqual([true, true]);
});

it('hides the embedded views below a card, and never those of the next unlock', async () => {
  const hidden: boolean[] = [];
  const rig = await desktopShellRig({
    pageModules: () => [{ name: 'views', hideViews: is => void hidden.push(is) }],
  });
  await rig.showWorkspace();
  // Holds and releases in one go, which gives true and then false. The splice empties the record
  // for the second half.
  rig.port.holdBrowserViews(rig.openOver())?.();
  expect(hidden.splice(0)).toEqual([true, false]);
  // Without an argument the hold falls to the window that is still open from above. The lock must
  // then send the closing false itself, or the views of the next unlock would start hidden.
  rig.port.holdBrowserViews();
  rig.lock();
  expect(hidden).toEqual([true, false]);
});

/** The person chooses another language on a card above the workspace. */
async function choosingLanguage(given: Partial<DesktopShellOptions> = {}) {
  // Both preference functions read this variable at each call, so assigning it later changes what
  // the shell sees without building a new rig.
  let language: 'he' | 'ar' = 'he';
  const rig = await desktopShellRig({
    preferences: {
      pageLanguage: () => language,
      shellLanguage: () => language,
      idleLockMinutes: () => null,
    },
    ...given,
  });
  const { page } = await rig.showWorkspace();
  const endCard = rig.port.holdBrowserViews(rig.openOver());
  language = 'ar';
  // Not awaited, because the card is still up and the page's answer is given later by the test;
  // waiting here could block the set-up.
  void rig.shell.followLanguage();
  await rig.settle();
  /** The person says whether they leave a page as it is. */
  async function answerOn(asked: Page, leaves: boolean) {
    // The first value of a question is its id, and the result must carry the same id to count as
    // its answer.
    const [question] = rig.host.sentTo(asked).at(-1)?.values ?? [];
    rig.host.from(asked).send('work-guard:result', question, leaves);
    await rig.settle();
  }
  return {
    ...{ ...rig, page },
    // Counts the loads since the rig was made, the first one of the workspace included, so tests
    // compare it with an earlier reading.
    loads: () => rig.host.asked('page.load').length,
    answerOn,
    /** The card goes, and they are asked about the workspace's own page. */
    async answer(leaves: boolean) {
      // The card must go and the shell settle before the answer: answerOn replies to the last
      // message sent, and the question about the reload is not out while the card is up.
      endCard?.();
      await rig.settle();
      await answerOn(page, leaves);
    },
  };
}

it('lets the page follow a new language only once the card is gone on which it was chosen', async () => {
  const { shell, loads, answer } = await choosingLanguage();
  const before = loads();
  await answer(true);
  expect(loads()).toBe(before + 1);
  // The page already has the new language, so following it again must not load a second time.
  await shell.followLanguage();
  expect(loads()).toBe(before + 1);
});

it('has further windows follow too, but for one on which the person stays', async () => {
  const { pageDesktop, host, answer, answerOn } = await choosingLanguage();
  // Two windows beside the workspace, each with its own page, so that one can refuse while the
  // other agrees.
  const [notes, files] = ['notes', 'files'].map(room => {
    const { page } = pageDesktop.windows.create({ ...WINDOW, page: OWN });
    void page.load(`${LOCAL_ORIGIN}/panel/${room}`);
    return page;
  }) as [Page, Page];
  await answer(true);
  await answerOn(notes, false);
  await answerOn(files, true);
  // Further windows follow by page.go with reload, whereas the workspace uses page.load. So the
  // list holds the files page alone: notes stayed, and the workspace does not show up here.
  expect(host.asked('page.go')).toEqual([{ page: files.id, to: 'reload' }]);
});

it('goes back to the language of a page on which the person stays', async () => {
  const { loads, told, answer } = await choosingLanguage();
  const before = loads();
  await answer(false);
  // Staying means no load, and the shell's own language returns to that of the page, so the two do
  // not differ.
  expect([loads(), told.includes('language he')]).toEqual([before, true]);
});

it.each([true, false])(
  'asks about an open document in the language of the page: closes %s',
  async closes => {
    const steps: string[] = [];
    let isOpen = true;
    const { loads, told, answer } = await choosingLanguage({
      // A real work guard takes the place of the rig's own, with an editor host whose answer the
      // test decides.
      makeWorkGuard(ground) {
        const editorProtection = createEditorProtection(ground.desktop);
        editorProtection.registerManagedEditorHostProtection({
          hasEditors: () => isOpen,
          hasAnyEditors: () => isOpen,
          recoverEditors: () => true,
          async askToCloseEditors() {
            // Taking all that was told so far and then adding the question fixes their order: the
            // language must be back at he before the person reads the question.
            steps.push(...told.splice(0), 'asked');
            isOpen = !closes;
            // A function stands for consent to close, null for a refusal.
            return closes ? async () => true : null;
          },
        });
        return createWorkGuard(ground, { editorProtection });
      },
    });
    const before = loads();
    await answer(true);
    // With closes true the steps are he, asked, ar and one load; with false they end at asked and
    // nothing loads, although the page itself agreed in both cases.
    expect([...steps, ...told]).toEqual([
      'language he',
      'asked',
      ...(closes ? ['language ar'] : []),
    ]);
    expect(loads()).toBe(before + (closes ? 1 : 0));
  },
);

it('asks the person nothing for a new language where a lock ends the card', async () => {
  const { shell, host, settle, page, clock } = await choosingLanguage();
  void shell.beforeLock('request', clock.elapsed() + 3000);
  await settle();
  const asked = host.sentTo(page).filter(({ channel }) => channel === 'work-guard:check');
  // One check in all, and it is the unattended one of the lock. An interactive one would mean that
  // the language change still asked the person.
  expect(asked.map(({ values: [, mode] }) => mode)).toEqual(['unattended']);
});

it('ends every hold with its card, and gives none without one or during a lock', async () => {
  const rig = await desktopShellRig();
  const { port, gate, log } = rig;
  const workspace = await rig.showWorkspace();
  // No window stands above the workspace yet, so there is nothing that could end the hold, and it
  // is refused.
  expect(port.holdBrowserViews()).toBeNull();
  const over = rig.openOver();
  workspace.setEnabled(false);
  const release = port.holdBrowserViews();
  port.holdPageForSecretEntry(over);
  expect([gate.browserViewsHeld(), gate.secretEntryHeld()]).toEqual([true, true]);
  // Neither release function has been called: the loss of the window has to end both holds and
  // enable the workspace again.
  over.destroy();
  expect([gate.browserViewsHeld(), gate.secretEntryHeld(), workspace.isEnabled()]).toEqual([
    false,
    false,
    true,
  ]);
  // A release that comes after its hold has ended must do no harm.
  release?.();

  const next = rig.openOver();
  port.holdBrowserViews();
  rig.lock();
  expect([gate.browserViewsHeld(), next.isDestroyed()]).toEqual([false, true]);
  expect(port.holdBrowserViews(rig.openOver())).toBeNull();
  // One refusal from the call before any card was open, one from the call during the lock, in that
  // order.
  expect(log.filter(line => line.includes('hold refused'))).toEqual([
    'local-shell hold refused: LOCAL_HOLD_WITHOUT_OVER_WINDOW',
    'local-shell hold refused: LOCAL_HOLD_DURING_LOCK',
  ]);
});

it('leaves full screen for a card and returns after it', async () => {
  const rig = await desktopShellRig();
  const workspace = await rig.showWorkspace();
  workspace.setFullScreen(true);
  await rig.settle();
  const release = rig.port.holdOutOfFullScreen(rig.openOver());
  await rig.settle();
  // Settling comes first because the change of full screen is not awaited here.
  expect(workspace.isFullScreen()).toBe(false);
  release();
  await rig.settle();
  expect(workspace.isFullScreen()).toBe(true);
});
