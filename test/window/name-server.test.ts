/*
 * Checks that a call set up by a page finds its server through the program's own resolver and not
 * through the system's name server. As root, the window host runs in a mount namespace whose
 * resolv.conf names a server played here, which records each question it gets. The resolver handed
 * to the desktop records names as well, so the two lists show which way a lookup went.
 */
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { afterAll, expect, test } from 'vitest';
import { realDesktop, WINDOW_HOST } from './real-desktop.ts';

/** Only root may play a name server. */
const isRoot = process.getuid?.() === 0;
const ADDRESS = '127.0.0.54';
const HOST = 'calls.example.com';

const questions: string[] = [];
const nameServer = createSocket('udp4', (question, { port, address }) => {
  questions.push(question.toString('latin1'));
  // Only the two bytes of flags change; the id and the question go back as they came, so the asker
  // can match the answer.
  question.writeUInt16BE(0x8183, 2); // There is no such name.
  nameServer.send(question, port, address);
});
afterAll(() => nameServer.close());

/**
 * The bind mount covers resolv.conf only within the namespace. The tmpfs on /mnt gives the file a
 * place that vanishes with it.
 */
const ASK_OURS = `mount -t tmpfs tmpfs /mnt && echo nameserver ${ADDRESS} >/mnt/ours &&
  mount --bind /mnt/ours /etc/resolv.conf && exec "$@"`;
const IN_OWN_WORLD = ['unshare', '--mount', 'sh', '-c', ASK_OURS, 'sh'] as const;
/** What the program itself has looked for. */
const found: string[] = [];
const { desktop } = realDesktop(
  async () => {
    if (isRoot) await once(nameServer.bind(53, ADDRESS), 'listening');
  },
  undefined,
  {
    async resolve(name) {
      found.push(name);
      // Every name leads to this computer, so the call reaches no outside server.
      return ['127.0.0.1'];
    },
  },
  isRoot ? [...IN_OWN_WORLD, ...WINDOW_HOST.command] : WINDOW_HOST.command,
);

test.runIf(isRoot)('a call from a page asks no name server past the program', async () => {
  const { page } = desktop.windows.create({ width: 300, height: 200 });
  await page.load('data:text/html,');
  await page.run(`
    const urls = 'turn:${HOST}:3478?transport=tcp';
    const call = new RTCPeerConnection({ iceServers: [{ urls, username: 'a', credential: 'b' }] });
    call.createDataChannel('');
    call.setLocalDescription();
  `);
  // The engine has looked for it by then, if it does.
  await expect.poll(() => found).toContain(HOST);
  // An empty list says something only after the wait above: by then the name has been looked for.
  expect(questions).toEqual([]);
});
