/*
 * Opens real pages in tabs and checks when a page may be left, reloaded or closed, and what stands
 * in it when it comes back. A test serves a page on the local site, opens it under a tab id, acts
 * on it by scripts, by key presses and clicks from xdotool, or by requests through ask, and then
 * polls the page, the site's visits or the store of typed text. The tests share one site, one
 * desktop and that store, so tab ids and paths are reused from test to test. A question to the
 * person is answered by pressing its key again and again until the outcome shows. Fixed waits
 * stand where something must not happen, or where the engine has to hear of a change first.
 */
import { beforeAll, expect, test } from 'vitest';
import type { Page } from '../../src/platform/pages.ts';
import { systemClock, wait } from '../../src/shared/timers.ts';
import { NO_WORDS } from './no-words.ts';
import { realViews } from './real-views.ts';

const { site, open, ask, main, touched, xdotool, desktop, windowSizes, views, typed } =
  await realViews();

// The page asks to stay whenever it is left. Its submit handler lets the first submission through
// and swaps itself for one that returns false, so a form held back by the question has to go on
// from that first submission: submitting it anew would be cancelled.
site.serve(
  '/letter',
  `<title>Letter</title><textarea rows="5" autofocus></textarea><a href="/linked">on</a>
  <form method="post"><button formaction="/sent">send</button></form>
  <script>
    onbeforeunload = event => event.preventDefault();
    // As many do, so that nobody sends a form twice.
    document.forms[0].onsubmit = () => { document.forms[0].onsubmit = () => false; };
  </script>`,
);

// The ampersand marks the letter that chooses a button together with Alt. The tests press alt+l to
// leave and alt+a to send again, so these words and those keys must change together.
beforeAll(() => {
  desktop.application.setLanguage('en', {
    ...NO_WORDS,
    ...{ stay: 'Leave?', leave: '&Leave', stayHere: '&Stay' },
    ...{ sendsAgain: 'Send again?', sendAgain: '&Again', sendNothing: '&No' },
  });
});

/** The person has written something there, which the page would keep. */
async function written(): Promise<Page> {
  // Another page comes first, so that the letter has a step to go back to. The ways back in WAYS
  // rely on it.
  const view = await open('a', site.url('/before'));
  await ask('navigate', 'a', site.url('/letter'));
  await expect.poll(() => view.title()).toBe('Letter');
  // The engine lets a page ask to stay only after the person has touched it. Without this the page
  // would be left with no question.
  await touched(150, 150, view);
  await view.run("document.querySelector('textarea').value = 'words'");
  return view;
}
/** A key that came before the question stands there too. */
const isThere = (view: Page) =>
  view.value("document.querySelector('textarea')?.value.startsWith('words') === true");
/** Seldom, since nothing tells when the question stands before the person. */
const untilAnswered = (key: string, isDone: () => unknown) =>
  expect
    .poll(async () => (await isDone()) || void xdotool('key', key), { interval: 700 })
    .toBe(true);

/**
 * Turns a script into a step that gets its page later, since the table below is built before there
 * is one.
 */
const onPage = (act: string) => (view: Page) => view.run(act);
/**
 * The last entry is the path on which the page must end. Both reloads end on the letter again, so
 * the address alone cannot show that they went through; what shows it is that the words are gone
 * from the fresh text area.
 */
const WAYS: readonly (readonly [string, (view: Page) => unknown, string])[] = [
  ['a new address', () => ask('navigate', 'a', site.url('/next')), '/next'],
  ['a reload', () => ask('reload', 'a'), '/letter'],
  ['the way back', () => ask('back', 'a'), '/before'],
  ['a link', onPage("document.querySelector('a').click()"), '/linked'],
  ['a form', onPage("document.querySelector('button').click()"), '/sent'],
  ["the page's own script", onPage("location.href = '/led'"), '/led'],
  ["the page's own reload", onPage('location.reload()'), '/letter'],
  ["the page's own way back", onPage('history.back()'), '/before'],
];

