/*
 * Plays a person at the shell window, with real keys and mouse moves, and checks what its cards
 * show and ask for. `showWindow` opens the window for a state, `read` evaluates script in its
 * page, `become` puts another state in place, and `asked` gathers what the cards request, as a
 * name with its arguments. Keys from `xdotool` go to whichever window has the keyboard, so tests
 * wait for `hasFocus` before they first type.
 */
import { expect, onTestFinished, test } from 'vitest';
import type { ApplicationState } from '../../src/main/local/application/application-state.ts';
import { sentenceFor } from '../../src/shared/texts/sentence-for.ts';
import { accessSnapshot, applicationState } from '../support/application-state.ts';
import { openShellWindows } from '../support/shell-windows.ts';
import { keyboardIn } from './page-acts.ts';
import { realDesktop } from './real-desktop.ts';

const { desktop, xdotool } = realDesktop();

const locked = accessSnapshot({ state: 'locked' });

function showWindow(state: ApplicationState) {
  const { controller, asked, become } = openShellWindows(desktop, state);
  onTestFinished(controller.dispose);
  // The window just opened is taken to be the last in the list. Without one, `read` and `hasFocus`
  // give undefined and the expectations fail.
  const window = desktop.windows.all().at(-1);
  const read = (script: string) => window?.page.value(script);
  const hasFocus = async (where?: string) => window && keyboardIn(window, where);
  return { asked, become, window, read, hasFocus };
}

test('a person opens the workspace and confirms the recovery key in Hebrew', async () => {
  const { asked, become, read, hasFocus } = showWindow(
    applicationState({ language: 'he', access: locked }),
  );
  // Both halves are needed: an input can be the active element of a document while another window
  // has the keyboard.
  const focused = `document.activeElement.matches('input') && document.hasFocus()`;
  await hasFocus(focused);
  expect(await read('[document.dir, document.querySelector("h1").textContent]')).toEqual([
    'rtl',
    'Kelvora נעולה',
  ]);

  // A click on the words of the card or beside it leaves the keyboard in the field.
  const heading = await read(`(({ x, y }) => [screenX + x + 9, screenY + y + 9])(
    document.querySelector('h1').getBoundingClientRect())`);
  // Both places are in screen coordinates, as `mousemove` takes them: one 9 pixels inside the
  // heading's corner, one fixed beside the card.
  for (const place of [heading as [number, number], [300, 600]]) {
    xdotool('mousemove', ...place, 'click', 1);
  }
  xdotool('type', '7351');
  await expect.poll(() => read(`document.querySelector('.typed').value`)).toBe('7351');
  // Who looks at it in between types on where they were.
  await read(`document.querySelector('.eye').click()`);
  xdotool('type', '94');
  xdotool('key', 'Return');
  // The digits typed after the click on the eye follow the first four: `7351` and `94` make
  // `735194`. A caret thrown back to the start would have made `947351`.
  await expect.poll(() => asked).toEqual([['unlock', '735194']]);

  become(applicationState({ language: 'he', recoveryKey: 'ABCD-EFGH-JKMN-PQRS' }));
  // Matches an enabled button alone, so the poll that follows also waits until the button can be
  // pressed.
  const button = `document.querySelector('.buttons button:enabled')`;
  await expect.poll(() => read(`${button}?.textContent`)).toBe('רשמתי את המפתח');
  expect(await read('document.querySelector(".recovery-key").textContent')).toBe(
    'ABCD-EFGH-JKMN-PQRS',
  );
  await read(`${button}.focus()`);
  xdotool('key', 'space');
  // The earlier `unlock` is still in the list, hence a search for one entry instead of a
  // comparison of the whole.
  await expect.poll(() => asked).toContainEqual(['acknowledgeRecoveryKey']);
});

test('a PIN that has to wait holds up neither the keyboard nor the recovery key', async () => {
  const lastError = { code: 'LOCAL_PIN_WAIT', retryAfterSeconds: 100 };
  const { asked, read, hasFocus } = showWindow(
    applicationState({ language: 'en', access: locked, lastError }),
  );
  const problem = `document.querySelector('.problem')?.textContent`;
  // Takes the number that stands before the word "seconds". Without such a message the result is
  // NaN, which fails the comparison, so the poll goes on.
  const seconds = async () => Number(/\d+(?= seconds)/.exec(String(await read(problem)))?.[0]);
  await expect.poll(seconds).toBeLessThanOrEqual(100);
  await hasFocus();
  const typed = () => read(`document.querySelector('.typed').value`);
  xdotool('type', '7351');
  await expect.poll(typed).toBe('7351');
  // The next one typed is not added to it, and the answer says that it was not tried.
  xdotool('key', 'Return');
  await expect.poll(typed).toBe('');
  // Empties the list while reading it, so that the last expectation sees just what was asked
  // afterwards.
  await expect.poll(() => asked.splice(0)).toEqual([['unlock', '7351']]);
  await hasFocus();
  xdotool('key', 'Tab', 'Tab');
  const left = await seconds();
  // Lets the countdown redraw the card while the keyboard rests on the control reached by Tab.
  // From 98 it has to fall to 96, as 97 is not less than 97. The Return that follows must still
  // find that control focused.
  await expect.poll(seconds).toBeLessThan(left - 1);
  xdotool('key', 'Return');
  await expect.poll(() => read(`document.activeElement.matches('.typed.key')`)).toBe(true);
  // The message about the PIN does not follow the person to the card for the recovery key.
  expect(await read(problem)).toBeNull();
  xdotool('type', 'ABCD');
  xdotool('key', 'Return');
  await expect.poll(() => asked).toEqual([['unlockWithRecoveryKey', 'ABCD']]);
});

