/*
 * Checks what a page tells of tasks that another page left unfinished when it went: added files,
 * downloads, copies and recordings. The tests begin tasks in the other page, end that page, let
 * the played clock run on, and then read the listed tasks and the notices of the page that
 * follows. The modules for notices and questions are mocked, so a notice is read from the last
 * call of tell, and one that goes from the calls of takeBack. The test of the full disk uses the
 * same played files, but without any other page.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import '../../support/page-globals.ts';
import { playedFiles } from '../../support/played-files.ts';

/**
 * Vitest lifts vi.mock above the imports, so the factory below can only use variables that
 * vi.hoisted has made before it.
 */
const { tell, takeBack } = vi.hoisted(() => ({ tell: vi.fn(), takeBack: vi.fn() }));
vi.mock('../../../programs/pages/app/desk/notices.tsx', () => ({ tell, takeBack }));
// The question is answered with 'delete' at once, which lets removeFiles in the last test run
// through without a person.
vi.mock('../../../programs/pages/app/desk/question.tsx', () => ({ ask: async () => 'delete' }));
const { removeFiles } = await import('../../../programs/pages/app/files/file-acts.ts');
const { followBrokenOff } = await import('../../../programs/pages/app/tasks/broken-off.ts');
const { tellFullDisk } = await import('../../../programs/pages/app/files/tell-kept.ts');

// Only takeBack is cleared, because tests count its calls or expect none. The calls of tell stay
// from test to test, so it is read by its last call.
beforeEach(() => takeBack.mockClear());

/** After a page went, its last word may still come. */
const LAST_WORD_MS = 1_000;

/**
 * Follows the tasks before the other page has begun any. Nothing is really loaded or copied:
 * addresses of downloads and names of copied files both land in asked, which shows what was
 * started again.
 */
function following() {
  const { kept, clock, otherPage } = playedFiles();
  const { tasks } = kept;
  const asked: string[] = [];
  const follow = () =>
    followBrokenOff({
      files: kept,
      showFiles() {},
      download: ({ address }) => asked.push(address),
      copies: {
        isUnderWay: () => false,
        async copy(files) {
          asked.push(...files.map(({ name }) => name));
          return true;
        },
      },
    });
  follow();
  return {
    ...{ kept, clock, tasks, asked, otherPage },
    // Takes out the marks for text direction, U+200E and U+2066 to U+2069, so that names compare
    // as plain text.
    shown: () => tasks.all().map(({ name }) => name.replace(/[\u200e\u2066-\u2069]/g, '')),
    // Ends the other page after 400 ms and then waits out its last word, so 1,400 ms pass in all.
    // Whatever the other page is to leave behind must be begun before this call.
    async broken() {
      await clock.advance(400);
      otherPage.end();
      await clock.advance(LAST_WORD_MS);
    },
  };
}

it('of files that were chosen together only those are told that are missing, until they came', async () => {
  const { kept, tasks, clock, otherPage, broken, shown } = following();
  otherPage.tasks.begin('adding', ['one', 'two']);
  await clock.advance(400);
  await kept.add('one', new Blob(['1']));
  await broken();
  expect(shown()).toEqual(['two']);
  await clock.advance(100);
  // So that the page that comes after the next lock does not tell it again.
  expect(tasks.brokenOff()).toMatchObject([{ isTold: true }]);
  // Deleting 'one' after it came must not turn it into a missing file: the list is empty now, and
  // still only 'two' is told.
  await kept.remove((kept.all() ?? []).map(({ id }) => id));
  expect(kept.all()).toEqual([]);
  expect(shown()).toEqual(['two']);
  await kept.add('two', new Blob(['2']));
  expect(shown()).toEqual([]);
});

it('of a thousand files that broke off the last ones are told', async () => {
  const { kept, otherPage, tasks, broken } = following();
  await kept.add('other', new Blob(['1']));
  otherPage.tasks.begin(
    'adding',
    Array.from({ length: 1000 }, (_, at) => `Photo ${at}`),
  );
  await broken();
  // The names run from 0 to 999. If the list is shortened, it has to lose names at its beginning.
  expect(tasks.brokenOff()[0]?.names.at(-1)).toBe('Photo 999');
});

it('a download is told only where the next page hears nothing of it, and can be asked for again', async () => {
  const { kept, clock, otherPage, broken, shown, tasks, asked } = following();
  await kept.add('other', new Blob(['1']));
  otherPage.tasks.begin('download', ['goes on']);
  otherPage.tasks.begin('download', ['made by its page']);
  // Only this download has a source, so it alone gets 'Try again'. The one named 'goes on' is
  // begun in this page too, and is therefore not told as interrupted.
  otherPage.tasks.begin('download', ['gone'], { address: 'https://a.example/', partition: 'a' });
  await clock.advance(400);
  tasks.begin('download', ['goes on']);
  await broken();
  expect(shown().sort()).toEqual(['gone', 'made by its page']);
  expect(tell.mock.lastCall?.[0]).toMatch(/interrupted.*(gone.*made|made.*gone)/);
  const actsOf = () => tasks.all().map(({ acts }) => acts.map(({ name }) => name));
  // Sorting compares the joined names, so 'Remove' comes before 'Try again,Remove', whatever the
  // order of the tasks.
  expect(actsOf().sort()).toEqual([['Remove'], ['Try again', 'Remove']]);
  // When takeBack answers true, removing one task leads to a new notice for the rest. The last one
  // named both downloads, so a text without 'made by its page' must be newer.
  takeBack.mockReturnValueOnce(true);
  tasks
    .all()
    .find(({ acts }) => acts.length === 1)
    ?.acts[0]?.act();
  expect(tell.mock.lastCall?.[0]).not.toContain('made by its page');
  for (const { acts } of tasks.all()) acts[0]?.act();
  expect([shown(), asked]).toEqual([[], ['https://a.example/']]);
});

