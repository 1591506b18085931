/*
 * Checks how a page's wish to share a screen becomes a picker in the workspace's page, and how the
 * person's choice travels back. `ask` fires the host's event, the code under test looks up the
 * shareable screens and sends the workspace's page a request, `resolve` answers it, and the
 * function that `ask` returned reads what the host was told. The host knows a question by its
 * request number, the workspace's page by a requestId, so `shownId` makes sense only after an
 * `ask` that opened a picker.
 */
import { expect, it, vi } from 'vitest';
import { registerDisplayMediaPicker } from '../../../../src/main/devices/media/display-media-picker.ts';
import type { Page } from '../../../../src/platform/pages.ts';
import { LOCAL_ORIGIN } from '../../../../src/shared/contracts/local-constants.ts';
import { fieldsOf } from '../../../../src/shared/strict-read.ts';
import { allSettled, manualClock } from '../../../support/manual-clock.ts';
import { pageGround } from '../../../support/page-ground.ts';

const MEETING = 'https://teams.microsoft.com';
const SCREEN = { id: 'screen:1', label: 'A screen', picture: 'AAAA' };

async function rig({ platform }: { readonly platform?: NodeJS.Platform } = {}) {
  const clock = manualClock();
  // Spreading an undefined platform adds no key at all, so `pageGround` is not handed a platform
  // that is there but undefined.
  const made = await pageGround({ clock, ...(platform && { platform }) });
  const { ground, host, desktop, main } = made;
  const occluded = vi.fn<(is: boolean) => void>();
  const picker = registerDisplayMediaPicker(ground, {
    views: { setManagedBrowserViewsOccluded: occluded },
  });
  host.reply('page.shareable', () => [SCREEN]);
  // This session and the meeting's own grant whatever is asked, so a refusal that a test sees does
  // not come from these two handlers.
  ground.pageSession.setPermissionHandler(() => true);
  const session = desktop.sessions.fromPartition('persist:m365');
  session.setPermissionHandler(() => true);
  const meeting = desktop.views.create({ session }).page;
  await meeting.load(`${MEETING}/call`);
  let request = 0;
  return {
    ...{ ...made, clock, picker, occluded, meeting, main },
    /** Answers what the page was told; undefined: it still waits. */
    async ask(page: Page, { origin = MEETING, gesture = true, sound = false } = {}) {
      request += 1;
      // Keeps this call's number, because `request` moves on: after a second `ask` it is 2, while
      // the function returned by the first must still look for 1.
      const own = request;
      host.fire('page.wants-screen', { page: page.id, request: own, origin, gesture, sound });
      await allSettled();
      // A function rather than a value, so that a test can read the same question before and after
      // the person answers. It searches the host's record anew at each call.
      return () => host.asked('page.share-screen').find(({ request }) => request === own);
    },
    /** What the workspace's page was told about its picker, oldest first. */
    pickers: () =>
      made
        .told()
        .filter(({ channel }) => channel.startsWith('display-media-picker:'))
        .map(({ channel, values: [told] }) => ({ is: channel.split(':')[1], told })),
    // Takes the newest request message, so with two pickers one after the other it gives the id of
    // the later one.
    shownId() {
      const shown = made.told().findLast(({ channel }) => channel.endsWith('picker:request'));
      return fieldsOf(shown?.values[0]).requestId;
    },
    resolve: (...values: readonly unknown[]) =>
      made.page.request('display-media-picker:resolve', ...values),
  };
}

it('shares with a meeting what the person picks, and with nobody before', async () => {
  const { ask, meeting, pickers, shownId, resolve, occluded } = await rig();
  const answer = await ask(meeting);
  expect(answer()).toBeUndefined();
  const id = shownId();
  // Behind the prefix stand 36 hex digits and hyphens, the length of a UUID in its text form.
  expect(id).toMatch(/^display-media-[0-9a-f-]{36}$/);
  expect(pickers()).toEqual([
    {
      is: 'request',
      told: {
        requestId: id,
        sources: [
          { id: 'screen:1', name: 'A screen', thumbnailDataUrl: 'data:image/png;base64,AAAA' },
        ],
        audioRequested: false,
        systemAudioAvailable: false,
        purpose: 'screen_share',
      },
    },
  ]);
  // A wrong id is turned down without ending the picker: the meeting still waits afterwards, and
  // the right id is accepted next.
  expect(await resolve('display-media-other', 'screen:1')).toEqual({ accepted: false });
  expect(answer()).toBeUndefined();
  expect(await resolve(id, 'screen:1')).toEqual({ accepted: true });
  await allSettled();
  expect(answer()).toMatchObject({ screen: 'screen:1', sound: false });
  expect(pickers().at(-1)).toEqual({ is: 'closed', told: id });
  // The browser views are covered once when the picker opens and uncovered once when it closes. A
  // missing second call would leave them covered.
  expect(occluded.mock.calls).toEqual([[true], [false]]);
  // An id serves for one accepted answer; the same words a second time are refused.
  expect(await resolve(id, 'screen:1')).toEqual({ accepted: false });
});