test('a PIN that was too short is not held against the one that is being typed', async () => {
  const access = accessSnapshot({ state: 'pin-setup', pinSetupAllowed: true });
  const { read, hasFocus } = showWindow(
    applicationState({ access, lastError: { code: 'LOCAL_PIN_TOO_SHORT' } }),
  );
  const problem = `document.querySelector('.problem')?.textContent`;
  await expect.poll(() => read(problem)).toContain('too short');
  await hasFocus();
  xdotool('type', '7');
  // One digit, without Return, is enough to take the message away.
  await expect.poll(() => read(problem)).toBeNull();
});

test('a confirmation that ran out is told once on the card to which it leads back', async () => {
  const expired = accessSnapshot({ state: 'first-run', notices: ['confirmation-expired'] });
  const { become, read } = showWindow(applicationState({ access: expired }));
  // Counts how often the sentence occurs: text split at it has one piece more than there are
  // occurrences, so a single one gives 2 - 1.
  const said = `document.body.innerText.split('The time to confirm ran out.').length - 1`;
  await expect.poll(() => read(said)).toBe(1);
  const lastError = { code: 'LOCAL_ACCESS_CONFIRMATION_EXPIRED' };
  become(applicationState({ access: expired, lastError }));
  // Waits until the error is drawn; before that the count would still be that of the notice alone.
  await expect.poll(() => read(`document.querySelector('.problem') !== null`)).toBe(true);
  expect(await read(said)).toBe(1);
});

test.each<[string, Partial<ApplicationState>, string]>([
  ['a removal', { phase: 'removal-unfinished' }, 'LOCAL_REMOVAL_REFUSED'],
  ['an old registration', { freshNotices: ['previous-device'] }, 'offline'],
])('the card of %s tells why its action was refused', async (_, state, code) => {
  const { become, read } = showWindow(applicationState(state));
  const problem = `document.querySelector('.problem')?.textContent ?? ''`;
  await expect.poll(() => read(`document.querySelector('h1') !== null`)).toBe(true);
  // The card shows no problem at first, so the sentence read later comes from the error passed to
  // `become`.
  expect(await read(problem)).toBe('');
  become(applicationState({ ...state, lastError: { code } }));
  await expect.poll(() => read(problem)).toBe(sentenceFor(code, 'en'));
});

test('a person moves, resizes and closes the window by the frame that its page draws', async () => {
  const { asked, read, window, hasFocus } = showWindow(applicationState({ access: locked }));
  await hasFocus();
  window?.setBounds({ x: 100, y: 100, width: 700, height: 500 });
  // The page is as wide as the window, since it draws the frame itself.
  await expect.poll(() => read('innerWidth')).toBe(700);
  await expect.poll(() => read(`document.querySelector('.title-bar') !== null`)).toBe(true);

  const bounds = () => window?.bounds() ?? { x: 0, y: 0, width: 0, height: 0 };
  /** Pulls at a place in the window until the window follows, and lets go. */
  async function drag(right: number, down: number) {
    const before = bounds();
    // The window itself hears of its new place only when the move is over.
    const place = () => xdotool('getactivewindow', 'getwindowgeometry');
    // The geometry is compared as printed text; any change in it means that the window has begun
    // to follow.
    const placeBefore = place();
    const [x, y] = [before.x + right, before.y + down];
    let pulled = 30;
    // Each attempt pulls 10 pixels farther, the first to 40, because a pointer that stands still
    // tells the window nothing.
    const pull = () => {
      pulled += 10;
      xdotool('mousemove', x + pulled, y + pulled);
      return place();
    };
    // A quick hand has left the edge before the page can tell of its press.
    xdotool('mousemove', x, y, 'mousedown', 1, 'mousemove', x + pulled, y + pulled);
    await expect.poll(pull).not.toBe(placeBefore);
    xdotool('mouseup', 1);
    // After the release, waits for the window's own bounds to catch up.
    await expect.poll(bounds).not.toEqual(before);
    return bounds();
  }
  // This place is in the title bar, so the window moves and keeps its size.
  const { x, y, ...size } = await drag(200, 15);
  expect(size).toEqual({ width: 700, height: 500 });
  // Two pixels from the left is the edge, so the width changes while the right side stays at `x +
  // 700`. The pull also goes downwards, but top and height must not follow.
  const narrower = await drag(2, 200);
  expect(narrower).toMatchObject({ y, height: 500 });
  expect(narrower.x + narrower.width).toBe(x + 700);

  // Asks first whether the window is maximized, as another double click would restore it. The
  // interval of a second gives a double click time to work before the next attempt.
  const fills = () => {
    if (!window?.isMaximized()) {
      xdotool('mousemove', x + 200, y + 15, 'click', '--repeat', 2, '--delay', 100, 1);
    }
    return window?.isMaximized();
  };
  await expect.poll(fills, { interval: 1000 }).toBe(true);
  await read(`document.querySelector('.title-bar .close').click()`);
  await expect.poll(() => asked).toEqual([['quit']]);
});

test('a card saves nothing on the computer', async () => {
  const { window } = showWindow(applicationState({ access: locked }));
  await expect.poll(() => window?.page.isLoading()).toBe(false);
  // Listens before the click, so the event cannot be missed, and reads whether its default has
  // been prevented by the time this listener runs.
  const isRefused = new Promise(resolve =>
    window?.page.session.on('download', event => resolve(event.defaultPrevented)),
  );
  // The block keeps `href` out of the page's globals, and a blob address needs no server for the
  // download.
  await window?.page.run(`{
    const href = URL.createObjectURL(new Blob(['secret']));
    Object.assign(document.createElement('a'), { href, download: 'secret.txt' }).click();
  }`);
  expect(await isRefused).toBe(true);
});