test.each(WAYS)(
  'a page that asks to stay is left by %s once the person says so',
  async (_, go, path) => {
    const view = await written();
    await go(view);
    // While the question stands, the page must not count as loading, and the words must still be
    // in it.
    await expect.poll(() => view.isLoading()).toBe(false);
    expect(await isThere(view)).toBe(true);
    // The check runs before each key press and must give exactly true. No further key is sent once
    // the words are gone, so none reaches the next page from here.
    await untilAnswered('alt+l', async () => !(await isThere(view)));
    await expect.poll(() => view.url()).toBe(site.url(path));
  },
);

test.each(['<input type="date">', '<select><option>one</option></select>'])(
  'what %s has open neither covers the question nor takes its keys',
  async field => {
    const view = await written();
    // Replacing the body removes the text area, but the handler that asks to stay belongs to the
    // window of the page and remains. The field is put between single quotes, so it may contain
    // none itself.
    await view.run(`document.body.innerHTML = '${field}'; document.body.firstChild.focus()`);
    const windows = () => windowSizes().length;
    // Two windows mean that the list or calendar of the field has opened beside the main one. The
    // key is repeated because the field may not have the keys yet at the first press.
    await expect
      .poll(() => windows() === 2 || void xdotool('key', 'alt+Down'), { interval: 700 })
      .toBe(true);
    let answer: unknown = null;
    // Not awaited, since the answer comes only after the key that is pressed further down.
    void ask('askToLeave', 'a').then(given => {
      answer = given;
    });
    // The question has to close what the field had open, which brings the count from two back to
    // one.
    await expect.poll(windows).toBe(1);
    // Nor has what the page opens meanwhile.
    await view.run('try { document.body.firstChild.showPicker(); } catch {}');
    // Return takes the button that stays, hence leaves: false.
    await untilAnswered('Return', () => answer !== null);
    expect(answer).toEqual({ success: true, leaves: false });
    // The field must be as it was before: the date still empty and the choice still on its option,
    // so Return was not taken by the field.
    expect(await view.value('document.body.firstChild.value')).toBe(
      field.startsWith('<i') ? '' : 'one',
    );
  },
);

test('a page is closed once the person lets it go, and knows nothing of it before', async () => {
  const view = await written();
  // Both handlers would change the title if the page were really being unloaded. The title is
  // compared after each answer below to show that asking alone does not run them.
  await view.run('onpagehide = onunload = () => { document.title = "gone"; }');
  // With unattended set, the answer is that the page stays, and no key is needed for it.
  expect(await ask('askToLeave', 'a', { unattended: true })).toEqual({
    success: true,
    leaves: false,
  });
  // The refusal comes first and the consent second, on the same page. Even after leaves: true the
  // page is still there, because askToLeave gives an answer and leaves the closing to its caller.
  for (const [key, leaves] of [
    ['Return', false],
    ['alt+l', true],
  ] as const) {
    let answer: unknown = null;
    void ask('askToLeave', 'a').then(given => {
      answer = given;
    });
    await untilAnswered(key, () => answer !== null);
    expect(answer).toEqual({ success: true, leaves });
    expect([await isThere(view), view.title()]).toEqual([true, 'Letter']);
  }
  // Whoever turns to something else stays.
  let leaves: boolean | null = null;
  // Stays null until there is an answer, which tells an open question from one answered with
  // false.
  void view.askToLeave().then(answer => {
    leaves = answer;
  });
  // Hides the tab and shows it again, as when the person looks at another one. It is repeated
  // because the first round may come before the question stands.
  const hidden = async () => {
    for (const visible of [false, true]) await ask('setVisible', 'a', visible);
    return leaves;
  };
  await expect.poll(hidden, { interval: 700 }).toBe(false);
  // Without its handler the page has no wish to stay, so the answer is true and no key is pressed.
  await view.run('onbeforeunload = null');
  expect(await ask('askToLeave', 'a')).toEqual({ success: true, leaves: true });
  // The window's own page must still run scripts after all these questions.
  expect(await main().page.value('1 + 1')).toBe(2);
});

const STAY_WORDS =
  'Are you sure you want to leave this page? Changes that you made may not be saved.';