// The last column says whether the answer was accepted, not whether anything is shared. Null is a
// proper answer that means cancelling, so it is accepted. The other three are refused and yet end
// the request: the page is told null instead of being left to wait.
it.each([
  ['the person cancels', [null], true],
  ['a screen that nobody listed', ['screen:2'], false],
  ['an option in a wrong form', ['screen:1', { includeSystemAudio: 'yes' }], false],
  ['an unknown option', ['screen:1', { all: true }], false],
])('shares nothing: %s', async (_, words, accepted) => {
  const { ask, meeting, shownId, resolve } = await rig();
  const answer = await ask(meeting);
  expect(await resolve(shownId(), ...words)).toEqual({ accepted });
  await allSettled();
  expect(answer()).toMatchObject({ screen: null });
});

// The columns after the platform are: the page asked for sound, the person allowed it, sound is
// shared. One missing condition drops the sound, but the screen is still shared in all four rows.
it.each([
  ['asked, supported and wanted', 'win32', true, true, true],
  ['not wanted by the person', 'win32', true, false, false],
  ['not asked by the page', 'win32', false, true, false],
  ['not supported', 'linux', true, true, false],
] as const)(
  "shares the computer's sound only then: %s",
  async (_, platform, sound, given, shared) => {
    const { ask, meeting, shownId, resolve } = await rig({ platform });
    const answer = await ask(meeting, { sound });
    await resolve(shownId(), 'screen:1', { includeSystemAudio: given });
    await allSettled();
    expect(answer()).toMatchObject({ screen: 'screen:1', sound: shared });
  },
);

it('asks nobody for a page that may not share', async () => {
  const { ask, meeting, main, desktop, ground, pickers } = await rig();
  const { pageSession: session } = ground;
  // This window has the workspace page's own session and a local address, so its refusal shows
  // that these two are not enough to be let in.
  const panel = desktop.windows.create({ width: 9, height: 9, page: { session } }).page;
  await panel.load(`${LOCAL_ORIGIN}/panel`);
  const refused = [
    await ask(meeting, { gesture: false }),
    await ask(meeting, { origin: 'https://frame.example' }),
    await ask(panel, { origin: LOCAL_ORIGIN }),
  ];
  // The first address has the right host without encryption; the second merely contains the host's
  // name inside another domain. The origin given equals the page's address, so a mismatch between
  // the two is not what refuses them.
  for (const url of ['http://teams.microsoft.com', 'https://notteams.microsoft.com.example']) {
    await meeting.load(url);
    refused.push(await ask(meeting, { origin: url }));
  }
  // A request that still waits would give undefined here, not null, so this also proves that each
  // of the five was answered.
  expect(refused.map(answer => answer()?.screen)).toEqual(refused.map(() => null));
  expect(pickers()).toEqual([]);
  // The same local origin that was refused for the panel opens a picker when the workspace's own
  // page asks, under another purpose.
  await ask(main.page, { origin: LOCAL_ORIGIN });
  expect(pickers()).toMatchObject([{ told: { purpose: 'teams_audio_capture' } }]);
});

type Rig = Awaited<ReturnType<typeof rig>>;
// Each row is one way to lose a waiting picker. All must leave the same state: the meeting is told
// null, the views are uncovered and the old id is dead.
it.each<[string, (rig: Rig) => unknown]>([
  ['nobody answers', ({ clock }) => clock.advance(60_000)],
  ['the page goes elsewhere', ({ meeting }) => meeting.load(`${MEETING}/other`)],
  [
    'the page ends',
    ({ host, meeting }) => host.fire('page.gone', { page: meeting.id, reason: 'crashed', code: 1 }),
  ],
  ['the picker itself goes', ({ main }) => main.page.load(LOCAL_ORIGIN)],
  ['the workspace is covered or locks', ({ picker }) => picker.refuseWaiting?.()],
  ['the program ends', ({ picker }) => picker.dispose?.()],
  ['another page asks', ({ ask, main }) => ask(main.page, { origin: LOCAL_ORIGIN })],
])('a picker ends when %s', async (_, happen) => {
  const made = await rig();
  const answer = await made.ask(made.meeting);
  const id = made.shownId();
  await happen(made);
  await allSettled();
  expect(answer()).toMatchObject({ screen: null });
  // Looks at the second call alone, because in the row where another page asks, a new picker may
  // cover the views again after the old one has let them go.
  expect(made.occluded.mock.calls[1]).toEqual([false]);
  expect(await made.resolve(id, 'screen:1')).toEqual({ accepted: false });
});

it('shows no picker for a request that ended while the screens were looked up', async () => {
  const { ask, meeting, host, picker, pickers } = await rig();
  let list = () => {};
  // Holds the lookup open: `list` becomes the function that delivers the screens, so the test
  // decides when they arrive.
  host.reply('page.shareable', () => new Promise(resolve => (list = () => resolve([SCREEN]))));
  const answer = await ask(meeting);
  // The order matters: the request is refused first and the screens come afterwards. The late list
  // must not open a picker for a question that already has its answer.
  picker.refuseWaiting?.();
  list();
  await allSettled();
  expect([answer()?.screen, pickers()]).toEqual([null, []]);
});
