import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { describe, expect, it, vi } from 'vitest';
import type { ApplicationState } from '../../../../src/main/local/application/application-state.ts';
import {
  createWindowsController,
  type WindowsControllerOptions,
} from '../../../../src/main/local/windows/windows-controller.ts';
import type { Window } from '../../../../src/platform/windows.ts';
import {
  type LocalWindowView,
  WINDOW_CHANNEL_PREFIX,
  WINDOW_EMPTIED_CHANNEL,
  WINDOW_KEY_SHOWN_CHANNEL,
  WINDOW_VIEW_CHANNEL,
  type WindowAction,
} from '../../../../src/shared/contracts/local-window-contract.ts';
import { accessSnapshot, applicationState, REMOVAL } from '../../../support/application-state.ts';
import { askedApplication } from '../../../support/asked-application.ts';
import { testDesktop } from '../../../support/desktop.ts';
import { manualClock, settled } from '../../../support/manual-clock.ts';
import { testPageDesktop } from '../../../support/page-desktop.ts';
import { SHIPPED_LAYOUT } from '../../../support/shipped.ts';

const access = (state: ApplicationState['access'] & object) => applicationState({ access: state });
const LOCKED = access(accessSnapshot({ state: 'locked' }));
const FIRST_RUN = access(accessSnapshot({ state: 'first-run' }));
const OPEN = applicationState();
const KEY = 'ABCD-EFGH-JKMN-PQRS-TUVW-XYZ2-3456-789A';
const WITH_KEY = applicationState({ recoveryKey: KEY });
const removal = (step: 'proof' | 'word') =>
  applicationState({
    access: accessSnapshot({ state: 'locked' }),
    removal: { step, proof: 'pin', error: null, busy: false, keychain: false },
  });
const COMPUTER = '0b0ff6a1-2c1e-4d7f-9d0a-6f4f4a1d2b3c';

/** The controller over a host in memory, with an application that only notes what it is asked. */
async function rig(first: ApplicationState, more: Partial<WindowsControllerOptions> = {}) {
  const { desktop, host } = await testDesktop();
  const clock = manualClock();
  const { application, gate, asked, become, lock } = askedApplication(first);
  const { pageDesktop, pageSession } = testPageDesktop(desktop, { gate });
  const controller = createWindowsController({
    application,
    gate,
    desktop,
    pageDesktop,
    config: {
      development: false,
      layout: SHIPPED_LAYOUT,
    },
    pageSession,
    clock,
    log: () => {},
    ...more,
  });
  await settled();

  const url = pathToFileURL(join(SHIPPED_LAYOUT.windowsDirectory, 'local-window.html')).href;
  const windows = () => desktop.windows.all();
  const shell = () => windows().find(({ page }) => page.bridgeScript !== '') as Window;
  const workspace = () => windows().find(({ page }) => page.bridgeScript === '');
  return {
    controller,
    host,
    asked,
    url,
    clock,
    shell,
    workspace,
    async become(next: ApplicationState) {
      become(next);
      await settled();
      await settled();
    },
    lock,
    /** The card's page has painted that it has nothing to show. */
    async emptied() {
      host.from(shell().page).send(WINDOW_EMPTIED_CHANNEL);
      await settled();
    },
    act: (action: WindowAction, ...values: unknown[]) =>
      host.from(shell().page).request(WINDOW_CHANNEL_PREFIX + action, ...values),
    view: (...values: unknown[]) =>
      host
        .from(shell().page)
        .request(WINDOW_VIEW_CHANNEL, ...values) as Promise<LocalWindowView | null>,
  };
}