// The first frame calls an ordinary confirm with the words the engine uses for its own question.
// That must neither count as a wish to stay nor be answered with yes. The second frame sets a real
// handler, and then the whole page has to stay.
test.each([
  ['asks in the words of the engine', true, `top.said = confirm('${STAY_WORDS}')`],
  ['wants to stay', false, 'onbeforeunload = event => event.preventDefault()'],
])('a frame that %s lets its page go: %s', async (_, leaves, act) => {
  site.serve('/inside', '<title>Inside</title>');
  site.serve('/framed', '<title>Framed</title><iframe src="/inside" hidden></iframe>');
  const view = await open('a', site.url('/framed'));
  await touched(150, 150, view);
  // The script is evaluated inside the frame, so onbeforeunload lands on the frame's window and
  // not on that of the page. JSON.stringify quotes it, as it contains quotes of its own.
  await view.run(`said = false; frames[0].eval(${JSON.stringify(act)})`);
  expect(await view.value('said')).toBe(false);
  expect(await ask('askToLeave', 'a', { unattended: true })).toEqual({ success: true, leaves });
});

test('whoever sends a page elsewhere has an answer, though it asks to stay and still loads', async () => {
  site.serve(
    '/slow',
    `<title>Slow</title><textarea></textarea>
    <script>onbeforeunload = event => event.preventDefault();</script>
    <script src="/endless-file"></script>`,
  );
  const view = await open('a', site.url('/before'));
  // Not awaited, because a script of this page keeps it loading. The title is enough to know that
  // the handler above that script is set.
  view.load(site.url('/slow')).catch(() => {});
  await expect.poll(() => view.title()).toBe('Slow');
  await touched(150, 150, view);
  // The caller must get a rejection and not wait for ever, and the address must still be that of
  // the page that stayed.
  await expect(view.load(site.url('/next'))).rejects.toMatchObject({ errno: -3 });
  expect(view.url()).toBe(site.url('/slow'));
  view.stop();
  await expect.poll(() => view.isLoading()).toBe(false);
  await ask('destroy', 'a');
});

test('a page that was closed comes back with its way and what was typed, but no password', async () => {
  site.serve('/form', '<title>Form</title><input><input type="password">');
  const view = await open('b', site.url('/before'));
  await ask('navigate', 'b', site.url('/form'));
  await view.run("for (const field of document.querySelectorAll('input')) field.value = 'mine'");
  // The engine hears of it a second later.
  await wait(systemClock, 1500);
  await ask('destroy', 'b');
  const again = await open('b', site.url('/form'));
  const typed = () =>
    again.value("[...document.querySelectorAll('input')].map(f => f.value).join()");
  // The two values are joined by a comma, so "mine," means that the text came back and the
  // password field is empty.
  await expect.poll(typed).toBe('mine,');
  await ask('back', 'b');
  await expect.poll(() => again.url()).toBe(site.url('/before'));

  // This time the tab is closed while it stands on the page before. Opening the same id on the
  // form then starts afresh, with an empty field and no step to go back to.
  await ask('destroy', 'b');
  const elsewhere = await open('b', site.url('/form'));
  expect([
    await elsewhere.value("document.querySelector('input').value"),
    elsewhere.canGoBack(),
  ]).toEqual(['', false]);
});

/**
 * Does what a lock does to the views. The first call is awaited because it lets what was typed be
 * stored, and that needs the pages which the second call closes.
 */
async function locked() {
  await views().beforeGoing?.();
  views().closeViews?.();
}

