import { pathToFileURL } from 'node:url';
import { beforeEach, expect, it, vi } from 'vitest';
import { LEAVE } from '../../../src/main/work-guard/leave.ts';
import type { Window } from '../../../src/platform/windows.ts';
import { LOCAL_ORIGIN } from '../../../src/shared/contracts/local-constants.ts';
import { mainWindowRig } from './rig.ts';

beforeEach(() => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
});

async function recovering(ports?: Parameters<typeof mainWindowRig>[0]) {
  const rig = await mainWindowRig(ports);
  const window = await rig.open();
  const { id: page } = window.page;
  const loads = () => rig.host.asked('page.load').slice(1);
  return {
    ...{ ...rig, window, page },
    /** What was loaded after the workspace had come for the first time. */
    loaded: () => loads().map(({ url }) => (url.startsWith('file:') ? 'offline' : 'workspace')),
    lastLoad: () => new URL(loads().at(-1)?.url ?? 'none:'),
    async lose(reason: 'crashed' | 'clean-exit' = 'crashed') {
      rig.host.fire('page.gone', { page, reason, code: 9 });
      await rig.settle();
    },
  };
}

it('comes back when its process is lost, but not again and again', async () => {
  const { clock, maker, loaded, lastLoad, lose } = await recovering();
  await lose('clean-exit');
  expect(loaded()).toEqual([]);
  for (let time = 0; time < 4; time += 1) await lose();
  expect(loaded()).toEqual(['workspace', 'workspace', 'workspace', 'offline']);
  expect(lastLoad().searchParams.has('byHand')).toBe(true);
  expect(maker.isMainWindowReady()).toBe(false);
  await clock.advance(60_000);
  await lose();
  expect([loaded().at(-1), maker.isMainWindowReady()]).toEqual(['workspace', true]);
});

it('is loaded anew when it does not answer for long', async () => {
  const { host, clock, page, loaded } = await recovering();
  const responds = (responsive: boolean) => host.fire('page.responsive', { page, responsive });
  responds(false);
  await clock.advance(7999);
  responds(true);
  await clock.advance(60_000);
  expect(loaded()).toEqual([]);
  responds(false);
  await clock.advance(8000);
  expect(loaded()).toEqual(['workspace']);
});

it('makes room for a page that waits for the workspace, and comes back from there', async () => {
  const { desktop, host, page, window, maker, loaded, lastLoad, settle } = await recovering();
  const url = `${LOCAL_ORIGIN}/desktop`;
  host.fire('page.failed', { page, code: -3, url });
  expect(loaded()).toEqual([]);
  host.fire('page.failed', { page, code: -102, url });
  await settle();
  expect(loaded()).toEqual(['offline']);
  expect([...lastLoad().searchParams]).toEqual([
    ['appName', 'Kelvora'],
    ['appUrl', url],
  ]);
  expect(maker.isMainWindowReady()).toBe(false);

  const file = pathToFileURL(`${desktop.application.resources}/offline.html`).href;
  host.fire('page.failed', { page, code: -6, url: file });
  await settle();
  expect(loaded()).toEqual(['offline']);

  // The page's own way back would lack what lets the main side in.
  const asked = { page: window.page.id, url, mainFrame: true, redirectedFrom: null };
  expect(host.question('page.navigate', asked)).toBe(false);
  await settle();
  expect([loaded(), maker.isMainWindowReady()]).toEqual([['offline', 'workspace'], true]);
});

it('stays lost rather than take an open document with it', async () => {
  const protection = {
    hasOpenManagedEditors: () => true,
    askToCloseManagedEditors: async () => null,
    blockManagedEditorHostReload: vi.fn((_host: Window) => true),
    preserveManagedEditorsBeforeRecovery: vi.fn((_host: Window) => false),
    endsUnasked: () => false,
    registerManagedEditorHostProtection() {},
  };
  const { host, page, maker, loaded, lose, settle } = await recovering({
    editorProtection: protection,
  });
  await lose();
  host.fire('page.failed', { page, code: -102, url: LOCAL_ORIGIN });
  maker.reload(LEAVE);
  await settle();
  expect(loaded()).toEqual([]);
  protection.preserveManagedEditorsBeforeRecovery.mockReturnValue(true);
  protection.blockManagedEditorHostReload.mockReturnValue(false);
  await lose();
  expect(loaded()).toEqual(['workspace']);
});
