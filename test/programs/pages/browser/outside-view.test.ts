/*
 * Drives the view of a single web page against a played program. The tests call the view as the
 * browser would, send it events as the program would, and then compare page(), which holds
 * address, title, loading, failure and notice, with the orders that went out. Some effects come
 * only after a promise has settled, so those tests wait a turn or poll. A failure is kept apart
 * from the page that stands behind it, which is why many tests first let a page arrive and then
 * let another address fail.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { openOutsideView } from '../../../../programs/pages/app/browser/page/outside-view.ts';
import { arrived, playedViews } from '../../../support/played-views.ts';

const BOX = { x: 0, y: 0, width: 100, height: 100 };
const FOCUSED = { type: 'focused' } as const;
const loading = { type: 'loading', url: '', canGoBack: false, canGoForward: false } as const;

/**
 * Makes a view with the id 'one' and wakes it, so 'create' is the first order in each test. Events
 * sent through tell reach this view; a test that needs a second view passes its own views and
 * tells them under another id.
 */
function opened(
  address = '',
  zoom = () => 1,
  openOutside = async (_: string) => true,
  views = playedViews(),
) {
  const tab = { id: 'one', kind: 'page', address, partition: '', title: '' } as const;
  const view = openOutsideView({
    ...{ browser: views.browser, tab, place: null, zoom, makeRoom: async () => false },
    ...{ openOutside, show() {} },
  });
  // Not awaited: 'create' goes out at once, and the tests act on a view that may still be on its
  // way.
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
  // Three calls of lay give three setBounds but a single setZoom, so the zoom is not sent again
  // with each new box.
  expect(orders).toEqual(['create', 'setBounds', 'setZoom', 'setBounds', 'setBounds']);
});

it('gives a page the keyboard once it can be seen, and its own size', async () => {
  const { view, orders } = opened('https://a/', () => 2);
  // The view has no box yet, so the wish for the keyboard is only remembered. The order follows
  // after lay.
  view.focus();
  expect(orders).toEqual(['create']);
  view.lay(BOX);
  // Starts from 2, the size of the page around it: up to 2.2 and 2.5, down to 2.2. 'normal' leads
  // back to 2 and not to 1.
  expect([view.resize(1), view.resize(1), view.resize(-1), view.resize('normal')]).toEqual([
    ...[2.2, 2.5, 2.2, 2],
  ]);
  await Promise.resolve();
  expect(orders.filter(order => order !== 'setZoom')).toEqual(['create', 'setBounds', 'focus']);
  // The wheel may have enlarged it since.
  orders.length = 0;
  view.resize('normal');
  expect(orders).toEqual(['setZoom']);
});

it.each([
  ['a field', () => vi.stubGlobal('document', { activeElement: { matches: () => true } })],
  ['another view', (tell: ReturnType<typeof playedViews>['tell']) => tell('two', FOCUSED)],
])('leaves the keyboard to %s that the user has clicked before the page is visible', (_, click) => {
  // Puts back a document without an active element even if the test fails; otherwise the field
  // that matches everything would stay for later tests.
  onTestFinished(() => void vi.stubGlobal('document', { activeElement: null }));
  const views = playedViews();
  const { view, orders } = opened('https://a/', undefined, undefined, views);
  view.focus();
  // The click has to fall between focus and lay, since it is meant to cancel a wish that is still
  // waiting.
  click(views.tell);
  view.lay(BOX);
  expect(orders).toEqual(['create', 'setBounds']);
});

it('a page that another window has sent loads no more', () => {
  const { view, tell } = opened('https://a/');
  expect(view.page().isLoading).toBe(true);
  tell({ ...arrived('https://a/'), type: 'ready' } as Parameters<typeof tell>[0]);
  expect(view.page().isLoading).toBe(false);
});

it('removes characters from the title of a page that would show it in reverse', () => {
  const { view, tell } = opened('https://a/');
  tell({ type: 'title', url: 'https://a/', title: 'Your\u202e bank\u200f' });
  // U+202E forces the text after it to run from right to left, so it is removed. U+200F is a mere
  // mark of direction and stays.
  expect(view.page().title).toBe('Your bank\u200f');
});