test('what was typed outlasts the program, but neither a password nor what a form has sent', async () => {
  // Secrets come here in several guises: a plain password, one that turns into text when clicked,
  // one masked by style alone, one known only by its autocomplete, one copied into a text field by
  // a click, and one in a form. None of them may be stored. The frame serves as a target for the
  // form later on.
  site.serve(
    '/letters',
    `<title>Letters</title><textarea></textarea>
    <input type="password"><input type="password" onclick="type = 'text'">
    <input style="-webkit-text-security: disc"><input autocomplete="current-password">
    <input type="password"><input onclick="value = previousElementSibling.value">
    <form method="post"><input name="key" type="password"><button></button></form>
    <iframe name="inside"></iframe>`,
  );
  // The text area comes first in the document and gets the words; the other fields get the secret.
  // The field that copies its neighbour is skipped when typing, since its own click fills it.
  // Clicking comes after typing, so that the field which changes its type already holds the
  // secret.
  const type = (view: Page) =>
    view.run(`{
      const [words, ...secrets] = document.querySelectorAll('textarea, input');
      words.value = 'mine';
      for (const field of secrets) {
        field.focus();
        if (!field.onclick || field.type === 'password') document.execCommand('insertText', false, 'secret');
        field.click();
      }
    }`);
  const isKept = (text: string) =>
    Object.values(typed().store).some(sealed => {
      // A stored entry is base64 around sealed text, which holds a first line and then the page's
      // state, again in base64. Only the second line is searched.
      const [, step = ''] = desktop.keyStore
        .open(Buffer.from(String(sealed), 'base64'))
        .split('\n');
      const bytes = Buffer.from(step, 'base64');
      // At any place: to look for a text by its encoding finds it at even ones alone.
      return bytes.includes(text) || bytes.includes(Buffer.from(text, 'utf16le'));
    });
  const send = (view: Page) => view.run("document.querySelector('button').click()");
  const view = await open('h', site.url('/letters'));
  await type(view);
  await send(view);
  await expect.poll(() => site.visits.at(-1)).toBe('sent to outside.example.com/letters');
  await expect.poll(() => view.isLoading()).toBe(false);
  // The tab now shows the answer to the form. What is typed into that must not be stored either,
  // so the store stays empty.
  await type(view);
  await views().beforeGoing?.();
  expect(typed().store).toEqual({});
  // Here the form sends into the frame, so the tab itself stays on its address. Even so, nothing
  // of what was sent may remain in the store.
  await ask('navigate', 'h', site.url('/letters?inside'));
  await type(view);
  await view.run("document.forms[0].target = 'inside'");
  await send(view);
  await expect.poll(() => site.visits.at(-1)).toMatch(/^sent to .*inside$/);
  await wait(systemClock, 1500);
  await views().beforeGoing?.();
  expect(typed().store).toEqual({});

  await ask('navigate', 'h', site.url('/letters?next'));
  await type(view);
  // Selects "in" of "mine", so that the selection can be told from a caret at the start or the
  // end.
  await view.run(`{
    const words = document.querySelector('textarea');
    words.focus();
    words.setSelectionRange(1, 3);
  }`);
  // All values are joined without a separator: exactly "mine" proves both that the words are back
  // and that every other field is empty.
  const comesBack = async () => {
    await locked();
    const page = await open('h', site.url('/letters?next'));
    const fields = "[...document.querySelectorAll('textarea, input')].map(f => f.value).join('')";
    await expect.poll(() => page.value(fields)).toBe('mine');
    const caret = `(({ localName, selectionStart, selectionEnd }) =>
      [localName, selectionStart, selectionEnd])(document.activeElement)`;
    await expect.poll(() => page.value(caret)).toEqual(['textarea', 1, 3]);
  };
  await comesBack();
  // Nobody has touched it since.
  await locked();
  expect([isKept('mine'), isKept('secret')]).toEqual([true, false]);
  // The window host of the next run has kept nothing itself.
  await view.session.clearStored(['caches']);
  await comesBack();
  // Closing the tab for good takes its entry out of the store, unlike a lock.
  await ask('destroy', 'h');
  expect(typed().store).toEqual({});
});

test('a page opens too where another version of the engine has kept what was typed there', async () => {
  const url = Buffer.from(site.url('/form'));
  // Four whole numbers of four bytes each, at 0, 4, 8 and 12, stand before the address; the last
  // is the length of the address in bytes. The address that follows is real, but the state as a
  // whole is not one this engine wrote.
  const head = Buffer.alloc(16);
  for (const [at, value] of [99, 1, 0, url.length].entries()) head.writeInt32BE(value, 4 * at);
  // The same layout that isKept takes apart: a first line, then the state in base64. The entry is
  // stored under the id of the tab opened next, so that opening it has to deal with this state.
  const step = desktop.keyStore.seal(`n\n${Buffer.concat([head, url]).toString('base64')}`);
  typed().set('n', Buffer.from(step).toString('base64'));
  await open('n', site.url('/form'));
  await ask('destroy', 'n');
});

