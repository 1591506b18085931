import { expect } from 'vitest';
import type { Page } from '../../src/platform/pages.ts';
import type { Window } from '../../src/platform/windows.ts';

/** Does something with an element, `found`, once the page has drawn it. */
export function actOn(page: Page, selector: string, act: string): Promise<unknown> {
  const script = `((found = document.querySelector(${JSON.stringify(selector)})) => {
    if (found) { ${act} }
    return found !== null;
  })()`;
  return expect.poll(() => page.value(script)).toBe(true);
}

export function pressOn(page: Page, selector: string): Promise<unknown> {
  return actOn(page, selector, 'found.click();');
}

/** A script after which the page that comes next knows no more than after a lock, whatever this one still hears. */
export const FORGET = 'sessionStorage.clear(); Storage.prototype.setItem = () => {}';

/** As if the person had typed it in place of all that stands there. */
export function writeOn(page: Page, selector: string, text: string): Promise<unknown> {
  const act = `found.value = ${JSON.stringify(text)};
    found.dispatchEvent(new Event('input', { bubbles: true }));`;
  return actOn(page, selector, act);
}

/**
 * What a promise of the page comes to, or the name of its error. A title would not tell: the main
 * side hears of it later than of a script's answer, and has the one before until then.
 */
export async function outcomeOf(page: Page, promise: string): Promise<unknown> {
  await page.run(`outcome = null; (${promise})
    .then(value => [value], error => [error.name]).then(ended => { outcome = ended; })`);
  const ended = () => page.value('outcome');
  await expect.poll(ended).not.toBeNull();
  const [value] = (await ended()) as [unknown];
  return value;
}

/** What stands before all that the page asks the person by an alert, as its own scripts can learn it. */
export async function askingWordOf(page: Page): Promise<string> {
  await page.run(`const { open } = XMLHttpRequest.prototype;
    XMLHttpRequest.prototype.open = (_, url) => { window.word = url.split('/')[0]; throw 0; };
    alert();
    XMLHttpRequest.prototype.open = open`);
  return String(await page.value('word'));
}

/** On a busy computer the window manager may give a new window no focus: a person would click it. */
export function keyboardIn(
  window: Pick<Window, 'page' | 'focus'>,
  where = 'document.hasFocus()',
): Promise<unknown> {
  const isThere = async () => (await window.page.value(where)) || window.focus();
  return expect.poll(isThere, { interval: 500 }).toBe(true);
}