it('names the address that failed, tries that again, and goes back to the page that stands behind', async () => {
  const { view, tell, orders } = opened('https://a/');
  tell(arrived('https://a/'));
  view.go('b');
  const onItsWay = { address: 'https://a/', failure: null, isLoading: true };
  // Until the new page arrives, the address remains that of the page that still stands.
  expect(view.page()).toMatchObject(onItsWay);
  const why = { errorDescription: '', phase: 'runtime', filterDecision: 'allowed' } as const;
  // The loading events carry the address of the page that stands, and only the failure names b.
  // The end of loading that comes last must not wipe out the failure.
  tell({ ...loading, loading: true, url: 'https://a/' });
  tell({ type: 'failed', url: 'https://b/', ...why });
  tell({ ...loading, loading: false, url: 'https://a/' });
  await Promise.resolve();
  expect(view.page()).toMatchObject({
    ...{ address: 'https://b/', failure: 'failed', isLoading: false },
  });
  view.reload();
  // The program still stands at a, so trying b again needs 'navigate'; a plain reload would load
  // a.
  expect(orders.at(-1)).toBe('navigate');
  expect(view.page()).toMatchObject(onItsWay);
  tell({ type: 'failed', url: 'https://b/', ...why });
  view.back();
  expect(view.page()).toMatchObject({ address: 'https://a/', failure: null });
  // The view never left a, so going back only drops the failure. An order to go back would lead to
  // the page before a.
  expect(orders).not.toContain('back');
});

it('says what failed also when the page behind it changes its own address', () => {
  const { view, tell } = opened('https://a/');
  tell(arrived('https://a/'));
  // The constant broken is declared further down. That works because the tests run only after the
  // whole module has been evaluated.
  tell({ ...broken, errorCode: -111, filterDecision: 'allowed', url: 'https://b/' });
  // This arrival changes where back() leads, but not the failure that is shown.
  tell(arrived('https://a/next'));
  expect(view.page()).toMatchObject({ address: 'https://b/', failure: 'failed' });
  view.back();
  expect(view.page()).toMatchObject({ address: 'https://a/next', failure: null });
});

it('a page that sleeps on its way wakes where it was sent, without the name of the one before', () => {
  const { view, tell, live } = opened('https://a/');
  tell(arrived('https://a/', 'A'));
  view.go('https://b/');
  view.sleep();
  // b has not arrived, so the title 'A' would be wrong beside its address.
  expect(view.page()).toMatchObject({ address: 'https://b/', title: '' });
  void view.wake();
  expect(live()).toEqual(['https://b/']);
});

it('an address that the person stopped leaves nothing loading', async () => {
  const { view, tell } = opened('https://a/');
  tell(arrived('https://a/'));
  view.go('https://b/');
  tell({ ...loading, loading: false });
  const now = { address: 'https://a/', failure: null, isLoading: false };
  await expect.poll(view.page).toMatchObject(now);
});

const refusal = { type: 'failed', errorCode: -2, errorDescription: '' } as const;
const broken = { type: 'failed', errorDescription: '', phase: 'runtime' } as const;

// The error code alone does not decide: -20 is 'blocked' or 'deceptive' depending on
// filterDecision, and with -2 it is securityError that tells 'deceptive' from 'untrusted'.
it.each([
  ['failed', { ...broken, errorCode: -111, filterDecision: 'allowed' }],
  ['blocked', { ...broken, errorCode: -20, filterDecision: 'blocked' }],
  ['deceptive', { ...broken, errorCode: -20, filterDecision: 'allowed' }],
  ['deceptive', { ...refusal, securityError: 'security' }],
  ['untrusted', { ...refusal, securityError: 'certificate' }],
] as const)('says of a page that it is %s, whatever is told of it after that', (failure, event) => {
  const { view, tell } = opened('https://a/');
  tell({ ...event, url: 'https://b/' });
  // A second failure for the same address, with another code, must not replace the first reason.
  tell({ ...broken, errorCode: -202, filterDecision: 'allowed', url: 'https://b/' });
  expect(view.page()).toMatchObject({ address: 'https://b/', failure, isLoading: false });
});