/**
 * Counts forms that reached the site. Tests compare it with an earlier count, since other tests
 * send forms too.
 */
const sent = () => site.visits.filter(visit => visit.startsWith('sent to')).length;

/** Answers how often anything had been sent by then. */
async function ordered(): Promise<number> {
  // Leaves tab f open on the answer to the form, so whoever calls this has to close it.
  site.serve('/order', '<title>Order</title><form method="post" action="/thanks"><button>');
  const view = await open('f', site.url('/order'));
  await view.run("document.querySelector('button').click()");
  await expect.poll(() => view.title()).toBe('/thanks');
  return sent();
}

test.each([{}, { ignoreCache: true }])(
  'a form is sent again by a reload of its answer only once the person says so: %j',
  async how => {
    const before = await ordered();
    // The first question is refused with Escape, and the second reload has to ask again. The waits
    // give a form that is sent wrongly the time to arrive; otherwise the count would be compared
    // too early and prove nothing.
    await ask('reload', 'f', how);
    await wait(systemClock, 1000);
    xdotool('key', 'Escape');
    await ask('reload', 'f', how);
    await wait(systemClock, 1000);
    expect(sent()).toBe(before);
    await untilAnswered('alt+a', () => sent() > before);
    await ask('destroy', 'f');
  },
);

test('the answer to a form that loads itself anew sends it again only once the person says so', async () => {
  const before = await ordered();
  // The page opened last is taken to be the one with the answer, as ordered does not return it.
  const answer = desktop.pages.all().at(-1);
  await answer?.run('location.reload()');
  await wait(systemClock, 1000);
  expect(sent()).toBe(before);
  await untilAnswered('alt+a', () => sent() > before);
  // By another address nothing is sent.
  await answer?.run("history.replaceState(null, '', '/thanked'); location.reload()");
  await expect.poll(() => site.visits.at(-1)).toBe('outside.example.com/thanked');
  await ask('destroy', 'f');
});

test.each([
  ['a lock', locked],
  ['its tab was closed', () => ask('destroy', 'f')],
])('the answer to a form is there again after %s, and nothing is sent for it', async (_, close) => {
  const before = await ordered();
  await close();
  const again = await open('f', site.url('/thanks'));
  await expect.poll(() => again.title()).toBe('/thanks');
  // The last visit is still the sending of the form itself, so the answer was shown without any
  // request to the site.
  expect([sent(), site.visits.at(-1)]).toEqual([before, 'sent to outside.example.com/thanks']);
  // The same must hold when the page's process has ended and its address is asked for again.
  again.endProcess();
  await expect.poll(again.isCrashed).toBe(true);
  await ask('navigate', 'f', site.url('/thanks'));
  expect([sent(), site.visits.at(-1)]).toEqual([before, 'sent to outside.example.com/thanks']);
  await ask('back', 'f');
  await expect.poll(() => again.title()).toBe('Order');
  await ask('destroy', 'f');
});

test('a box that was ticked last of all is ticked again, also in a frame', async () => {
  const boxes =
    '<input type="checkbox"><input name="n" type="radio" checked><input name="n" type="radio">';
  site.serve('/boxes', boxes);
  site.serve('/framed-boxes', `<title>Boxes</title>${boxes}<iframe src="/boxes"></iframe>`);
  // Writes one digit for each box, first those of the page, then those of the frame. At first only
  // the first radio button is on, which gives 010. Clicking all three in order ticks the box,
  // leaves the first radio button on and then moves the choice to the second: 101.
  const ticked = (view: Page) =>
    view.value(`[document, frames[0].document].map(place =>
      [...place.querySelectorAll('input')].map(box => Number(box.checked)).join('')).join()`);
  const view = await open('d', site.url('/framed-boxes'));
  await expect.poll(() => ticked(view)).toBe('010,010');
  await view.run(`for (const place of [document, frames[0].document])
    for (const box of place.querySelectorAll('input')) box.click()`);
  // The engine hears of it a second later.
  await wait(systemClock, 1500);
  await ask('destroy', 'd');
  const again = await open('d', site.url('/framed-boxes'));
  await expect.poll(() => ticked(again)).toBe('101,101');
});