it('of a copy that a lock broke off the rest can be copied, and nothing twice', async () => {
  const { kept, clock, otherPage, broken, tasks, asked } = following();
  for (const name of ['one', 'two', 'three']) await kept.add(name, new Blob(['1']));
  const copy = otherPage.tasks.begin('copy', ['one', 'two', 'three']);
  await clock.advance(400);
  // Says what is still to come, so 'one' counts as copied and must not be asked for again.
  copy.left(['two', 'three']);
  await broken();
  const [again] = tasks.all()[0]?.acts ?? [];
  expect(again?.name).toBe('Try again');
  again?.act();
  expect(asked.sort()).toEqual(['three', 'two']);
});

it('of a download that was too large the next page says so, and offers no other try', async () => {
  const { kept, clock, otherPage, broken, tasks } = following();
  await kept.add('other', new Blob(['1']));
  const source = { address: 'https://a.example/', partition: 'a' };
  const film = otherPage.tasks.begin('download', ['Film'], source);
  await clock.advance(400);
  // Refused and stopped before its page ends. Though the download has a source, 'Remove' is then
  // its only act.
  film.refuse();
  film.stop();
  await broken();
  const tooLarge = expect.stringContaining('Too large');
  expect(tasks.all()).toMatchObject([{ words: tooLarge, acts: [{ name: 'Remove' }] }]);
  expect(tell.mock.lastCall?.[0]).toEqual(tooLarge);
});

it('a notice goes with what it tells of, though something else was told before and is still missing', async () => {
  const { kept, otherPage, broken, tasks } = following();
  await kept.add('other', new Blob(['1']));
  const begunAt = new Date(0).toISOString();
  // Already told, and begun at time zero, long before the download. It stays missing, but must not
  // hold back the notice about the download.
  otherPage.tasks.told({ id: crypto.randomUUID(), kind: 'copy', names: ['before'], begunAt });
  otherPage.tasks.begin('download', ['now']);
  await broken();
  expect(takeBack).not.toHaveBeenCalled();
  const now = tasks.all().find(({ kind }) => kind === 'download');
  now?.acts[0]?.act();
  expect(takeBack).toHaveBeenCalledWith(tell.mock.lastCall?.[0]);
});

it('names each file once where the list of files comes after the pages had gone', async () => {
  const { kept, clock, otherPage, broken } = following();
  otherPage.tasks.begin('adding', ['came']);
  otherPage.tasks.begin('adding', ['gone']);
  await broken();
  // The first file is added only after the pages went. 'came' is then found, and 'gone' must stand
  // in the notice once, though two tasks broke off.
  await kept.add('came', new Blob(['1']));
  await clock.advance(400);
  expect(tell.mock.lastCall?.[0].match(/gone/g)).toEqual(['gone']);
});

it('a recording that ended with its page is told as kept, and asks for nothing', async () => {
  const { kept, otherPage, tasks, broken, shown } = following();
  await kept.add('other', new Blob(['1']));
  otherPage.tasks.begin('recording', ['memo']).come();
  await broken();
  expect(tell.mock.lastCall?.[0]).toMatch(/memo.* is in your files/);
  expect([shown(), tasks.brokenOff()]).toEqual([[], []]);
});

it('a full disk is told wherever the person is, until there is room', async () => {
  const { kept, state, clock } = playedFiles();
  tellFullDisk(kept, () => {});
  state.isFull = true;
  // Not awaited, since the test has to go on while the disk is full.
  void kept.add('memo', new Blob(['words']));
  await expect.poll(() => tell.mock.lastCall?.[0]).toMatch(/disk is full/);
  expect(takeBack).not.toHaveBeenCalled();
  state.isFull = false;
  await clock.advance(15_000);
  expect(takeBack).toHaveBeenCalledTimes(1);
});

it('a copy that broke off is told no more once its files are deleted', async () => {
  const { kept, clock, otherPage, broken, shown } = following();
  await kept.add('Plan', new Blob(['1']));
  otherPage.tasks.begin('copy', ['Plan']);
  await broken();
  expect(shown()).toEqual(['Plan']);
  await removeFiles(kept.all() ?? [], kept);
  await clock.advance(100);
  expect(shown()).toEqual([]);
});
