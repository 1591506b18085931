/*
 * Shows the cards of the local window in a real desktop and checks what a person would see, type
 * and send. Each test that needs a page opens its own with `cardPage`, sends it example views over
 * the view channel and reads the outcome from the document. What a card sends back is caught by
 * handlers that append to three lists, which live as long as the whole run. No handler answers
 * with a new view: a card changes through its own script or because the test sends the next view.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { CARDS } from '../../src/card-page/cards.ts';
import type { Page } from '../../src/platform/pages.ts';
import {
  WINDOW_CHANNEL_PREFIX,
  WINDOW_VIEW_CHANNEL,
} from '../../src/shared/contracts/local-window-contract.ts';
import { INTERFACE_LANGUAGES } from '../../src/shared/interface-language.ts';
import { UI } from '../../src/shared/texts/window-texts.ts';
import { systemClock, wait } from '../../src/shared/timers.ts';
import { SHIPPED_LAYOUT } from '../support/shipped.ts';
import { exampleViews } from '../support/window-views.ts';
import { actOn, pressOn, writeOn } from './page-acts.ts';
import { realDesktop } from './real-desktop.ts';

/** The folder for a picture of every card, for whoever wants to look at them. */
const PICTURES = process.env.CARD_PICTURES;

/** What a person would see of a card that is broken, at the smallest size of the window. */
const FAULTS = `(() => {
  const { style } = document.documentElement;
  const isTooWide = letters => {
    style.fontSize = letters;
    const mayScroll = [document.documentElement, document.body];
    return mayScroll.some(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth);
  };
  const numbers = colour => colour.match(/[\\d.]+/g).map(Number);
  const light = colour => {
    const [r, g, b] = numbers(colour).map(part => {
      const value = part / 255;
      return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
    });
    return 0.2126 * r + 0.7152 * g + 0.0722 * b;
  };
  const ground = element => {
    if (!element) return 'rgb(245, 242, 236)';
    const { backgroundColor } = getComputedStyle(element);
    return numbers(backgroundColor)[3] === 0 ? ground(element.parentElement) : backgroundColor;
  };
  const isFaint = element => {
    const saysSomething = [...element.childNodes].some(({ nodeType, data }) => nodeType === 3 && data.trim());
    if (!saysSomething || element.closest(':disabled')) return false;
    const [less, more] = [getComputedStyle(element).color, ground(element)].map(light).sort((a, b) => a - b);
    return (more + 0.05) / (less + 0.05) < 4.5;
  };
  const faint = [...document.body.querySelectorAll('*')].filter(isFaint);
  return [
    !document.querySelector('h1')?.textContent.trim() && 'no heading',
    /\\{[a-z]+\\}|undefined|null|NaN/.exec(document.body.innerText)?.[0],
    document.activeElement === document.body && 'no keyboard focus',
    ...new Set(faint.map(({ textContent }) => 'faint: ' + textContent)),
    isTooWide('200%') && 'wider than the window with large letters',
    isTooWide('') && 'wider than the window',
  ].filter(Boolean);
})()`;

/**
 * What the cards have sent, in the order of arrival. Nothing empties these lists between tests, so
 * a test that compares a whole list relies on no other having added to it, or empties it first.
 */
const renamed: unknown[] = [];
const codes: unknown[] = [];
const pins: unknown[] = [];
const { desktop } = realDesktop(({ channels }) => {
  // A page that asks for its view gets nothing; it shows what a test sends it.
  channels.handle(WINDOW_VIEW_CHANNEL, () => null);
  channels.handle(`${WINDOW_CHANNEL_PREFIX}continueSignUp`, (_, code) => codes.push(code));
  channels.handle(`${WINDOW_CHANNEL_PREFIX}renameComputer`, (_, name) => renamed.push(name));
  // The card often draws how it went before this answer comes.
  channels.handle(`${WINDOW_CHANNEL_PREFIX}unlock`, (_, pin) => {
    // The promise never settles, so a card can learn how the PIN fared only from the next view.
    pins.push(pin);
    return new Promise(() => {});
  });
});

