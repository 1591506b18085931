/*
 * Tests the card that is on screen while the program starts, before the regular shell windows
 * exist. It answers requests from its page, pushes a new view whenever a step or the language
 * changes, and lets the start wait for the first drawing within a limit. At the end the start
 * either hands the living window over to the shell windows or closes the card. The order matters
 * in the handover: the card gives up its channels first, then openShellWindows picks the window
 * up.
 */
import { expect, it } from 'vitest';
import {
  createLocalStartWindow,
  type StartWindowPorts,
} from '../../../../src/main/local/windows/local-start-window.ts';
import { createShellWindowMaker } from '../../../../src/main/local/windows/shell-window-maker.ts';
import { createMainWindowLook } from '../../../../src/main/main-window/main-window-look.ts';
import {
  WINDOW_CHANNEL_PREFIX,
  WINDOW_VIEW_CHANNEL,
} from '../../../../src/shared/contracts/local-window-contract.ts';
import type { InterfaceLanguage } from '../../../../src/shared/interface-language.ts';
import { applicationState } from '../../../support/application-state.ts';
import { testDesktop } from '../../../support/desktop.ts';
import { manualClock, settled } from '../../../support/manual-clock.ts';
import { testPageDesktop } from '../../../support/page-desktop.ts';
import { openShellWindows } from '../../../support/shell-windows.ts';
import { SHIPPED_LAYOUT } from '../../../support/shipped.ts';

/**
 * Builds a card on a manual clock and opens it. Values in more override the defaults, and language
 * and closes live in this closure, so a test sees what the card's callbacks changed.
 */
async function startCard(more: Partial<StartWindowPorts> = {}) {
  const { desktop, host } = await testDesktop();
  const clock = manualClock();
  const { pageDesktop } = testPageDesktop(desktop);
  const log: string[] = [];
  let language: InterfaceLanguage = 'en';
  let closes = 0;
  const card = createLocalStartWindow({
    maker: createShellWindowMaker({
      desktop,
      config: { development: false, layout: SHIPPED_LAYOUT },
      look: createMainWindowLook(pageDesktop),
    }),
    channels: desktop.channels,
    language: () => language,
    chooseLanguage(chosen) {
      language = chosen;
    },
    firstStart: true,
    startedAtMs: clock.now() - 5000,
    hidden: false,
    onCloseByPerson() {
      closes += 1;
    },
    log: line => log.push(line),
    clock,
    ...more,
  });
  card.open();
  await settled();
  const [window] = desktop.windows.all();
  if (!window) throw new Error('no card');
  const ask = (name: string, ...values: unknown[]) =>
    host.from(window.page).request(WINDOW_CHANNEL_PREFIX + name, ...values);
  // The newest view pushed to the page, as opposed to ask('view'), which is the page fetching it.
  const sent = () => host.sentTo(window.page).at(-1)?.values[0];
  return { desktop, host, clock, card, window, ask, sent, log, closes: () => closes };
}

it('shows what the start does, in the language that the person chooses', async () => {
  const { card, clock, host, window, ask, sent } = await startCard();
  expect(window.isVisible()).toBe(true);
  let isDrawn = false;
  void card.drawn().then(() => {
    isDrawn = true;
  });
  // More done than there is in total is cut down to the total: 9 of 4 is shown as 4 of 4.
  card.setStep('files', { done: 9, total: 4 });
  const start = { step: 'files', progress: { done: 4, total: 4 }, firstStart: true };
  expect(await ask('view')).toMatchObject({
    screen: 'starting',
    language: 'en',
    actions: ['chooseLanguage'],
    start: { ...start, elapsedMs: 5000 },
  });
  // The page has fetched its view by now, so drawn() is fulfilled without any time passing.
  await clock.advance(0);
  expect(isDrawn).toBe(true);
  expect(await ask('chooseLanguage', 'he')).toEqual({ accepted: true });
  expect(sent()).toMatchObject({ language: 'he', start });
  // Language codes are matched exactly, and a surplus argument spoils a request that would
  // otherwise be good.
  expect(await ask('chooseLanguage', 'HE')).toEqual({ accepted: false });
  expect(await ask('chooseLanguage', 'he', 1)).toEqual({ accepted: false });
  // A frame inside the page gets no view, even though the page around it is the card's own.
  const frame = host.from(window.page, { top: false });
  expect(await frame.request(WINDOW_VIEW_CHANNEL)).toBeNull();

  card.showProgramUpdate();
  expect(sent()).toMatchObject({ screen: 'updating', step: 'installing-program' });
});

it('asks once to close the program, however the person says it', async () => {
  const { ask, window, closes } = await startCard();
  expect(await ask('quit', 'now')).toEqual({ accepted: false });
  expect(await ask('quit')).toEqual({ accepted: true });
  // A repeated request is still accepted, but together with the window's own close it leads to a
  // single onCloseByPerson.
  expect(await ask('quit')).toEqual({ accepted: true });
  window.close();
  await settled();
  await settled();
  expect([closes(), window.isDestroyed()]).toEqual([1, true]);
});

it('makes the start wait for a page that does not come, but not for long', async () => {
  const { card, clock } = await startCard();
  let isDrawn = false;
  void card.drawn().then(() => {
    isDrawn = true;
  });
  // The page asks for nothing in this test, so drawn() has to give up by itself at 1500 ms and let
  // the start go on.
  await clock.advance(1499);
  expect(isDrawn).toBe(false);
  await clock.advance(1);
  expect(isDrawn).toBe(true);
});

it('comes up only when asked for, in a start with the computer', async () => {
  const { card, window } = await startCard({ hidden: true });
  // The clock stands still here, so a hidden card must not hold up the start for a drawing that
  // nobody sees.
  await card.drawn();
  expect(window.isVisible()).toBe(false);
  card.forward();
  expect(window.isVisible()).toBe(true);
});

it('hands its window over without a new load and without a new focus', async () => {
  const { card, desktop, host, window } = await startCard();
  // Loads, window actions and the number of windows: if all three stay equal, the handover neither
  // reloaded nor focused nor opened anything.
  const counts = () => [
    host.asked('page.load').length,
    host.asked('window.do').length,
    desktop.windows.all().length,
  ];
  const before = counts();
  card.releaseChannels();
  const starting = applicationState({ phase: 'starting', access: null });
  const { become } = openShellWindows(desktop, starting, { earlyShellWindow: card.handOver });
  await settled();
  expect(counts()).toEqual(before);
  // A late step from the start must do no harm after the handover, and a second handOver yields
  // null because the window has been given away already.
  card.setStep('files');
  expect(card.handOver()).toBeNull();
  become(applicationState({ phase: 'starting', access: null, language: 'ar' }));
  await settled();
  expect(host.sentTo(window.page).at(-1)?.values[0]).toMatchObject({ language: 'ar' });
});

it('is hidden, not destroyed, when the start fails', async () => {
  const { card, window, host } = await startCard();
  card.close();
  expect([window.isVisible(), window.isDestroyed()]).toEqual([false, false]);
  // The window outlives close(), but nothing answers its page any more, so the request is rejected
  // rather than given an empty view.
  await expect(host.from(window.page).request(WINDOW_VIEW_CHANNEL)).rejects.toThrow();
});