it('asks for no address without encryption, nor for one of another program', () => {
  const { view, orders, tell } = opened('http://a/');
  expect(view.page()).toMatchObject({ failure: 'unencrypted', isLoading: false });
  view.go('ftp://a/');
  expect(view.page()).toMatchObject({ failure: 'foreign', isLoading: false });
  expect(orders).toEqual(['create']);
  view.go('https://a/');
  // An https page that ends at an http address: the same event gives 'blocked' in the table above,
  // but here the missing encryption is the reason that counts.
  tell({ ...broken, errorCode: -20, filterDecision: 'blocked', url: 'http://a/' });
  expect(view.page()).toMatchObject({ failure: 'unencrypted' });
});

it('says what a site is not given here, where the person waits for it', () => {
  const { view, tell } = opened('https://a/');
  const refused = { type: 'permission-denied', status: 'denied', url: 'https://a/' } as const;
  tell({ ...refused, permission: 'geolocation' });
  // Missed, yet without a notice: isMissed is needed for one, but does not bring one for every
  // permission.
  tell({ ...refused, permission: 'pointer-lock', isMissed: true });
  expect(view.page().notice).toBeNull();
  tell({ ...refused, permission: 'media', isMissed: true });
  expect(view.page().notice).toEqual({ is: 'noCamera' });
  tell({ ...refused, permission: 'display-capture', isMissed: true });
  expect(view.page().notice).toEqual({ is: 'noScreen' });
  tell({ ...loading, loading: true });
  expect(view.page().notice).toBeNull();
});

it('tells of a link that led nowhere, unless nobody waits for it or a program took it', async () => {
  // Collects each address that is offered to other programs. Only mailto is taken there, so the
  // other links must end in a notice.
  const taken: string[] = [];
  const { view, tell } = opened('https://a/', undefined, async address => {
    taken.push(address);
    return address.startsWith('mailto:');
  });
  const blocked = { type: 'external-protocol-blocked', action: 'blocked', signal: 'protocol' };
  const link = (url: string, { byPerson = true, detail = '' } = {}) => {
    const reason = `${url.split(':')[0]}:`;
    tell({ ...blocked, url, reason, byPerson, detail } as Parameters<typeof tell>[0]);
  };
  link('http://b/', { byPerson: false });
  // 'attach' is cut out, so that a link cannot name a file to send along. The other parameters
  // keep their spelling and encoding, and where none is left the question mark goes too.
  link('mailto:dana@b?attach=/a&Subject=what?&subject=b%26c');
  link('mailto:dana@b?attach=/a');
  await Promise.resolve();
  expect(view.page().notice).toBeNull();
  for (const [url, is, detail] of [
    ['tel:123', 'phoneLink'],
    ['http://b/', 'unencryptedLink'],
    ['ms-word:x', 'documentLink'],
    ['ms-excel:x', 'unopenedLink', 'no-program'],
    ['zoommtg:x', 'otherLink'],
  ] as const) {
    link(url, { detail });
    await expect.poll(() => view.page().notice).toEqual({ is, url });
  }
  // Of the five links in the loop only tel was offered outside. The http link and the three others
  // get their notice without being offered.
  expect(taken).toEqual([
    ...['mailto:dana@b?Subject=what?&subject=b%26c', 'mailto:dana@b', 'tel:123'],
  ]);
});

it('leads to a page that has blanks in its name', () => {
  expect(opened('https://a/').view.go('b.org/my page?by=noa levi')).toBe(true);
});

// A slash does not make an address, and neither does an @, though a URL could carry a user name
// before it. What was typed is handed back and the page stays as it was.
it.each(['two words', 'and/or words', 'דאשראץקסשצפךק', 'noa@example.org'])(
  'keeps what was typed when it is no address, and the page too',
  typed => {
    const { view, tell } = opened('https://a/');
    tell(arrived('https://a/'));
    expect(view.go(typed)).toBe(false);
    expect(view.page()).toMatchObject({
      ...{ typed, address: 'https://a/', failure: null, notice: { is: 'noAddress' } },
    });
  },
);