async function cardPage(hear = (_text: string) => {}): Promise<Page> {
  // Usually 400 high, and higher only for pictures. The background equals the colour that `FAULTS`
  // assumes where no element has one: F5, F2, EC is 245, 242, 236.
  const { page } = desktop.windows.create({
    width: 560,
    height: PICTURES ? 760 : 400,
    page: { bridgeScript: SHIPPED_LAYOUT.windowBridgeScript, background: '#F5F2EC' },
  });
  // Listens before loading, so that messages from the very start of the page are heard too.
  page.on('console', hear);
  await page.loadFile(join(SHIPPED_LAYOUT.windowsDirectory, 'local-window.html'));
  return page;
}

test('an example stands for every card', () => {
  const screens = Object.values(exampleViews('en')).map(({ screen }) => screen);
  // Compared as sets: several examples may share a screen, but a card without an example fails as
  // surely as an example without a card.
  expect(new Set(screens)).toEqual(new Set(Object.keys(CARDS)));
});

test('every card is whole in every language, also in the smallest window', async () => {
  const said: string[] = [];
  // Whatever the page writes to its console is gathered here over all cards and must come to
  // nothing.
  const page = await cardPage(text => said.push(text));

  const faults: Record<string, unknown> = {};
  for (const language of INTERFACE_LANGUAGES) {
    for (const [name, view] of Object.entries(exampleViews(language))) {
      page.send(WINDOW_VIEW_CHANNEL, view);
      // An empty list means a whole card. Text counts as faint below a contrast of 4.5 to the
      // nearest coloured ground behind it: black on white gives 1.05 / 0.05 = 21, two equal
      // colours give 1. The width is measured with letters of 200% first and without a size last,
      // which also takes the large letters off before the next view.
      const found = await page.value(FAULTS);
      // Gathered under names such as 'locked en' instead of failing at once, so one run tells of
      // all broken cards.
      if (JSON.stringify(found) !== '[]') faults[`${name} ${language}`] = found;
      if (PICTURES) {
        mkdirSync(PICTURES, { recursive: true });
        await wait(systemClock, 150); // Until it is painted.
        writeFileSync(join(PICTURES, `${name}-${language}.png`), await page.capture());
      }
    }
  }
  expect(faults).toEqual({});
  expect(said).toEqual([]);
});

test('the last refusal is not read as the answer to the next try', async () => {
  const page = await cardPage();
  const locked = exampleViews('en').locked;
  page.send(WINDOW_VIEW_CHANNEL, { ...locked, error: { code: 'LOCAL_PIN_WRONG' } });
  // A card without a problem gives an explicit null, distinct from a problem with empty text.
  const problem = `document.querySelector('.problem')?.textContent ?? null`;
  expect(await page.value(problem)).toBe('The PIN is wrong.');
  // A value set by script raises no event, so the card hears of it only through the 'input' sent
  // after it. The braces keep `field` from staying behind as a global name of the page.
  await page.run(`{
    const field = document.querySelector('.typed');
    field.value = '482613';
    field.dispatchEvent(new Event('input', { bubbles: true }));
  }`);
  // Unlike `submit()`, this raises the submit event on which the card's own code depends.
  await page.run(`document.querySelector('form').requestSubmit()`);
  // The unlock call stays open, so the field and the old refusal must be cleared by the sending
  // itself, not by an answer.
  expect(await page.value(`document.querySelector('.typed').value`)).toBe('');
  expect(await page.value(problem)).toBeNull();
});

