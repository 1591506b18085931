/*
 * Builds the real windows controller over a desktop in memory, with a manual clock, and gives
 * tests short ways to drive it. A test puts in an application state with become, acts through the
 * page that holds the card, and reads back the view, the visible windows and what the application
 * was asked. The helpers let pending work settle before they return, except act and view, which
 * return the page's answer.
 */
import { pathToFileURL } from 'node:url';
import type { ApplicationState } from '../../../../src/main/local/application/application-state.ts';
import type { WindowsControllerPorts } from '../../../../src/main/local/windows/controller-ports.ts';
import type { Window } from '../../../../src/platform/windows.ts';
import {
  type LocalWindowView,
  WINDOW_CHANNEL_PREFIX,
  WINDOW_EMPTIED_CHANNEL,
  WINDOW_VIEW_CHANNEL,
  type WindowAction,
} from '../../../../src/shared/contracts/local-window-contract.ts';
import { accessSnapshot, applicationState } from '../../../support/application-state.ts';
import { testDesktop } from '../../../support/desktop.ts';
import { manualClock, settled } from '../../../support/manual-clock.ts';
import { openShellWindows } from '../../../support/shell-windows.ts';

export type CardRig = Awaited<ReturnType<typeof cardRig>>;

/** The open workspace with nothing to say. */
export const OPEN = applicationState();
export const LOCKED = applicationState({ access: accessSnapshot({ state: 'locked' }) });
export const RESULT = applicationState({ result: { kind: 'backup', ok: true, code: null } });
export const NOTICE = applicationState({ freshNotices: ['previous-device'] });
export const RESTARTING = applicationState({ supervisor: { phase: 'recovering', failure: null } });

/**
 * The controller over a host in memory:
 *
 *     const { become, act, view } = await cardRig(LOCKED);
 *     await become(OPEN);
 */
export async function cardRig(
  first: ApplicationState,
  ports: Partial<WindowsControllerPorts> & { readonly arrives?: boolean } = {},
) {
  const { desktop, host } = await testDesktop();
  const clock = manualClock();
  const { controller, maker, mainWindow, asked, ...application } = openShellWindows(
    desktop,
    first,
    { clock, ...ports },
  );
  await settled();

  // Looked up anew at each call: the window whose page has a bridge script and that has no parent,
  // which sets it apart from the card's window above the workspace.
  const shell = () =>
    desktop.windows
      .all()
      .find(({ page, parent }) => page.bridgeScript !== '' && !parent()) as Window;
  /** The window in which the card lies now. */
  const front = () => controller.overWindow() ?? shell();
  async function become(next: ApplicationState) {
    application.become(next);
    // Two turns, because one change can set off work that itself has to settle.
    await settled();
    await settled();
  }
  /** The card's page has painted that it has nothing to show. */
  async function emptied() {
    // Sent from the shell's page whichever window is in front. Without it a test stays at the
    // point where the card has not yet reported itself empty.
    host.from(shell().page).send(WINDOW_EMPTIED_CHANNEL);
    await settled();
  }
  // Uses the page in front at the moment of the call, so an action follows the card from the shell
  // to the window above and back.
  const act = (action: WindowAction, ...values: unknown[]) =>
    host.from(front().page).request(WINDOW_CHANNEL_PREFIX + action, ...values);
  return {
    desktop,
    host,
    clock,
    controller,
    mainWindow,
    asked,
    ...application,
    url: pathToFileURL(maker.shellPage).href,
    shell,
    front,
    become,
    emptied,
    // Both steps are needed: the open state leaves the card nothing to show, and the report from
    // its page completes the change.
    async openWorkspace() {
      await become(OPEN);
      await emptied();
    },
    /** The card, and which windows are on the screen. */
    shown() {
      // The order here is the order of the names in the result: ['question', 'over', 'main'] is a
      // question above a visible workspace with the shell hidden.
      const windows = {
        shell: shell(),
        over: controller.overWindow(),
        main: mainWindow.port.native(),
      };
      return [
        controller.currentView()?.screen ?? null,
        ...Object.entries(windows)
          .filter(([, window]) => window?.isVisible())
          .map(([name]) => name),
      ];
    },
    async close(window: Window | null) {
      window?.close();
      await settled();
      await settled();
    },
    act,
    /** For what takes the card's window away, so that no answer comes. */
    async press(action: WindowAction, ...values: unknown[]) {
      // Not awaited: the page that asked may be gone before the answer, and the test would then
      // hang.
      void act(action, ...values);
      await settled();
      await settled();
    },
    view: (...values: unknown[]) =>
      host
        .from(front().page)
        .request(WINDOW_VIEW_CHANNEL, ...values) as Promise<LocalWindowView | null>,
  };
}

export const QUESTION = { title: '', message: 'Stop?', detail: null, yes: 'Stop', no: 'Keep' };
/**
 * Bounds that a test can recognise again on a card that took over this place.
 */
export const PLACE = {
  bounds: { x: 70, y: 60, width: 900, height: 650 },
  fullScreen: false,
  zoomFactor: 3,
};
