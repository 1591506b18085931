/*
 * Drives managed views in a real window as a person would, with mouse and keys from xdotool, and
 * looks at what the view's page, the main page around it and the played site have noticed.
 * Requests go through ask as the main page would send them, while events come back to that page
 * through its door. All tests share one main page, one site and its list of visits, so a test that
 * changes the zoom or covers the views has to undo it. Since input and pages take their time, most
 * results are polled rather than read once.
 */
import { expect, onTestFinished, test } from 'vitest';
import { safely } from '../../src/shared/guarded.ts';
import { systemClock, wait } from '../../src/shared/timers.ts';
import { realViews } from './real-views.ts';

const { site, open, ask, main, views, touched, xdotool } = await realViews();

test('a view stands where its box is, and goes on unseen while something covers it', async () => {
  const view = await open('a', site.url('/titles'));
  // The numbers expected from touched are places in this list: 0 is the main page, 1 the view.
  const pages = [main().page, view];
  expect(await touched(150, 150, ...pages)).toBe(1);
  await ask('setBounds', 'a', { x: 300, y: 250, width: 300, height: 200 });
  expect(await touched(150, 150, ...pages)).toBe(0);
  // The box now spans 300 to 600 across and 250 to 450 down, so it holds 550, 400 and no longer
  // 150, 150.
  expect(await touched(550, 400, ...pages)).toBe(1);
  await main().page.setZoom(0.5);
  // Bounds are in the main page's own pixels. At a zoom of 0.5 the same box spans 150 to 300 and
  // 125 to 225 on the window, which holds 200, 200 but not 550, 400.
  views().reapplyManagedBrowserBounds();
  expect(await touched(550, 400, ...pages)).toBe(0);
  expect(await touched(200, 200, ...pages)).toBe(1);

  await view.run(`window.changes = []; document.addEventListener('visibilitychange',
    () => changes.push(document.visibilityState))`);
  await ask('setModalOcclusion', true);
  expect(await touched(200, 200, ...pages)).toBe(0);
  await ask('setModalOcclusion', false);
  expect(await touched(200, 200, ...pages)).toBe(1);
  // Covering the view sent the clicks elsewhere without telling its page that it was hidden; only
  // setVisible does that, below.
  expect(await view.value('changes')).toEqual([]);
  await ask('setVisible', 'a', false);
  await expect.poll(() => view.value('changes')).toEqual(['hidden']);
  // The tests that follow click in the same main page and count on its normal zoom.
  main().page.setZoom(1);
});

test('what is typed goes on where the page was, once the view with the focus is covered', async () => {
  const view = await open('a', site.url('/titles'));
  // With two fields and the focus in the second, a main page that merely focused its first field
  // would fail the test.
  await main().page.run(`document.body.innerHTML = '<input id="first"><input id="second">';
    second.focus()`);
  await touched(150, 150, view);
  await ask('setModalOcclusion', true);
  xdotool('type', 'words');
  await expect.poll(() => main().page.value('second.value')).toBe('words');
  await ask('setModalOcclusion', false);
});

test("a view doesn't take the keyboard from a field that the user has just clicked", async () => {
  const view = await open('a', site.url('/titles'));
  await main().page.run(
    `document.body.innerHTML = '<input style="position: fixed; inset: 0 0 auto">'`,
  );
  await touched(20, 10, main().page);
  const refusal = await ask('focus', 'a', false, 0);
  // The refusal carries a number for the input that was newer than the 0 given. Handing that
  // number back says that this input is known, and the focus is granted if nothing has come since.
  expect(refusal).toEqual({ success: true, newerInput: expect.any(Number) });
  xdotool('type', 'words');
  await expect.poll(() => main().page.value('document.querySelector("input").value')).toBe('words');
  // Typing was input as well, so the number of the first refusal is out of date and is asked for
  // anew.
  const { newerInput } = (await ask('focus', 'a', false, 0)) as { newerInput: number };
  expect(await ask('focus', 'a', false, newerInput)).toEqual({ success: true });
  await expect.poll(() => view.value('document.hasFocus()')).toBe(true);
});