describe('the actions of the person', () => {
  it.each<[WindowAction, ApplicationState, unknown[], boolean]>([
    ['unlock', LOCKED, ['123456'], true],
    ['unlock', LOCKED, [''], false],
    ['unlock', LOCKED, ['x'.repeat(257)], false],
    ['unlock', LOCKED, ['1', '2'], false],
    ['unlock', LOCKED, [123456], false],
    ['lockNow', LOCKED, [], false],
    ['quit', LOCKED, [], true],
    ['quit', LOCKED, ['now'], false],
    ['chooseLanguage', LOCKED, ['ar'], true],
    ['chooseLanguage', LOCKED, ['AR'], false],
    ['signIn', FIRST_RUN, [], true],
    ['signIn', FIRST_RUN, ['google'], false],
    ['acknowledgeRecoveryKey', WITH_KEY, [], false],
    ['openAccountScreen', LOCKED, ['account'], false],
    ['uncover', LOCKED, ['123456'], false],
  ])('%s', async (action, state, values, accepted) => {
    const { act, asked } = await rig(state);
    expect(await act(action, ...values)).toEqual({ accepted });
    expect(asked).toEqual(accepted ? [[action, ...values]] : []);
  });

  const ways = ['google', 'email'] as const;
  const flow = (step: 'choose' | 'way-back') =>
    applicationState({
      access: accessSnapshot({ state: 'first-run' }),
      signInFlow: {
        ways,
        lastWay: null,
        step,
        way: null,
        waitSeconds: null,
        heldUntilMs: null,
        computers: [
          {
            deviceId: COMPUTER,
            name: 'Old',
            platform: 'windows',
            createdAt: '2025-01-01T00:00:00.000Z',
            lastSeenAt: '2025-01-01T00:00:00.000Z',
            removable: true,
          },
        ],
        chosen: null,
        refusal: null,
      },
    });
  const documents = (reading: boolean) =>
    applicationState({
      access: accessSnapshot({ state: 'first-run' }),
      documents: {
        mode: 'first',
        declined: false,
        draftMark: null,
        adultAge: 18,
        adultAgeBlank: null,
        versions: { terms: '1', privacy: '1' },
        reading: reading
          ? {
              kind: 'terms',
              version: '1',
              language: 'en',
              fallback: false,
              blocks: [],
              links: ['https://a.example'],
            }
          : null,
      },
    });
  it.each<[WindowAction, ApplicationState, unknown[], boolean]>([
    ['signIn', flow('choose'), ['google', 'CODE'], true],
    ['signIn', flow('choose'), ['email', 'CODE'], false],
    ['signIn', flow('choose'), ['google', ''], false],
    ['pickWayBackComputer', flow('way-back'), [COMPUTER], true],
    ['pickWayBackComputer', flow('way-back'), ['x'], false],
    ['pickWayBackComputer', flow('choose'), [COMPUTER], false],
    ['acceptDocuments', documents(false), [{ adult: true, accepted: true }], true],
    ['acceptDocuments', documents(false), [{ adult: true, accepted: false }], false],
    ['acceptDocuments', documents(false), [{ adult: true, accepted: true, more: 1 }], false],
    ['acceptDocuments', documents(false), [[true, true]], false],
    ['acceptDocuments', documents(true), [{ adult: true, accepted: true }], false],
    ['openDocumentLink', documents(true), [0], true],
    ['openDocumentLink', documents(true), [1.5], false],
    ['openDocumentLink', documents(true), ['0'], false],
    ['removeWorkspace', removal('word'), ['delete'], true],
    ['removeWorkspace', removal('word'), ['x'.repeat(65)], false],
    ['removeWorkspace', removal('proof'), ['delete'], false],
  ])('%s only on its card and with its arguments', async (action, state, values, accepted) => {
    const { act, asked } = await rig(state);
    expect(await act(action, ...values)).toEqual({ accepted });
    expect(asked).toEqual(accepted ? [[action, ...values]] : []);
  });

  it('proves for a removal only what the card asks for', async () => {
    const { act, asked } = await rig(removal('proof'));
    expect(await act('confirmRecoveryKeyProof', 'key')).toEqual({ accepted: false });
    expect(await act('confirmPin', '123456')).toEqual({ accepted: true });
    expect(asked).toEqual([['confirmRemovalPin', '123456']]);
  });

  it('hears only the top frame of its own page at its own address', async () => {
    const { host, shell, url, asked } = await rig(LOCKED);
    const strangers = [{ top: false }, { url: `${url}?x` }, { url: `${url}#x` }, { url: 'data:,' }];
    for (const frame of strangers) {
      const bridge = host.from(shell().page, frame);
      expect(await bridge.request(`${WINDOW_CHANNEL_PREFIX}quit`)).toEqual({ accepted: false });
      expect(await bridge.request(WINDOW_VIEW_CHANNEL)).toBeNull();
    }
    expect(asked).toEqual([]);
  });
});

