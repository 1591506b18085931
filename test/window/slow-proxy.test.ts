/*
 * Tests how long a proxy lookup may take when something does not answer. In the first suite a
 * local server holds every request for the proxy script open, while a window must still open and
 * both lookups must end. In the second the host is stopped while the lookup is under way, and the
 * named proxy must still come out. Both suites put https_proxy into the environment from the
 * callback that they give to realDesktop.
 */
import { createServer, type ServerResponse } from 'node:http';
import { afterAll, describe, expect, test } from 'vitest';
import { systemClock, wait } from '../../src/shared/timers.ts';
import { portOf } from './port-of.ts';
import { realDesktop, signalHost } from './real-desktop.ts';

describe('a script that names the proxies, for which nobody answers,', () => {
  const held: ServerResponse[] = [];
  // The response is kept and left unanswered, so whoever asks for the script waits until the test
  // itself ends it.
  const server = createServer((_, response) => void held.push(response));
  const { desktop } = realDesktop(async () => {
    process.env.https_proxy = `pac+http://127.0.0.1:${await portOf(server)}/proxy.pac`;
  });
  afterAll(() => void server.close());

  test('holds no window up, and no request for long', async () => {
    const asked = desktop.network.proxyFor('https://a.test/');
    // From here on the lookup is known to hang at the server, so the window below is really
    // created in the meantime.
    await expect.poll(() => held.length).toBe(1);
    const window = desktop.windows.create({ width: 300, height: 200 });
    await window.page.load('data:text/html,<title>alive</title>');
    expect(window.page.title()).toBe('alive');
    // A lookup that gets no script ends as null. The second one starts after the first has ended,
    // and the count below shows that it does not ask the server again.
    expect([await asked, await desktop.network.proxyFor('https://b.test/')]).toEqual([null, null]);
    expect(held).toHaveLength(1);
    // A response still open would keep the server from closing.
    held[0]?.end();
  });
});

describe('a proxy that the settings name themselves', () => {
  const { desktop } = realDesktop(() => {
    process.env.https_proxy = 'http://proxy.test:3128';
  });

  test('is passed by no sooner where a page holds all windows up', async () => {
    signalHost('SIGSTOP');
    const asked = desktop.network.proxyFor('https://a.test/');
    // A lookup that gave up within these 11 seconds would come out as something other than the
    // named proxy.
    await wait(systemClock, 11_000);
    signalHost('SIGCONT');
    expect(await asked).toMatchObject({ host: 'proxy.test', port: 3128 });
  });
});