test('a key pressed inside a page is for the browser around it where the page leaves it', async () => {
  site.serve(
    '/editor',
    `<title>Editor</title><textarea autofocus></textarea><script>
      onkeydown = event => {
        if (!event.ctrlKey || event.key === 'Control') return;
        document.title += ' ' + event.key;
        if (event.key === 'f') event.preventDefault();
      };
    </script>`,
  );
  const view = await open('a', site.url('/editor'));
  await touched(150, 150, view);
  // Collects only the acts that the keys stand for; the field is there so that typing after the
  // address key has somewhere to go.
  await main().page.run(`document.body.innerHTML = '<input>';
    document.querySelector('input').focus();
    window.acts = [];
    door.on('managed-browser:event', ({ type, act }) => type === 'key' && acts.push(act))`);
  // Its own search; a reload, which it hears and leaves; the next tab, of which it never hears.
  xdotool('key', 'ctrl+f', 'ctrl+r', 'ctrl+Tab', 'alt+Left', 'ctrl+l');
  // Sorted in a copy, so the order in which the acts arrive doesn't matter. No act stands for
  // ctrl+f, because the page prevented its default.
  await expect
    .poll(() => main().page.value('[...acts].sort()'))
    .toEqual(['address', 'back', 'next-tab', 'reload']);
  // The page notes only keys with ctrl. Hence alt+Left is missing although it was told as back,
  // and ctrl+Tab is missing because the page never got it.
  expect(view.title()).toBe('Editor f r l');
  // Who goes to the address writes there.
  xdotool('type', 'words');
  await expect.poll(() => main().page.value(`document.querySelector('input').value`)).toBe('words');
  await view.run(`document.querySelector('textarea').focus()`);
  // The textarea's own focus within the page isn't enough while the main page has the keyboard;
  // the view must be given it too.
  await ask('focus', 'a');
  xdotool('type', 'more');
  await expect.poll(() => view.value(`document.querySelector('textarea').value`)).toBe('more');
});

test('an address for another program is told as it was written, and whether a click led there', async () => {
  const view = await open('a', site.url('/links'));
  await main().page.run(`window.heard = [];
    door.on('managed-browser:event', ({ type, url, byPerson }) => {
      if (type === 'external-protocol-blocked') heard.push([url, byPerson]);
    })`);
  // The link is stretched over the whole view, so that the click below can't miss it.
  await view.run(`document.body.replaceChildren(word);
    word.style = 'position: fixed; inset: 0'`);
  await touched(150, 150, view);
  const heard = () => expect.poll(() => main().page.value('heard'));
  const clicked = ['ms-word:ofe|u|https://files.example.com/notes.docx', true];
  await heard().toEqual([clicked]);
  // Set by a script without a click, so byPerson has to be false this time.
  await view.run(`location = 'http://example.com/'`);
  await heard().toEqual([clicked, ['http://example.com/', false]]);
});

test('a page waits alone for what the person answers it', async () => {
  const view = await open('a', site.url('/titles'));
  await touched(150, 150, view);
  // The timeout lets run return before the first question blocks the page. The questions are then
  // asked in order inside the array, whose text leaves undefined and null empty: an alert and a
  // confirmed question give "heard ,true".
  const asks = (...questions: readonly string[]) =>
    view.run(`setTimeout(() => {
      document.title = 'asks';
      document.title = 'heard ' + [${questions}];
    })`);
  /**
   * Pressed until it was heard, since nothing tells when a question stands before the person; but
   * seldom, lest a key that comes late answers the next one.
   */
  const answeredBy = (key: string) => {
    const press = () => {
      if (view.title() === 'asks') xdotool('key', key);
      return view.title();
    };
    return expect.poll(press, { interval: 500 });
  };
  await asks("alert('Hear')", "confirm('Yes?')");
  await expect.poll(() => view.title()).toBe('asks');
  // The main page still computes while the view's page is stuck in its alert.
  expect(await main().page.value('1 + 1')).toBe(2);
  await answeredBy('Return').toBe('heard ,true');
  await asks("confirm('No?')", "prompt('Never')");
  // The refused confirm gives false and the prompt null, which leaves nothing after the comma.
  await answeredBy('Escape').toBe('heard false,');

  // Whoever goes elsewhere leaves its question too.
  await asks("confirm('Yes?')");
  await expect.poll(() => view.title()).toBe('asks');
  await ask('navigate', 'a', site.url('/next'));
  expect(view.url()).toBe(site.url('/next'));

  // One that nobody sees hears no, and one that goes leaves nothing behind.
  await ask('setVisible', 'a', false);
  await asks("alert('Hear')", "confirm('Yes?')");
  // No key is pressed here: the alert simply returns and the confirm gives false.
  await expect.poll(() => view.title()).toBe('heard ,false');
  await ask('setVisible', 'a', true);
  await asks("confirm('Yes?')");
  await expect.poll(() => view.title()).toBe('asks');
  // Destroyed while its question is still open, after which the main page must answer as before.
  expect(await ask('destroy', 'a')).toEqual({ success: true });
  expect(await main().page.value('1 + 1')).toBe(2);
});

