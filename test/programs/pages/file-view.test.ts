/*
 * Opens a file in a played browser view and sends it the events a real view would send. `tell`
 * addresses an event to a view by its id, `orders` records what the view was told to do, and
 * `reports` collects what the file view says to its owner.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { FilePageReport } from '../../../programs/pages/app/files/file-page-reports.ts';
import { openFileView } from '../../../programs/pages/app/files/file-view.ts';
import { playedViews } from '../../support/played-views.ts';

const ID = '00000000-0000-4000-8000-000000000001';
const FILE = { id: ID, name: 'picture.svg', size: 600, keptAt: '' };

function showFile() {
  // The random id is pinned to the file's own, so the view is known to be `file.${ID}` when events
  // are told to it.
  vi.spyOn(crypto, 'randomUUID').mockReturnValue(ID);
  const { browser, ...views } = playedViews();
  const reports: FilePageReport[] = [];
  const view = openFileView({
    program: { managedBrowser: browser, display: { getZoomFactor: () => 1 } as never },
    ...{ file: FILE, from: undefined, onPress() {}, onFocus() {} },
    onReport: report => reports.push(report),
  });
  view.lay({ x: 0, y: 0, width: 100, height: 100 });
  return { ...views, view, reports };
}

test.each([
  ['cannot be shown if it never loaded', false, ['notShown']],
  ['is still printed if it had loaded', true, []],
])('a file whose page hangs during printing %s', (_, hasLoaded, expected) => {
  const { view, reports, answers, tell } = showFile();
  // An answer that never comes: printing is still under way when the page stops responding.
  answers.print = new Promise(() => {});
  const page = { url: '', title: '', canGoBack: false, canGoForward: false };
  if (hasLoaded) tell(`file.${ID}`, { type: 'ready', ...page });
  view.print();
  // The same event means two things: before `ready` the file can't be shown, after it the page is
  // taken to be busy printing.
  tell(`file.${ID}`, { type: 'responsive-state', responsive: false });
  expect(reports).toEqual(expected);
});

test.each([
  ['gets the keyboard as soon as it has loaded', false, ['focus']],
  ['leaves the keyboard to a website into which the user has clicked meanwhile', true, []],
])('a file %s', (_, isInWebsite, expected) => {
  // Leaves a `document` without a focused element behind, so the one that matches every selector
  // doesn't outlast the test.
  onTestFinished(() => void vi.stubGlobal('document', { activeElement: null }));
  vi.stubGlobal('document', { activeElement: { matches: () => true } });
  const { view, orders, tell } = showFile();
  // Focus is asked for before the page is ready, so the order has to wait, and a website focused
  // in between cancels it.
  view.focus();
  if (isInWebsite) tell('website', { type: 'focused' });
  tell(`file.${ID}`, { type: 'ready', url: '', title: '', canGoBack: false, canGoForward: false });
  expect(orders.filter(order => order === 'focus')).toEqual(expected);
});
