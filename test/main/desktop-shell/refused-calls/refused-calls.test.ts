/*
 * Checks what a page hears when it calls something that the local shell does not offer. Each test
 * makes a fresh ground, registers the refusals or the updater stub on it, and speaks over named
 * channels. A request is awaited for its answer, while a send has none, so its effect is read from
 * the log or from told().
 */
import { expect, it } from 'vitest';
import { LOCAL_REFUSALS } from '../../../../src/main/desktop-shell/refused-calls/local-refusals.ts';
import { registerLocalRefusals } from '../../../../src/main/desktop-shell/refused-calls/register-refusals.ts';
import { setupAutoUpdater } from '../../../../src/main/desktop-shell/refused-calls/update-stub.ts';
import { pageGround } from '../../../support/page-ground.ts';

it('answers a call of a missing feature, and tells the log now and then', async () => {
  const { ground, page, log } = await pageGround();
  const refused = registerLocalRefusals(ground);
  // Of 200 refused sends the first, the 100th and the 200th are logged. The count belongs to the
  // channel: the request that follows is logged as a first refusal, with no number.
  for (let count = 0; count < 200; count += 1) page.send('shell:logout-quit');
  expect(await page.request('file-cache:get', 'a')).toEqual({ hit: false });
  expect(log).toEqual([
    'local-refusal LOCAL_SIGN_OUT_IS_THE_SHELLS shell:logout-quit (X-02)',
    'local-refusal LOCAL_SIGN_OUT_IS_THE_SHELLS shell:logout-quit (X-02): 100 refused so far',
    'local-refusal LOCAL_SIGN_OUT_IS_THE_SHELLS shell:logout-quit (X-02): 200 refused so far',
    'local-refusal LOCAL_NO_PREVIEW_CACHE_ON_DISK file-cache:get (X-09)',
  ]);
  // Disposing twice must do no harm. Afterwards the channel has no handler, so the request rejects
  // and no longer gets the stock answer.
  refused.dispose?.();
  refused.dispose?.();
  await expect(page.request('file-cache:get', 'a')).rejects.toThrow();
});

it('has one channel for each call, with the answers of its feature', async () => {
  const { ground, page } = await pageGround();
  registerLocalRefusals(ground);
  const requests = LOCAL_REFUSALS.filter(({ op }) => op === 'invoke');
  expect([LOCAL_REFUSALS.length, requests.length]).toEqual([38, 28]);
  // Each request is made without arguments, so an answer must not depend on being given one.
  for (const { channel } of requests) expect(await page.request(channel)).not.toBeUndefined();
  expect(await page.request('shell:get-config')).toEqual({});
  expect(await page.request('shell:has-unattributed-user-partitions')).toBe(false);
});

it('gives nothing back to the page but a true receipt', async () => {
  const { ground, page } = await pageGround();
  registerLocalRefusals(ground);
  // A true receipt is the prefix and 64 lower-case hex digits, here 0a written 32 times.
  const actionReceipt = `gumball-v1-${'0a'.repeat(32)}`;
  const dispense = async (request: unknown) =>
    ((await page.request('gumball:dispense', request)) as { actionReceipt: string }).actionReceipt;
  expect(await dispense({ actionReceipt })).toBe(actionReceipt);
  // One extra key is enough to lose the receipt, and so is a change of case. The answer keeps its
  // shape even for null.
  for (const request of [
    {},
    null,
    { actionReceipt, more: 1 },
    { actionReceipt: actionReceipt.toUpperCase() },
  ]) {
    expect(await dispense(request)).toBe('');
  }
});

it('tells only the workspace what its site filter decides', async () => {
  const { ground, page, host, main } = await pageGround();
  registerLocalRefusals(ground);
  // The frame belongs to the same page and differs just in not being the top one, so its refusals
  // below rest on that alone.
  const frame = host.from(main.page, { top: false });
  const ask = 'site-filter:is-url-allowed';
  expect([
    await page.request(ask, 'https://example.org/'),
    await page.request(ask, 'http://example.org/'),
    await page.request(ask, 7),
    await frame.request(ask, 'https://example.org/'),
  ]).toEqual([
    { allowed: true, decision: 'allowed' },
    { allowed: false, decision: 'blocked' },
    { allowed: false, decision: 'blocked', reason: 'invalid' },
    { allowed: false, decision: 'blocked', reason: 'Untrusted sender' },
  ]);
  expect(await page.request('site-filter:get-policy')).toMatchObject({ policy: 'moderate' });
  expect(await frame.request('site-filter:get-policy')).toEqual({
    success: false,
    error: 'Untrusted sender',
  });
});

it('says to the workspace alone that its pages have no update service', async () => {
  const { ground, page, host, main, told } = await pageGround();
  setupAutoUpdater(ground);
  const frame = host.from(main.page, { top: false });
  frame.send('update:check');
  // Read before the page itself sends, or the message below could not be told from an answer to
  // the frame.
  expect(told()).toEqual([]);
  page.send('update:install');
  expect(told()).toEqual([
    { channel: 'update:error', values: [{ message: 'Vimra Local has no update service yet.' }] },
  ]);
  expect(await frame.request('update:get-install-location')).toBeNull();
  expect(await frame.request('update:move-to-applications')).toEqual({
    moved: false,
    reason: 'untrusted-sender',
  });
});