test('a page gets one file unasked, and the others once the person says so', async () => {
  const view = await open('a', site.url('/links'));
  // Gathers how each download ended, in order; the listener keeps this very array, so it may be
  // emptied but not replaced.
  const ends: string[] = [];
  const stopHearing = view.session.on('download', (_, file) => {
    file.on('done', how => ends.push(how));
  });
  onTestFinished(stopHearing);
  const load = (count: number) =>
    view.run(`for (let left = ${count}; left > 0; left -= 1) {
      Object.assign(document.createElement('a'), { href: '/file', download: '' }).click();
    }`);
  // xdotool prints nothing for a key, so the expression goes on to the number of ends. The key is
  // pressed again every 700 ms until enough downloads have ended.
  const answered = (key: string, count: number) =>
    expect
      .poll(() => xdotool('key', key) || ends.length, { interval: 700 })
      .toBeGreaterThanOrEqual(count);

  await touched(150, 150, view);
  await load(4);
  // Four were asked for, and one has completed without any key pressed.
  await expect.poll(() => ends).toEqual(['completed']);
  // It may have asked unseen: who presses its picture where the yes lies has not said so.
  await wait(systemClock, 600);
  await ask('setVisible', 'a', false);
  const { x, y } = main().bounds();
  // Clicks where the yes would lie while the view is hidden. The downloads cancelled below show
  // that this counted for nothing.
  xdotool('mousemove', x + 250, y + 215, 'click', 1);
  await ask('setVisible', 'a', true);
  await ask('focus', 'a', true);
  await answered('Escape', 2);
  // splice empties the list for the count of four below and hands over its old content. The first
  // end was the file that came unasked; whatever followed must be cancelled, however many there
  // are by now.
  expect(new Set(ends.splice(0).slice(1))).toEqual(new Set(['cancelled']));

  // Another that the person goes to may ask anew.
  await ask('navigate', 'a', site.url('/titles'));
  await expect.poll(() => view.title()).toBe('First');
  await load(4);
  await answered('alt+y', 4);
  expect(ends).toEqual(['completed', 'completed', 'completed', 'completed']);
});

/**
 * Return after each word sends it off, so a name and a password are answered one after the other.
 */
function type(...words: readonly string[]) {
  for (const word of words) {
    xdotool('type', word);
    xdotool('key', 'Return');
  }
}

test('a site that wants a name and password gets those that the person types above it', async () => {
  const view = await open('a', site.url('/titles'));
  await touched(150, 150, view);
  // Waits for the exact number of visits and the end of loading, since the title could otherwise
  // still be that of the page before. Visits are counted over the whole run, so an earlier test
  // that opened /private would upset these numbers.
  const answered = async (visits: number) => {
    await expect
      .poll(() => [
        site.visits.filter(visit => visit.endsWith('/private')).length,
        view.isLoading(),
      ])
      .toEqual([visits, false]);
    return view.title();
  };
  await ask('navigate', 'a', site.url('/private'));
  expect(await answered(1)).toBe('for strangers');
  await ask('reload', 'a');
  expect(await answered(2)).toBe('for strangers');
  type('dana', 'guessed');
  // Each answer brings two more visits: from 2 to 4 with the wrong password, from 4 to 6 with the
  // right one.
  expect(await answered(4)).toBe('for strangers');
  // The name stands there still.
  type('secret');
  expect(await answered(6)).toBe('private');
});