test('a sign-in that the user cancelled is not shown as an error', async () => {
  const page = await cardPage();
  const card = exampleViews('en')['first-run-refused'];
  // Narrows the type for the lines below, and stops with a clear word if the example no longer has
  // a sign-in.
  if (card?.screen !== 'first-run' || !card.signIn) throw new Error('No such card.');
  // Answers with a pair: whether the card speaks of the sign-in, and whether it does so as a
  // problem. Only the second may differ between a failure and a cancelling.
  const refusedWith = async (code: string) => {
    page.send(WINDOW_VIEW_CHANNEL, { ...card, signIn: { ...card.signIn, refusal: { code } } });
    return page.value(`[
      document.querySelector('.card').innerText.includes('The sign-in'),
      document.querySelector('.problem') !== null,
    ]`);
  };
  expect(await refusedWith('sign-in-failed')).toEqual([true, true]);
  expect(await refusedWith('sign-in-cancelled')).toEqual([true, false]);
});

test('whoever typed a wrong PIN in letters hears that the keyboard may type another language', async () => {
  const page = await cardPage();
  const { locked } = exampleViews('en');
  page.send(WINDOW_VIEW_CHANNEL, locked);
  // The refusal sent back is the same for each PIN, so a different text can come only from what
  // the card remembers of the typing.
  const said = async (pin: string) => {
    await writeOn(page, '.typed', pin);
    await page.run(`document.forms[0].requestSubmit()`);
    page.send(WINDOW_VIEW_CHANNEL, { ...locked, error: { code: 'LOCAL_PIN_WRONG' } });
    return page.value(`document.querySelector('.problem')?.textContent`);
  };
  expect(await said('482613')).toBe('The PIN is wrong.');
  // Hebrew letters before the digits: the plain sentence must stand first, followed by the hint
  // about the keyboard.
  expect(await said('גינה48')).toMatch(/^The PIN is wrong\. .*keyboard/);
});

test('only what was refused of a change of the PIN is typed anew', async () => {
  const page = await cardPage();
  const card = exampleViews('en')['account-pin'];
  // The values in the order of the fields: the present PIN, the new one, and the new one again.
  const typed = () =>
    page.value(`[...document.querySelectorAll('.typed')].map(({ value }) => value)`);
  if (card?.screen !== 'account') throw new Error('No such card.');
  const refuse = (code: string) => {
    const account = { ...card.account, pinError: { code } };
    page.send(WINDOW_VIEW_CHANNEL, { ...card, account });
  };
  page.send(WINDOW_VIEW_CHANNEL, card);
  await writeOn(page, '.field:nth-of-type(1) .typed', '000000');
  await writeOn(page, '.field:nth-of-type(2) .typed', 'my garden');
  await writeOn(page, '.field:nth-of-type(3) .typed', 'my garden');
  await page.run(`document.forms[0].requestSubmit()`);
  refuse('LOCAL_PIN_WRONG');
  // Only the present PIN was wrong, so the new one need not be typed twice more.
  await expect.poll(typed).toEqual(['', 'my garden', 'my garden']);
  // The problem stands directly after the field it is about, so the sibling before it shows which
  // field was blamed.
  const told = `document.querySelector('.field + .problem').previousSibling.textContent`;
  expect(await page.value(told)).toBe(UI.pinNowLabel.en);
  // The selector fits all three fields; the first, with the present PIN, is the one filled, as the
  // last check shows.
  await writeOn(page, '.typed', '481516');
  await page.run(`document.forms[0].requestSubmit()`);
  refuse('LOCAL_PIN_TOO_SIMPLE');
  // Now the present PIN stays and both fields of the new one are emptied.
  await expect.poll(typed).toEqual(['481516', '', '']);
});

test('a PIN typed while another is being checked has its turn after it', async () => {
  const page = await cardPage();
  const { locked } = exampleViews('en');
  const enter = async (pin: string) => {
    await writeOn(page, '.typed', pin);
    await page.run(`document.querySelector('form [type=submit]').click()`);
  };
  page.send(WINDOW_VIEW_CHANNEL, locked);
  // Emptied in place, because the handler goes on appending to this same list and earlier tests
  // have left PINs in it.
  pins.length = 0;
  await enter('482631');
  await expect.poll(() => pins).toEqual(['482631']);
  // Some cards offer nothing meanwhile.
  page.send(WINDOW_VIEW_CHANNEL, { ...locked, busy: true, actions: [] });
  // Although the view is busy and offers no action, the field must still take letters.
  expect(await page.value(`document.querySelector('.typed').readOnly`)).toBe(false);
  await enter('482613');
  // This refusal belongs to 482631 and ends its check. The PIN entered meanwhile must survive it
  // and arrive as the second entry.
  page.send(WINDOW_VIEW_CHANNEL, { ...locked, error: { code: 'LOCAL_PIN_WRONG' } });
  await expect.poll(() => pins).toEqual(['482631', '482613']);
});

