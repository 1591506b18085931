import type { ServerResponse } from 'node:http';
import { expect, test } from 'vitest';
import { detachedTable } from '../../src/main/page-windows/detached-table.ts';
import { setupDetachedHandlers } from '../../src/main/page-windows/detached-windows.ts';
import { guardedWindows } from '../../src/main/page-windows/guarded-windows.ts';
import type { Page } from '../../src/platform/pages.ts';
import type { Window } from '../../src/platform/windows.ts';
import { LOCAL_ORIGIN } from '../../src/shared/contracts/local-constants.ts';
import { radio } from '../../src/shared/contracts/page-bridge/service-families.ts';
import { RADIO_SCHEME } from '../../src/shared/contracts/private-schemes.ts';
import { RADIO_STREAM_PATH, RADIO_STREAM_URL_PREFIX } from '../../src/shared/contracts/radio.ts';
import { TONE } from '../support/played-stations.ts';
import { radioStation } from '../support/radio-station.ts';
import { workspacePage } from './workspace-page.ts';

/** By their tokens, what the page hears. */
const streams = new Map<string, ServerResponse>();
const stopped: unknown[] = [];
let tuned = 0;

const station = (place: number, name: string) =>
  radioStation({ id: `00000000-0000-4000-8000-00000000000${place}`, name });
const tokenOf = (place: number) => String(place).padStart(43, 'a');

const { main, desktop, press } = await workspacePage(
  1,
  [
    ground =>
      setupDetachedHandlers(ground, {
        table: detachedTable(),
        views: {
          registerManagedBrowserHostWindow: () => () => {},
          destroyManagedBrowserViewsForWindow() {},
        },
        guarded: guardedWindows({ isOsSessionEnding: () => false }),
      }),
    ({ desktop: { channels }, pageSession }) => {
      pageSession.setSchemeHandler(RADIO_SCHEME, ({ url }) => ({
        redirect: url.replace(RADIO_STREAM_URL_PREFIX, LOCAL_ORIGIN + RADIO_STREAM_PATH),
      }));
      channels.answer(radio.searchStations, () => ({
        ok: true,
        stations: [station(1, 'One'), station(2, 'Two')],
      }));
      channels.answer(radio.tune, () => {
        tuned += 1;
        const token = tokenOf(tuned);
        return { ok: true, token, streamUrl: RADIO_STREAM_URL_PREFIX + token };
      });
      channels.answer(radio.stop, (_, token) => void stopped.push(token));
      return { name: 'played radio' };
    },
  ],
  {
    streams({ url = '' }, response) {
      const token = url.slice(RADIO_STREAM_PATH.length);
      if (streams.has(token)) throw new Error('A stream was asked for twice.');
      streams.set(token, response);
      response.writeHead(200, { 'content-type': 'audio/mpeg' });
      for (let second = 0; second < 60; second += 1) response.write(TONE);
    },
  },
);
const shown = (page: Page) =>
  page.value('document.querySelector(".standing > div")?.innerText.trim()');
const panel = () => desktop.windows.all().find(window => window !== main());
const isHeard = (place: number) => streams.get(tokenOf(place))?.destroyed === false;
const SECOND_OF_DOUBLE_CLICK = `document
  .querySelector('.radio-room li:nth-child(2) button')
  .dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 2 }))`;

test('the music goes along to a window of its own, and comes back from there', async () => {
  const { page } = main();
  await press('nav [title=Radio]');
  const stations = () => page.value('document.querySelectorAll(".radio-room li").length');
  await expect.poll(stations).toBe(2);
  await press('.radio-room li button');
  await expect.poll(page.isAudible).toBe(true);
  page.send(radio.onNowPlaying.channel, { token: tokenOf(1), title: 'A tone' });
  await expect.poll(() => shown(page)).toBe('One\nA tone');

  await press('.radio .elsewhere button');
  await press('.radio .elsewhere .entries button');
  await expect.poll(() => panel() && shown((panel() as Window).page)).toBe('One\nA tone');
  expect([isHeard(1), stopped]).toEqual([true, []]);
  await press('.radio-room li:nth-child(2) button', panel()?.page);
  await expect.poll(() => [isHeard(1), isHeard(2)]).toEqual([false, true]);
  expect(stopped).toEqual([tokenOf(1)]);
  await panel()?.page.run(SECOND_OF_DOUBLE_CLICK);

  await press('.title-act', panel()?.page);
  await expect.poll(() => shown(page)).toBe('Two\nLive');
  await expect.poll(panel).toBeUndefined();
  expect(isHeard(2)).toBe(true);
  await press('.radio .bar > button:last-child');
  await expect.poll(() => isHeard(2)).toBe(false);
  await expect.poll(() => stopped).toEqual([tokenOf(1), tokenOf(2)]);
  await expect.poll(page.isAudible).toBe(false);
});

test('the music ends with the window of its own in which it was heard', async () => {
  await press('nav [title=Radio]');
  await press('.radio .elsewhere button');
  await press('.radio .elsewhere .entries button');
  await expect.poll(() => panel()?.page.value('document.querySelectorAll("li").length')).toBe(2);
  await press('.radio-room li button', panel()?.page);
  await expect.poll(() => isHeard(3)).toBe(true);
  panel()?.close();
  await expect.poll(() => isHeard(3)).toBe(false);
});