it('gives the recovery key only to a page that is protected and has painted', async () => {
  const { act, view, host, shell, asked } = await rig(WITH_KEY);
  const page = shell().page;
  const first = await view();
  if (first?.screen !== 'recovery-key') throw new Error('no key');
  expect(first).not.toHaveProperty('recoveryKey');
  expect(JSON.stringify(host.sentTo(page))).not.toContain(KEY);
  expect(host.order().indexOf('window.set')).toBeLessThan(host.order().indexOf('page.say'));

  const token = first.keyPending;
  expect(await view(Number(token) - 1)).not.toHaveProperty('recoveryKey');
  expect(await view(token)).toMatchObject({ recoveryKey: KEY, keyToken: token });
  expect(await act('acknowledgeRecoveryKey')).toEqual({ accepted: false });
  const drawn = await host.from(page).request(WINDOW_KEY_SHOWN_CHANNEL, token);
  expect(drawn).toMatchObject({ keyConfirmable: true });
  expect(await act('acknowledgeRecoveryKey')).toEqual({ accepted: true });
  expect(asked).toEqual([['acknowledgeRecoveryKey']]);
});

describe('the windows', () => {
  it('opens the workspace at each unlock and takes it away at each lock', async () => {
    const { become, lock, emptied, shell, workspace } = await rig(LOCKED);
    expect([shell().isVisible(), workspace()]).toEqual([true, undefined]);

    await become(OPEN);
    await emptied();
    const first = workspace();
    expect(first?.page.url()).toBe('https://workspace.kelvora.internal/desktop');
    expect([shell().isVisible(), first?.isVisible()]).toEqual([false, true]);

    lock();
    expect(first?.isDestroyed()).toBe(true);
    expect(shell().isVisible()).toBe(true);
    await become(LOCKED);
    expect(workspace()).toBeUndefined();
    await become(OPEN);
    expect(workspace()?.id).not.toBe(first?.id);
  });

  it('makes no window for the workspace from the first instant of a lock', async () => {
    const { controller, become, lock, shell, workspace } = await rig(LOCKED);
    const news = applicationState({ firstRunNotices: ['signed-out'] });
    await become(OPEN);
    void controller.beforeLock();
    await become(news);
    expect([workspace()?.isVisible(), shell().isVisible()]).toEqual([false, true]);
    lock();
    await become(news);
    expect([workspace(), shell().isVisible()]).toEqual([undefined, true]);
  });

  it('empties the card before its window hides, for which a lock does not wait', async () => {
    const { become, lock, emptied, host, clock, shell } = await rig(LOCKED);
    await become(OPEN);
    expect(host.sentTo(shell().page).at(-1)?.values).toEqual([null]);
    expect(shell().isVisible()).toBe(true);
    lock();
    await emptied();
    await clock.advance(10_000);
    expect(shell().isVisible()).toBe(true);

    await become(LOCKED);
    await become(OPEN);
    await clock.advance(10_000);
    expect(shell().isVisible()).toBe(false);
  });

  it('hides the workspace a moment before a lock, so that its page keeps what was typed', async () => {
    const { controller, become, clock, shell, workspace } = await rig(LOCKED);
    await become(OPEN);
    let left = false;
    void controller.beforeLock().then(() => {
      left = true;
    });
    expect([workspace()?.isVisible(), shell().isVisible()]).toEqual([false, true]);
    await clock.advance(299);
    expect(left).toBe(false);
    await clock.advance(1);
    expect([left, workspace()?.isDestroyed()]).toEqual([true, false]);
  });

  it.each(['a backup', 'a quit'])(
    'gives the page the same time when %s has hidden it',
    async by => {
      const { controller, become, clock, workspace } = await rig(LOCKED);
      await become(OPEN);
      if (by === 'a quit') controller.releaseForQuit();
      else await become(applicationState({ operation: { kind: 'backup', step: 'checking' } }));
      const window = workspace();
      const closed = controller.closePageWindows();
      await clock.advance(299);
      expect([window?.isVisible(), window?.isDestroyed()]).toEqual([false, false]);
      await clock.advance(1);
      await closed;
      expect(window?.isDestroyed()).toBe(true);
    },
  );

  it('brings no window up while the program quits, unless the quit is called off', async () => {
    const { controller, become, shell, workspace } = await rig(LOCKED);
    await become(OPEN);
    const shown = () => [shell(), workspace()].map(window => window?.isVisible() ?? null);
    controller.releaseForQuit();
    shell().destroy();
    await become(applicationState({ freshNotices: ['previous-device'] }));
    expect(shown()).toEqual([null, false]);
    controller.holdAfterCancelledQuit();
    await settled();
    expect(shown()).toEqual([true, true]);
  });

  it('shows a card in the place of a page that failed, and loads the page again', async () => {
    const { become, act, view, emptied, host, shell, workspace } = await rig(LOCKED);
    await become(OPEN);
    await emptied();
    workspace()?.setBounds({ x: 700, width: 900 });
    const page = workspace()?.page.id ?? 0;
    host.fire('page.gone', { page, reason: 'crashed', code: 1 });
    expect((await view())?.screen).toBe('page-unavailable');
    expect([shell().isVisible(), workspace()?.isVisible()]).toEqual([true, false]);
    expect(shell().bounds()).toMatchObject({ x: 700, width: 900 });
    shell().setBounds({ x: 30 });
    expect(await act('retry')).toEqual({ accepted: true });
    await vi.waitFor(() => expect(workspace()?.isVisible()).toBe(true));
    expect(workspace()?.bounds()).toEqual(shell().bounds());
    await emptied();
    expect(shell().isVisible()).toBe(false);
  });

  it('keeps a card above the workspace that comes up behind it', async () => {
    const { become, act, view, host, shell, workspace } = await rig(LOCKED);
    await become(applicationState({ result: { kind: 'backup', ok: true, code: null } }));
    await vi.waitFor(() => expect(workspace()?.isVisible()).toBe(true));
    const focused = host.asked('window.do').filter(({ action }) => action === 'focus');
    expect(focused.at(-1)?.window).toBe(shell().id);
    expect(shell().parent()).toBe(workspace());
    expect(await view()).toMatchObject({ screen: 'result', over: true });
    expect(await act('quit')).toEqual({ accepted: false });
  });

  it('tells of a page that never loads', async () => {
    const { become, view, host, clock } = await rig(LOCKED);
    host.reply('page.load', () => null);
    await become(OPEN);
    expect((await view())?.screen).toBe('opening-workspace');
    await clock.advance(120_000);
    expect((await view())?.screen).toBe('page-unavailable');
  });

  it('takes the focus for a new card, not for the same one drawn again', async () => {
    const { become, host } = await rig(LOCKED);
    const focused = () => host.asked('window.do').filter(({ action }) => action === 'focus').length;
    const operation = { kind: 'backup', step: 'files', total: 9 } as const;
    await become(applicationState({ operation: { ...operation, done: 1 } }));
    const before = focused();
    await become(applicationState({ operation: { ...operation, done: 2 } }));
    expect(focused()).toBe(before);
    await become(LOCKED);
    expect(focused()).toBe(before + 1);
  });

  it('stays out of sight when started with the computer, until somebody asks for it', async () => {
    const { controller, shell } = await rig(LOCKED, { startHidden: true });
    expect(shell().isVisible()).toBe(false);
    controller.bringToFront();
    expect(shell().isVisible()).toBe(true);
  });

  it('lets a card above the workspace go only as Escape does', async () => {
    const { become, shell, workspace, asked } = await rig(LOCKED);
    await become(OPEN);
    const close = async () => {
      shell().close();
      await settled();
      await settled();
      return asked;
    };
    await become(applicationState({ supervisor: { phase: 'recovering', failure: null } }));
    expect(shell().parent()).toBe(workspace());
    expect(await close()).toEqual([]);
    await become(applicationState({ removal: { ...REMOVAL, busy: true } }));
    expect(await close()).toEqual([]);
    await become(applicationState({ removal: REMOVAL }));
    expect(await close()).toEqual([['cancelRemoval']]);
  });

  it.each<[string, ApplicationState, unknown[][]]>([
    ['a locked workspace', LOCKED, [['quit']]],
    [
      'a result',
      applicationState({ result: { kind: 'backup', ok: true, code: null } }),
      [['dismissResult']],
    ],
    ['a removal that is still asked about', removal('proof'), [['cancelRemoval']]],
    [
      'a removal',
      applicationState({
        removal: { step: 'removing', proof: 'pin', error: null, busy: true, keychain: false },
      }),
      [],
    ],
  ])('takes the close of %s as the person means it', async (_, state, expected) => {
    const { controller, shell, asked } = await rig(state);
    const window = shell();
    window.close();
    await settled();
    await settled();
    expect([window.isDestroyed(), asked]).toEqual([false, expected]);
    controller.releaseForQuit();
    window.close();
    await settled();
    await settled();
    expect(window.isDestroyed()).toBe(true);
  });
});
