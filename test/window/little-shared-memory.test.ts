/*
 * Gives the window host a mount namespace of its own, where /dev/shm is a small tmpfs. One test
 * asks the host's Python code directly whether shared memory is lacking, under several mount
 * options; the other loads a page with many scripts through a real desktop. Both are skipped
 * unless the trial mount at the top succeeds.
 */
import { spawnSync } from 'node:child_process';
import { expect, onTestFinished, test } from 'vitest';
import { serve } from '../../development/http.ts';
import { HOST_FOLDER, realDesktop, WINDOW_HOST } from './real-desktop.ts';

/** In a world of its own, where programs share as much memory as in a container. */
const IN_CONTAINER = ['unshare', '--mount', '--map-root-user', 'sh', '-c'] as const;
const SHARE_LITTLE = 'mount -t tmpfs -o size=64m tmpfs /dev/shm';

/**
 * The word sh after the script becomes its $0, so "$@" is exactly the host's command, and exec
 * runs it only once the mount has succeeded.
 */
const { desktop } = realDesktop(undefined, undefined, undefined, [
  ...IN_CONTAINER,
  `${SHARE_LITTLE} && exec "$@"`,
  'sh',
  ...WINDOW_HOST.command,
]);
const [program, ...words] = IN_CONTAINER;
const { status } = spawnSync(program, [...words, SHARE_LITTLE]);

test.skipIf(status !== 0).each([
  ['has room', 'size=64m', 1, 'False'],
  ['is small', 'size=16m', 1, 'True'],
  ['is full', 'size=64m', 60, 'True'],
  ['can only be read', 'size=64m,ro', 0, 'True'],
  ['takes no more files', 'size=64m,nr_inodes=2', 1, 'True'],
])('the memory that programs share %s', (_, options, filled, lacks) => {
  // HOST_FOLDER follows the script and is therefore its $0. A fill of 0 skips fallocate, which a
  // read-only mount would refuse.
  const script = `mount -t tmpfs -o ${options} tmpfs /dev/shm
    [ ${filled} = 0 ] || fallocate -l ${filled}m /dev/shm/file
    cd "$0" && python3 -c 'from limits import processes as own
own.MOST_FILES = 16
print(own.lacks_shared_memory())'`;
  const { stdout } = spawnSync(program, [...words, script, HOST_FOLDER], { encoding: 'utf8' });
  expect(stdout).toBe(`${lacks}\n`);
});

test.skipIf(status !== 0)('pages load where programs share little memory', async () => {
  const { origin, close } = await serve((request, response) => {
    const isPage = request.url === '/';
    response.setHeader('content-type', isPage ? 'text/html' : 'text/javascript');
    const scripts = Array.from({ length: 100 }, (_, at) => `<script src="/${at}"></script>`);
    // Each script adds one, so the page counts to 100 only if all of them arrived and ran.
    response.end(isPage ? `<script>loaded = 0</script>${scripts.join('')}` : 'loaded += 1');
  });
  onTestFinished(close);
  const { page } = desktop.windows.create({ width: 300, height: 200 });
  await page.load(`${origin}/`);
  expect(await page.value('loaded')).toBe(100);
});