test('a PIN is seen only until it is sent or the person looks elsewhere', async () => {
  const page = await cardPage();
  page.send(WINDOW_VIEW_CHANNEL, exampleViews('en').locked);
  const type = () => page.value(`document.querySelector('.typed').type`);
  // Two ways to end the showing: the window loses the focus, or the form is sent. Each round types
  // and uncovers the PIN anew.
  for (const end of [`dispatchEvent(new Event('blur'))`, `document.forms[0].requestSubmit()`]) {
    await writeOn(page, '.typed', 'my garden');
    await pressOn(page, '.eye');
    expect(await type()).toBe('text');
    await page.run(end);
    expect(await type()).toBe('password');
  }
});

test('a PIN that was sent is not brought back by undoing or redoing', async () => {
  const page = await cardPage();
  page.send(WINDOW_VIEW_CHANNEL, exampleViews('en').locked);
  const typed = () => page.value(`document.querySelector('.typed').value`);
  // Text inserted by this command enters the undo history as typed text does. A value set by
  // script would leave nothing to undo.
  await actOn(
    page,
    '.typed',
    `found.focus(); document.execCommand('insertText', false, 'garden');`,
  );
  expect(await typed()).toBe('garden');
  await page.run(`document.forms[0].requestSubmit()`);
  expect(await typed()).toBe('');
  // Undoing could bring back what the sending removed, and redoing could repeat the typing, so the
  // field is looked at after each step.
  for (const command of ['undo', 'redo', 'redo']) {
    await page.run(`document.execCommand('${command}')`);
    expect(await typed()).toBe('');
  }
  // The commands act where the focus is. Had it left the field, the checks above would have proved
  // nothing.
  expect(await page.value(`document.activeElement.matches('.typed')`)).toBe(true);
});

test('a computer is renamed without what slipped in, and never in part', async () => {
  const page = await cardPage();
  page.send(WINDOW_VIEW_CHANNEL, exampleViews('en')['account-rename']);
  const write = (name: string) => writeOn(page, '.typed', name);
  // One letter more than the 64 that the message names: the name is refused as a whole, not cut to
  // fit.
  await write('k'.repeat(65));
  expect(await page.value(`document.querySelector('[type=submit]').disabled`)).toBe(true);
  expect(await page.value(`document.querySelector('.problem').textContent`)).toContain('64');
  await write(' Kitchen\u200f  desk ');
  await page.run(`document.querySelector('form').requestSubmit()`);
  // The outer spaces and the direction mark U+200F are gone and the double space is one. A list of
  // one entry also shows that the overlong name was never sent.
  await expect.poll(() => renamed).toEqual(['Kitchen desk']);
});

test('an invitation code is sent without its spaces, and mended where it was refused', async () => {
  const page = await cardPage();
  const views = exampleViews('en');
  page.send(WINDOW_VIEW_CHANNEL, views['first-run-held-code']);
  await writeOn(page, '.typed', ' KEL-2027 \u200fABC ');
  await page.run(`document.querySelector('form').requestSubmit()`);
  // Here the inner space goes as well, unlike in a computer's name, where one remains between
  // words.
  await expect.poll(() => codes).toEqual(['KEL-2027ABC']);
  // A view without a form comes between, so the code can return only if the card kept it beyond
  // the life of its field.
  page.send(WINDOW_VIEW_CHANNEL, views['first-run-browser']);
  await expect.poll(() => page.value(`document.querySelector('form')`)).toBeNull();
  page.send(WINDOW_VIEW_CHANNEL, views['first-run-held-code']);
  const typed = `document.querySelector('.typed')?.value`;
  await expect.poll(() => page.value(typed)).toContain('KEL-2027');
});

