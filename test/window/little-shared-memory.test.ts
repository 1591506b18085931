import { spawnSync } from 'node:child_process';
import { expect, onTestFinished, test } from 'vitest';
import { serve } from '../../development/http.ts';
import { realDesktop, WINDOW_HOST } from './real-desktop.ts';

/** In a world of its own, where programs share as much memory as in a container. */
const IN_CONTAINER = ['unshare', '--mount', '--map-root-user', 'sh', '-c'] as const;
const SHARE_LITTLE = 'mount -t tmpfs -o size=64m tmpfs /dev/shm';

const { desktop } = realDesktop(undefined, undefined, undefined, [
  ...IN_CONTAINER,
  `${SHARE_LITTLE} && exec "$@"`,
  'sh',
  ...WINDOW_HOST.command,
]);
const [program, ...words] = IN_CONTAINER;
const { status } = spawnSync(program, [...words, SHARE_LITTLE]);

test.skipIf(status !== 0)('pages load where programs share little memory', async () => {
  const { origin, close } = await serve((request, response) => {
    const isPage = request.url === '/';
    response.setHeader('content-type', isPage ? 'text/html' : 'text/javascript');
    const scripts = Array.from({ length: 100 }, (_, at) => `<script src="/${at}"></script>`);
    response.end(isPage ? `<script>loaded = 0</script>${scripts.join('')}` : 'loaded += 1');
  });
  onTestFinished(close);
  const { page } = desktop.windows.create({ width: 300, height: 200 });
  await page.load(`${origin}/`);
  expect(await page.value('loaded')).toBe(100);
});