test('what was typed and ticked just before a lock is there after it, and after the next', async () => {
  site.serve('/last', '<title>Last</title><input><input type="checkbox">');
  const view = await open('e', site.url('/last'));
  await view.run(`{
    const [field, box] = document.querySelectorAll('input');
    field.value = 'mine';
    box.click();
  }`);
  // There is no wait before this lock, unlike in the tests above: the last changes have to be
  // fetched from the page at this moment.
  await locked();
  // Whoever locks again at once does not wait for the page.
  await ask('create', { id: 'e', url: site.url('/last') });
  await locked();
  const again = await open('e', site.url('/last'));
  const last = () =>
    again.value(
      "[...document.querySelectorAll('input')].map(({ value, checked }) => [value, checked])",
    );
  // "on" is the value a checkbox has when none is given, so only the second entry tells whether it
  // is ticked.
  await expect.poll(last).toEqual([
    ['mine', false],
    ['on', true],
  ]);
});

test.each([
  ['compares its fields', 'field.value !== field.defaultValue'],
  ['hears what is typed', 'isChanged'],
])('a page that %s asks to stay when it has come back with what was typed', async (_, asks) => {
  site.serve(
    '/draft',
    `<title>Draft</title><textarea></textarea><input type="checkbox">
    <script>
      const field = document.querySelector('textarea');
      let isChanged = false;
      oninput = () => { isChanged = true; };
      onbeforeunload = event => { if (${asks}) event.preventDefault(); };
    </script>`,
  );
  const leaves = () => ask('askToLeave', 'c', { unattended: true });
  const view = await open('c', site.url('/draft'));
  expect(await leaves()).toEqual({ success: true, leaves: true });
  // A value set by a script raises no input event, so isChanged stays false in this page. That it
  // is true after the return shows that the page was told of the restored text.
  await view.run("field.value = 'mine'");
  // The engine hears of it a second later.
  await wait(systemClock, 1500);
  await ask('destroy', 'c');
  const again = await open('c', site.url('/draft'));
  await expect.poll(() => again.value('field.value')).toBe('mine');
  await expect.poll(() => again.value('isChanged')).toBe(true);
  expect(await leaves()).toEqual({ success: true, leaves: false });
  // As once it is sent.
  await again.run("field.value = ''; isChanged = false");
  expect(await leaves()).toEqual({ success: true, leaves: true });
  // A new address is no other way out.
  await again.run("field.value = 'mine'; isChanged = true");
  await ask('navigate', 'c', site.url('/next'));
  expect(again.url()).toBe(site.url('/draft'));
  await untilAnswered('alt+l', () => again.url() === site.url('/next'));
  await ask('destroy', 'c');
});

test.each([
  ['box', '<input type="checkbox">', 'field.click()'],
  ['choice', '<select><option>one<option>two</select>', 'field.value = "two"; field.click()'],
])(
  'a page that comes back with no more than a changed %s asks to stay too',
  async (name, field, change) => {
    site.serve(
      `/${name}`,
      `${field}<script>
      const field = document.querySelector('input, select');
      field.oninput = () => { onbeforeunload = event => event.preventDefault(); };
    </script>`,
    );
    const view = await open('g', site.url(`/${name}`));
    await view.run(change);
    await locked();
    const again = await open('g', site.url(`/${name}`));
    // The handler is set only when the field hears an input event, so its presence shows that the
    // returned page was told of the change. The question is asked only after that.
    await expect.poll(() => again.value('onbeforeunload !== null')).toBe(true);
    const leaves = await ask('askToLeave', 'g', { unattended: true });
    expect(leaves).toEqual({ success: true, leaves: false });
    await ask('destroy', 'g');
  },
);

test.each(["location.href = '/trap'", "location.replace('/trap')", 'history.back()'])(
  'a page that goes by itself, again and again, leads nobody elsewhere: %s',
  async act => {
    const view = await written();
    // Fifty tries a second, so the page's own moves fall before, during and after the person's
    // answer. The tab must still end where the person wanted to go.
    await view.run(`setInterval(() => { ${act}; }, 20)`);
    await ask('navigate', 'a', site.url('/redirect?to=/next'));
    await untilAnswered('alt+l', async () => !(await isThere(view)));
    await expect.poll(() => view.url()).toBe(site.url('/next'));
  },
);

