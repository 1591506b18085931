import { subscribe, unsubscribe } from 'node:diagnostics_channel';
import { connect } from 'node:net';
import { expect, it, onTestFinished, vi } from 'vitest';
import { serveLoopback } from '../../programs/shared/loopback-server.ts';
import { frontRig } from '../main/local/front/front-rig.ts';

async function programDoor() {
  const hop = Buffer.alloc(32, 1);
  const { port, close } = await serveLoopback({ hop, answer: (_, response) => response.end() });
  onTestFinished(close);
  return connect(port, '127.0.0.1').on('error', () => {});
}

it.each([
  ['the front', async () => (await frontRig()).connect()],
  ['a local program', programDoor],
])('%s looks at one request of a stranger, however many are sent ahead', async (_, open) => {
  const looked = vi.fn();
  subscribe('http.server.request.start', looked);
  onTestFinished(() => void unsubscribe('http.server.request.start', looked));
  const stranger = await open();
  stranger.resume().write('GET / HTTP/1.1\r\nhost: x\r\n\r\n'.repeat(10_000));
  await new Promise(resolve => stranger.once('close', resolve));
  expect(looked).toHaveBeenCalledOnce();
});