test('a card grows by the keys and the wheel alike, and has its own size again', async () => {
  const page = await cardPage();
  page.send(WINDOW_VIEW_CHANNEL, exampleViews('he').locked);
  // The height of the heading stands for the size of the letters.
  const height = async () => Number(await page.value(`document.querySelector('h1').offsetHeight`));
  const press = (key: string) =>
    page.run(`dispatchEvent(new KeyboardEvent('keydown', { key: '${key}', ctrlKey: true }))`);
  await expect.poll(height).toBeGreaterThan(0);
  const normal = await height();
  await press('+');
  const larger = await height();
  expect(larger).toBeGreaterThan(normal);
  // A negative `deltaY` is a turn upwards. Measured against `larger`, it shows that the wheel goes
  // on from where the keys stopped.
  await page.run(`dispatchEvent(new WheelEvent('wheel', { deltaY: -120, ctrlKey: true }))`);
  expect(await height()).toBeGreaterThan(larger);
  await press('0');
  // One key undoes both steps, whether they came from the keys or the wheel, and exactly so.
  expect(await height()).toBe(normal);
});

test('the keyboard goes to the PIN as soon as a dialog of the workspace has closed', async () => {
  const page = await cardPage();
  const { locked } = exampleViews('en');
  page.send(WINDOW_VIEW_CHANNEL, { ...locked, pageDialogOpen: true });
  // The focused element is known by its first class: 'card' for the card as a whole, 'typed' for
  // the field.
  const focused = 'document.activeElement.classList[0]';
  expect(await page.value(focused)).toBe('card');
  // The same view without the open dialog; this change alone must move the focus.
  page.send(WINDOW_VIEW_CHANNEL, locked);
  expect(await page.value(focused)).toBe('typed');
});

test('Enter takes note of what a card has told', async () => {
  const page = await cardPage();
  page.send(WINDOW_VIEW_CHANNEL, exampleViews('en').notice);
  // Enter presses the button that has the focus, so it is enough that OK has it as soon as the
  // card is shown.
  expect(await page.value('document.activeElement.textContent')).toBe('OK');
});

test('the second press of a double click is not for the card that came between the two', async () => {
  const page = await cardPage();
  page.send(WINDOW_VIEW_CHANNEL, exampleViews('en').locked);
  // `detail` carries the count of clicks: 1 for a first press, 2 for the second of a double click.
  const press = (count: number) =>
    actOn(
      page,
      '.links button',
      `for (const type of ['mousedown', 'click'])
        found.dispatchEvent(new MouseEvent(type, { bubbles: true, detail: ${count} }));`,
    );
  const title = () => page.value('document.querySelector("h1").textContent');
  await press(1);
  await expect.poll(title).toBe(UI.forgotPin.en);
  // The selector now finds a button of the new card, which lies where the second press would fall.
  // That press must do nothing.
  await press(2);
  expect(await title()).toBe(UI.forgotPin.en);
  // A fresh single press on the same button does work, so it was the count that held back the one
  // before.
  await press(1);
  await expect.poll(title).toBe(UI.lockedTitle.en);
});

test('Escape leads back from the invitation code, as its own link does', async () => {
  const page = await cardPage();
  page.send(WINDOW_VIEW_CHANNEL, exampleViews('en')['first-run-ways']);
  const title = () => page.value('document.querySelector("h1").textContent');
  await pressOn(page, '.links button');
  await expect.poll(title).toBe(UI.inviteCodeTitle.en);
  // Sent to the window itself, so Escape must work wherever the focus is.
  await page.run(`dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))`);
  await expect.poll(title).toBe(UI.firstRunTitle.en);
});