test('a page that comes late does not ask what the one before it has asked until then', async () => {
  const view = await written();
  await view.run('setInterval(() => location.reload(), 40)');
  await ask('navigate', 'a', site.url('/late', 'other.example.com'));
  // The question is answered as soon as the site has been asked for the new page, while the old
  // one still stands there and goes on reloading itself.
  await untilAnswered('alt+l', () => site.visits.at(-1) === 'other.example.com/late');
  // After that the engine would let the page go again.
  await touched(150, 150, view);
  await expect.poll(() => view.title(), { timeout: 15_000 }).toBe('Late');
  // Nothing presses a key here: a question left over from the old page would hold the tab back and
  // fail the next line.
  await ask('navigate', 'a', site.url('/next'));
  expect(view.url()).toBe(site.url('/next'));
});

test('a link that is clicked in a page which the person leaves asks once more, and leads on', async () => {
  const view = await written();
  await ask('navigate', 'a', site.url('/silent'));
  await untilAnswered('alt+l', () => site.visits.at(-1) === 'outside.example.com/silent');
  // Stretches the link over the whole page, so that the click below hits it wherever the text
  // stood.
  await view.run("document.querySelector('a').style = 'position: fixed; inset: 0'");
  const { x, y } = main().bounds();
  xdotool('mousemove', x + 150, y + 150, 'click', 1);
  await untilAnswered('alt+l', () => view.url() === site.url('/linked'));
});

test('while a person waits for the next page, only what they click leads elsewhere', async () => {
  site.serve(
    '/restless',
    `<title>Restless</title><a href="/linked" style="display: block; height: 40px">on</a>
    <button onclick="location.href = '/led'" style="width: 200px; height: 40px">on</button>`,
  );
  const view = await open('a', site.url('/before'));
  const click = (y: number) => {
    const { x, y: top } = main().bounds();
    xdotool('mousemove', x + 150, top + y, 'click', 1);
  };
  // The heights must match the layout of the page: the link and the button are 40 pixels high
  // each, and the clicks lie 45 apart. The touch at 250 lies below both, so it counts as a touch
  // but follows nothing.
  for (const [y, path] of [
    [125, '/linked'],
    [170, '/led'],
  ] as const) {
    await ask('navigate', 'a', site.url('/restless'));
    await touched(150, 250, view);
    await view.run("setInterval(() => { location.href = '/trap'; }, 300)");
    void view.load(site.url('/silent')).catch(() => {});
    await expect.poll(() => site.visits.at(-1)).toBe('outside.example.com/silent');
    await touched(150, 250, view);
    // Long enough for about three tries of the page, at 300, 600 and 900 milliseconds, none of
    // which may lead away.
    await wait(systemClock, 1000);
    expect(view.title()).toBe('Restless');
    click(y);
    await expect.poll(() => view.url()).toBe(site.url(path));
  }
  // Where their way leads to no page, this one may go again.
  await ask('navigate', 'a', site.url('/restless'));
  await touched(150, 250, view);
  await view.load(site.url('/file')).catch(() => {});
  await view.run("setInterval(() => { location.href = '/trap'; }, 300)");
  await expect.poll(() => view.url()).toBe(site.url('/trap'));
});

