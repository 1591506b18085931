import { expect, it } from 'vitest';
import { openOutsideView } from '../../../programs/pages/app/browser/outside-view.ts';
import { arrived, playedViews } from '../../support/played-views.ts';

const BOX = { x: 0, y: 0, width: 100, height: 100 };
const loading = { type: 'loading', url: '', canGoBack: false, canGoForward: false } as const;

function opened(address = '', zoom = () => 1) {
  const views = playedViews();
  const tab = { id: 'one', kind: 'page', address, partition: '', title: '' } as const;
  const view = openOutsideView({
    ...{ browser: views.browser, tab, place: null, zoom, makeRoom: () => false },
  });
  void view.wake();
  const tell = (event: Parameters<typeof views.tell>[1]) => views.tell('one', event);
  return { ...views, view, tell };
}

it('is as large as the page around it', () => {
  let size = 1;
  const { view, orders } = opened('', () => size);
  view.lay(BOX);
  size = 1.5;
  view.lay({ ...BOX, width: 60 });
  view.lay({ ...BOX, width: 50 });
  expect(orders).toEqual(['create', 'setBounds', 'setZoom', 'setBounds', 'setBounds']);
});

it('names the address that failed, and goes back to the page that stands behind', async () => {
  const { view, tell, orders } = opened('https://a/');
  tell(arrived('https://a/'));
  view.go('b');
  expect(view.page()).toMatchObject({ address: 'https://b/', isLoading: true });
  const why = { errorDescription: '', phase: 'runtime', filterDecision: 'allowed' } as const;
  tell({ ...loading, loading: true, url: 'https://a/' });
  tell({ type: 'failed', url: 'https://b/', ...why });
  tell({ ...loading, loading: false, url: 'https://a/' });
  await Promise.resolve();
  expect(view.page()).toMatchObject({
    ...{ address: 'https://b/', failure: 'failed', isLoading: false },
  });
  view.back();
  expect(view.page()).toMatchObject({ address: 'https://a/', failure: null });
  expect(orders).not.toContain('back');
});

it.each([
  ['was not even tried', { success: false, error: 'Invalid navigation' }, 'http://b/', 'refused'],
  ['the person stopped', { success: true }, 'https://a/', null],
])('an address that %s leaves nothing loading', async (_, answer, address, failure) => {
  const { view, tell, answers } = opened('https://a/');
  tell(arrived('https://a/'));
  answers.navigate = answer;
  view.go('http://b/');
  tell({ ...loading, loading: false });
  await expect.poll(view.page).toMatchObject({ address, failure, isLoading: false });
});

it('keeps what was typed when it is no address, and the page too', () => {
  const { view, tell } = opened('https://a/');
  tell(arrived('https://a/'));
  expect(view.go('two words')).toBe(false);
  expect(view.page()).toMatchObject({
    ...{ typed: 'two words', address: 'https://a/', failure: null, notice: { is: 'noAddress' } },
  });
});