test('the question for a name and password lies above the first page of another site too', async () => {
  const view = await open('a', site.url('/titles'));
  await touched(150, 150, view);
  await ask('navigate', 'a', site.url('/private', 'members.example.org'));
  await expect.poll(() => [view.title(), view.isLoading()]).toEqual(['for strangers', false]);
  const { x, y } = main().bounds();
  // Beside its fields: the page below would take the keyboard.
  xdotool('mousemove', x + 105, y + 105, 'click', 1);
  await main().page.run(`window.acts = [];
    door.on('managed-browser:event', ({ type, act }) => type === 'key' && acts.push(act))`);
  xdotool('key', 'ctrl+r');
  // Waits until the shortcut was heard, which shows that keys get through before the name is
  // typed.
  await expect.poll(() => main().page.value('acts')).toContain('reload');
  type('dana', 'secret');
  await expect.poll(() => view.title()).toBe('private');
  await ask('navigate', 'a', site.url('/links'));
  await expect.poll(() => [view.url(), view.isLoading()]).toEqual([site.url('/links'), false]);
  // As if they had pressed Tab, its first link would wait for Enter.
  expect(await view.value('document.activeElement.tagName')).toBe('BODY');
});

test('a page that asks the person for something holds up nobody, and can go meanwhile', async () => {
  const view = await open('a', site.url('/titles'));
  await view.run(
    `document.body.innerHTML = '<input type="file" style="position: fixed; inset: 0">'`,
  );
  expect(await touched(150, 120, main().page, view)).toBe(1);
  // xdotool fails when its search finds no window, and safely turns that into an empty string.
  const dialogs = () => safely(() => xdotool('search', '--onlyvisible', '--name', '^Open'), '');
  await expect.poll(dialogs).not.toBe('');
  // As if the person had pressed once more: that brings no second dialog behind this one.
  await view.run(`Object.assign(document.createElement('input'), { type: 'file' }).click()`);
  xdotool('key', 'Escape');
  // One Escape has to clear them all: a second dialog behind the first would still be found here.
  await expect.poll(dialogs).toBe('');
  // Elsewhere: by this hand it would else be the second press of a double click.
  await touched(200, 150, main().page, view);
  await expect.poll(dialogs).not.toBe('');
  // The view goes while its dialog is open, and the main page has to go on answering.
  expect(await ask('destroy', 'a')).toEqual({ success: true });
  expect(await main().page.value('1 + 1')).toBe(2);

  const hidden = await open('b', site.url('/titles'));
  // The page asks a second after the click, which leaves time to hide the view first. So the file
  // is asked for by a page that nobody sees.
  await hidden.run(`const wanted = Object.assign(document.createElement('input'), { type: 'file' });
    addEventListener('click', () => setTimeout(() => {
      wanted.click();
      document.title = 'asked';
    }, 1000))`);
  await touched(150, 150, hidden);
  await ask('setVisible', 'b', false);
  await expect.poll(() => hidden.title()).toBe('asked');
  expect(await ask('destroy', 'b')).toEqual({ success: true });
  expect(await main().page.value('1 + 1')).toBe(2);
});

test('the messaging site fills its view, whatever it says of its looks', async () => {
  // This page works against being resized: its own sizes are marked important, and its policy
  // forbids further styles. The style stands before the policy, which binds only what comes after
  // it, so the 50 pixels do apply.
  site.serve(
    '/chats',
    `<style>#app, .app-wrapper-web { width: 50px !important; margin: 9px !important; }</style>
    <meta http-equiv="Content-Security-Policy" content="style-src 'none'">
    <div id="app"><div class="app-wrapper-web"><div class="two">chats</div></div></div>`,
  );
  const size = `document.querySelector('.two').getBoundingClientRect()`;
  const partition = 'persist:whatsapp-web';
  const view = await open('a', site.url('/chats', 'web.whatsapp.com'), { partition });
  // The inner box starts at the corner and has the view's full size, so neither the margins nor
  // the widths of 50 are left.
  expect(await view.value(size)).toMatchObject({
    x: 0,
    y: 0,
    width: 300,
    height: 200,
  });
  // The same page in the same partition but from another host keeps its 50 pixels, so it is the
  // host that decides.
  const other = await open('b', site.url('/chats'), { partition });
  expect(await other.value(size)).toMatchObject({ width: 50 });
});