test.each([
  ['reloaded', () => ask('reload', 'a'), '/two'],
  ['sent elsewhere', () => ask('navigate', 'a', site.url('/three')), '/three'],
  ['sent back', () => ask('back', 'a'), '/one'],
] as const)(
  'a page that hangs says so once it is %s, and goes the next time',
  async (_, go, path) => {
    const view = await open('a', site.url('/one'));
    await ask('navigate', 'a', site.url('/two'));
    await main().page.run(`window.told = [];
    door.on('managed-browser:event', event => { told.push(event.responsive); })`);
    // The loop starts in a timer, so that it does not run within the script itself. The promise
    // may be rejected when the page is replaced, hence the empty catch. The mark on the window
    // tells the old document from a new one.
    view.run('window.isOld = true; setTimeout(() => { while (true); })').catch(() => {});
    go();
    await expect.poll(() => main().page.value('told')).toContain(false);
    // What is run in between is lost: for a moment an empty document stands there.
    const isLoaded = new Promise(resolve => view.on('did-finish-load', () => resolve(true)));
    go();
    expect(await isLoaded).toBe(true);
    expect([view.url(), view.title()]).toEqual([site.url(path), path]);
    // A missing mark arrives as null, which proves a fresh document even where the address is the
    // same, as after the reload.
    expect(await view.value('[window.isOld, document.visibilityState]')).toEqual([null, 'visible']);
    await touched(150, 150, view);
  },
);

test.each([
  ['hangs', () => ask('reload', 'd')],
  ['has fallen', () => ask('navigate', 'd', site.url('/draft'))],
])('a page that %s is loaded anew with what was typed in it', async (state, again) => {
  // Its worker keeps the process a moment longer than the page does.
  site.serve(
    '/draft',
    `<textarea></textarea><script>
      let isHeard = false;
      oninput = () => { isHeard = true; };
      const { serviceWorker } = navigator;
      serviceWorker.register('/worker.js').then(() => serviceWorker.ready).then(() => {
        document.title = 'Draft';
      });
    </script>`,
  );
  const view = await open('d', site.url('/before'));
  await ask('navigate', 'd', site.url('/draft'));
  // The title is set only once the worker is ready, so the process is ended or blocked with the
  // worker already in it.
  await expect.poll(() => view.title()).toBe('Draft');
  await view.run("document.querySelector('textarea').value = 'mine'");
  const typed = () => view.value("[document.querySelector('textarea').value, isHeard]");
  // The second round shows that text which was itself restored survives once more.
  for (const _ of [1, 2]) {
    // The engine hears of it a second later.
    await wait(systemClock, 1500);
    if (state === 'hangs') {
      // A hanging page takes two tries: the first only brings out that it hangs, the second loads
      // it anew. A fallen one is loaded by the single try below.
      const hears = new Promise(resolve => view.on('unresponsive', () => resolve(true)));
      view.run('setTimeout(() => { while (true); })').catch(() => {});
      again();
      await hears;
    } else {
      view.endProcess();
      await expect.poll(view.isCrashed).toBe(true);
    }
    // What is asked in between is lost.
    const isLoaded = new Promise(resolve => view.on('did-finish-load', () => resolve(true)));
    again();
    await isLoaded;
    await expect.poll(typed).toEqual(['mine', true]);
  }
  expect(view.isCrashed()).toBe(false);
  // One step back reaches the page before, so loading anew has added no steps.
  await ask('back', 'd');
  await expect.poll(() => view.url()).toBe(site.url('/before'));
  await ask('destroy', 'd');
});

test('a page that waits for what the person answers can still ask to stay', async () => {
  const view = await written();
  // The title is set just before the alert, which blocks the page's scripts, and so tells when it
  // is about to stand there.
  await view.run("setTimeout(() => { document.title = 'asks'; alert('Read'); })");
  await expect.poll(() => view.title()).toBe('asks');
  expect(await view.askToLeave({ unattended: true })).toBe(false);
});

test('a page that hangs keeps what was written in it when the person stops on the way elsewhere', async () => {
  const view = await open('a', site.url('/one'));
  await main().page.run(`window.told = [];
    door.on('managed-browser:event', event => { told.push(event.responsive); })`);
  // The loop ends by itself after six seconds, unlike those above, so the page can answer again.
  // The words live only in the window's memory: had the page been loaded anew, they would be gone.
  const hang = 'for (const end = Date.now() + 6000; Date.now() < end; );';
  await view.run(`window.words = 'written'; setTimeout(() => { ${hang} })`);
  void ask('navigate', 'a', site.url('/silent'));
  await expect.poll(() => main().page.value('told')).toContain(false);
  await ask('stop', 'a');
  await expect.poll(() => main().page.value('told')).toContain(true);
  expect(await view.value('window.words')).toBe('written');
});
