/*
 * Plays an internet in the process and checks which name the HTTPS getter holds a certificate
 * against, and that an answer which is cut short or not plain HTTP rejects instead of hanging.
 */
import { expect, test } from 'vitest';
import { httpsGet } from '../../src/platform/network/https-get.ts';
import { internetForTest } from '../support/played-internet.ts';

const asked = { headers: {}, addresses: ['1.2.3.4'], signal: new AbortController().signal };

test.each([
  ['radio.example.com', 'radio.example.com'],
  ['1.2.3.4', '1.2.3.4'],
  ['[2606:4700::1111]', '2606:4700::1111'],
])('%s must show a certificate for %s', async (host, expected) => {
  const { answer, network, tls } = await internetForTest();
  answer(host, (_, response) => response.end());
  const names: string[] = [];
  // Node takes an undefined result as a match, so this records the name and lets every certificate
  // pass.
  const checkServerIdentity = (name: string) => void names.push(name);
  await httpsGet({ network, tls: { ...tls, checkServerIdentity } })(`https://${host}/`, asked);
  expect(names).toEqual([expected]);
});

test.each([
  [
    'turns to another protocol',
    'HTTP/1.1 101 Else\r\nConnection: upgrade\r\nUpgrade: else\r\n\r\n',
  ],
  ['speaks another from the start', 'ICY 200 OK\r\n\r\n'],
  ['leaves amid its answer', 'HTTP/1.1 200 OK\r\n'],
])('fails at once when the server %s', async (_, sent) => {
  const internet = await internetForTest();
  // The bytes go out on the raw socket, past the HTTP server's own response, which could not
  // produce such broken heads.
  internet.answer('radio.example.com', ({ socket }) => socket.end(sent));
  await expect(httpsGet(internet)('https://radio.example.com/', asked)).rejects.toThrow();
});
