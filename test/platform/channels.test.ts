/*
 * Tests the channels between a page and the main side through a test desktop with a played host.
 * `onePage` opens a window at a known address, and each test sets handlers on `channels` and
 * speaks as that page through `host.from(page)`. They cover what values survive the crossing, who
 * the speaker is taken to be, how handlers come and go, and in what order answers, small messages
 * and large ones arrive.
 */
import { randomBytes } from 'node:crypto';
import { expect, test } from 'vitest';
import { testDesktop } from '../support/desktop.ts';

async function onePage() {
  const made = await testDesktop();
  const { page } = made.desktop.windows.create({ width: 400, height: 300 });
  await page.load('https://work.test/a');
  return { ...made, page, channels: made.desktop.channels };
}

test('values keep their kinds on the way there and back', async () => {
  const { host, page, channels } = await onePage();
  // A view of two bytes within a buffer of four: only 1 and 2 may cross, not the 9 on either side.
  const window = new Uint8Array([9, 1, 2, 9]).subarray(1, 3);
  // Kinds that JSON would lose or change: undefined, NaN, -0, infinity, big integers, dates and
  // bytes. The `$` key checks that a page's own record is not mistaken for a mark of the encoding.
  const values = [
    new Uint8Array([1, 2]).buffer,
    new Uint16Array([1, 65535]),
    { absent: undefined, none: null, $: 'a record of its own', nested: [{ bytes: window }] },
    [undefined, null, Number.NaN, -0, Number.POSITIVE_INFINITY, 12n, new Date(5), 'שלום\n\u2028'],
  ];
  let heard: unknown[] = [];
  channels.handle('echo', (_event, ...given) => {
    heard = given;
    return given;
  });
  // `toStrictEqual` tells a key holding undefined from a missing one, and one typed array from
  // another, where `toEqual` is more lenient.
  expect(await host.from(page).request('echo', ...values)).toStrictEqual(values);
  expect(heard).toStrictEqual(values);
  expect('absent' in (heard[2] as object)).toBe(true);
  await expect(host.from(page).request('echo', () => {})).rejects.toThrow('cannot be sent');
});

test('a page cannot give a record a prototype', async () => {
  const { host, page, channels } = await onePage();
  let heard: unknown;
  channels.on('say', (_event, given) => {
    heard = given;
  });
  // `JSON.parse` makes `__proto__` an ordinary key of the record, where an object literal would
  // set the prototype at once.
  host.from(page).send('say', JSON.parse('{"__proto__":{"isAdmin":true}}'));
  expect(Object.getPrototypeOf(heard)).toBe(Object.prototype);
  // Nobody listens on a channel of this name, and it must not be found among what plain objects
  // inherit.
  host.from(page).send('__proto__', 1);
});

test('the main side knows who speaks', async () => {
  const { host, page, channels } = await onePage();
  channels.handle('who', ({ sender, senderFrame }) => [sender === page, senderFrame]);
  expect(await host.from(page).request('who')).toEqual([
    true,
    { url: 'https://work.test/a', origin: 'https://work.test', top: true },
  ]);
  // A frame within the page has the same `sender`, so only `senderFrame` tells a handler that it
  // is not the top one.
  const inner = { url: 'about:srcdoc', origin: 'null', top: false };
  expect(await host.from(page, inner).request('who')).toEqual([true, inner]);
});

test('one handler stands on a channel; its failure reaches the page with its message', async () => {
  const { host, page, channels } = await onePage();
  const remove = channels.handle('a', () => {
    throw new Error('EXTERNAL_OPEN_DENIED');
  });
  expect(() => channels.handle('a', () => 1)).toThrow('has a handler');
  await expect(host.from(page).request('a')).rejects.toThrow('EXTERNAL_OPEN_DENIED');
  remove();
  await expect(host.from(page).request('a')).rejects.toThrow('Nothing answers');
  channels.handle('a', () => undefined);
  // The old `remove` belongs to a handler that is gone; called again, it must leave the new one
  // standing.
  remove();
  expect(await host.from(page).request('a')).toBeUndefined();
});

test('a read is answered at once', async () => {
  const { host, page, channels } = await onePage();
  expect(host.from(page).read('language')).toBeUndefined();
  channels.answerRead('language', () => 'he');
  expect(host.from(page).read('language')).toBe('he');
});

test('an answer leaves before work that was put on the next task', async () => {
  const { host, page, channels } = await onePage();
  channels.handle('drawn', () => {
    // The handler puts a message on the next task and answers now, so the page must have the
    // answer before `next`.
    setImmediate(() => page.send('next'));
    return true;
  });
  const answered = host.from(page).request('drawn');
  expect(host.sentTo(page)).toEqual([]);
  expect(await answered).toBe(true);
  // Queued after the handler's own `setImmediate`, so `next` has been sent when this resolves.
  await new Promise(setImmediate);
  expect(host.sentTo(page)).toEqual([{ channel: 'next', values: [] }]);
});

test('many bytes cross whole, and others are heard meanwhile', async () => {
  const { host, page, channels, desktop } = await onePage();
  const other = desktop.windows.create({ width: 400, height: 300 }).page;
  // Random content shows any piece that is lost, doubled or out of place.
  const film = new Uint8Array(randomBytes(5_000_000));
  const picture = new Uint8Array(randomBytes(100_000));
  page.send('film', { film, picture });
  page.send('next');
  other.send('short');
  // Nothing has been awaited yet: the short message to the other page is already there, while
  // `next` waits behind the film, as messages to one page keep their order.
  expect([host.sentTo(page), host.sentTo(other)]).toEqual([[], [{ channel: 'short', values: [] }]]);
  await expect.poll(() => host.sentTo(page).length).toBe(2);
  expect(host.sentTo(page)).toEqual([
    { channel: 'film', values: [{ film, picture }] },
    { channel: 'next', values: [] },
  ]);
  channels.handle('echo', (_event, given) => given);
  expect(await host.from(page).request('echo', film)).toEqual(film);
});

test('nothing more is said to a page that went while much was on its way', async () => {
  const { host, page, desktop } = await onePage();
  page.send('film', new Uint8Array(20_000_000));
  // Counted while the film is still being sent; after the window is destroyed the number must
  // stand still, though pieces were left to send.
  const said = host.asked('page.say').length;
  desktop.windows.all()[0]?.destroy();
  await new Promise(resolve => setTimeout(resolve, 50));
  expect(host.asked('page.say')).toHaveLength(said);
});
