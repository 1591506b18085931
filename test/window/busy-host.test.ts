import { afterAll, expect, test } from 'vitest';
import { openOutsideSite } from './outside-site.ts';
import { playedHost, realDesktop } from './real-desktop.ts';

/** The window host, which works long over the clipboard, just when it has asked the engine something. */
const BUSY = `
import runpy, sys, time
sys.path.insert(0, sys.argv[1])
import wire
from computer import clipboard
from limits import flood_guard
readers = []
def read_later():
    readers.append(wire.Later())
    return readers[-1]
wire.operation("clipboard.read")(read_later)
beat = flood_guard.FloodGuard._beat
def beat_and_work(guard):
    beat(guard)
    if readers:
        end = time.thread_time() + 2
        while time.thread_time() < end:
            pass
        readers.pop().answer([])
flood_guard.FloodGuard._beat = beat_and_work
runpy.run_path(sys.argv[1] + "/main.py", run_name="__main__")`;

const site = await openOutsideSite();
afterAll(site.close);
const { desktop } = realDesktop(site.trustIn, undefined, site.ways, playedHost(BUSY));

test('no page pays for what the window host itself works at', async () => {
  const { page } = desktop.windows.create({ width: 300, height: 200 });
  await page.load(site.url('/page'));
  await desktop.clipboard.read();
  // By now it has judged who held it up the first time.
  await desktop.clipboard.read();
  expect(page.isCrashed()).toBe(false);
});
