/*
 * Tests both ends of a local program. The first half runs one inside this process, with an event
 * emitter in place of the parent process: messages go in through say, and answers, exit codes and
 * calls of open are recorded. The second half starts the loopback server on a real port and speaks
 * to it mostly over raw sockets. Servers put on the closing list are closed after each test.
 */
import { EventEmitter } from 'node:events';
import { createConnection } from 'node:net';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { runLocalProgram } from '../../../programs/shared/local-program.ts';
import { serveLoopback } from '../../../programs/shared/loopback-server.ts';
import { parentPort } from '../../../programs/shared/parent-port.ts';
import { ProgramError } from '../../../programs/shared/program-error.ts';
import { encodeForChannel } from '../../../src/shared/contracts/child-protocol.ts';
import { settled } from '../../support/manual-clock.ts';

const HOP = new Uint8Array(32).fill(1);
const KEY = new Uint8Array(32).fill(2);
/**
 * Holds one secret, more, that the program below does not declare, to show that it is not handed
 * on.
 */
const START = {
  type: 'kelvora-local/start',
  protocol: 1,
  child: 'backend',
  secrets: { hop: HOP, fileStorage: KEY, more: KEY },
  settings: { workspace: 'local' },
  peers: { engine: { port: 4000, hopSecret: KEY } },
};

/** The main side as a program sees it, with what the program answered it. */
function mainSide(
  open = async () => ({ port: 5000, close: () => {} }),
  platform: NodeJS.Platform = 'linux',
) {
  const parent = new EventEmitter();
  const answers: unknown[] = [];
  const exit = vi.fn();
  const opened = vi.fn(open);
  const port = parentPort(
    Object.assign(parent, {
      // push returns the new length, so send answers true, as a channel does that took the
      // message.
      send: (message: unknown) => answers.push(message) > 0,
    }) as unknown as NodeJS.Process,
  );
  runLocalProgram(
    {
      name: 'backend',
      secrets: ['fileStorage'],
      settings: ['workspace'],
      peers: ['engine'],
      open: opened,
    },
    { port, exit, platform },
  );
  const say = async (message: unknown) => {
    // The trip through JSON stands for the channel between processes. Byte arrays would not
    // survive it without the encoding.
    parent.emit('message', JSON.parse(JSON.stringify(encodeForChannel(message))));
    await settled();
  };
  return { parent, answers, exit, opened, say };
}

describe('a local program', () => {
  it('starts once with what it needs, answers health and leaves on stop', async () => {
    const { answers, exit, opened, say } = mainSide();
    await say(START);
    await say(START);
    expect(opened).toHaveBeenCalledOnce();
    // open is typed without parameters, so the index has to be forced past the type checker. The
    // undeclared secret must be missing from what it was given.
    expect(opened.mock.calls[0]?.[0 as never]).toEqual({
      hop: HOP,
      secrets: { fileStorage: KEY },
      settings: { workspace: 'local' },
      peers: { engine: { port: 4000, hopSecret: KEY } },
    });
    await say({ type: 'kelvora-local/health', id: 7 });
    await say({ type: 'kelvora-local/stop', reason: 'quit', graceMs: 1 });
    expect(answers).toEqual([
      { type: 'kelvora-local/ready', port: 5000 },
      { type: 'kelvora-local/health', id: 7, ok: true },
      { type: 'kelvora-local/stopping' },
    ]);
    expect(exit).toHaveBeenCalledExactlyOnceWith(0);
  });

  it('leaves when the main side is gone', async () => {
    const { parent, exit, say } = mainSide();
    await say(START);
    parent.emit('disconnect');
    await settled();
    expect(exit).toHaveBeenCalledExactlyOnceWith(0);
  });

  it.each([
    ['a secret that is too short', { ...START, secrets: { hop: HOP, fileStorage: HOP.slice(1) } }],
    ['a peer without a port', { ...START, peers: { engine: { hopSecret: KEY } } }],
    ['another protocol', { ...START, protocol: 2 }],
  ])('refuses %s', async (_, start) => {
    const { answers, opened, say } = mainSide();
    // Swallows the one error line that a refusal may print.
    vi.spyOn(console, 'error').mockImplementationOnce(() => {});
    await say(start);
    expect(opened).not.toHaveBeenCalled();
    expect(answers).toEqual([{ type: 'kelvora-local/fatal', code: 'LOCAL_PROGRAM_START_INVALID' }]);
  });

  it('is given up for its own refusals and tried again after any other failure', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {});
    // The second is how the system refuses a folder.
    for (const code of ['LOCAL_ENGINE_LOCKED', 'EACCES']) {
      const refusing = mainSide(() => Promise.reject(new ProgramError(code)));
      await refusing.say(START);
      expect(refusing.answers).toEqual([{ type: 'kelvora-local/fatal', code }]);
    }
    // An ordinary error sends no fatal answer and only exits with 1, which leaves room for another
    // try. On win32 the same goes for EACCES, which is fatal on linux above.
    const fault = mainSide(() => Promise.reject(new TypeError('a fault')));
    // There it may be a virus scanner that has a file open for a moment.
    const held = mainSide(() => Promise.reject(new ProgramError('EACCES')), 'win32');
    for (const failing of [fault, held]) {
      await failing.say(START);
      expect(failing.answers).toEqual([]);
      expect(failing.exit).toHaveBeenCalledExactlyOnceWith(1);
    }
  });
});

describe('the loopback server', () => {
  const closing: (() => Promise<void>)[] = [];
  // splice(0) empties the list while handing it over, so the next round does not close the same
  // servers again.
  afterEach(() => Promise.all(closing.splice(0).map(close => close())));

  async function serve() {
    const server = await serveLoopback({
      hop: HOP,
      answer: (_, response) => response.end('served'),
      upgrade: (_, socket) => socket.end('HTTP/1.1 101 Switching Protocols\r\n\r\n'),
    });
    closing.push(server.close);
    return server;
  }

  // 32 bytes of 1 read AQEBAQEB and so on. Replacing the first AQ by AB below therefore gives a
  // wrong secret of the right length.
  const secret = Buffer.from(HOP).toString('base64url');
  const header = `x-kelvora-local-hop: ${secret}\r\n`;
  const upgrade = 'connection: upgrade\r\nupgrade: websocket\r\n';

  it.each([
    ['the secret', header, 200],
    ['no secret', '', 403],
    ['the secret twice', header + header, 403],
    ['another secret', header.replace('AQ', 'AB'), 403],
    ['an upgrade with the secret', upgrade + header, 101],
    ['an upgrade without it', upgrade, 403],
  ])('answers a request with %s', async (_, headers, status) => {
    const { port } = await serve();
    // Written by hand on a socket, so that the same header can really go out twice. The status
    // line is in the first data that arrives.
    const socket = createConnection(port, '127.0.0.1');
    socket.write(`GET / HTTP/1.1\r\nhost: x\r\n${headers}\r\n`);
    const [answer] = (await new Promise(resolve =>
      socket.once('data', data => resolve([data])),
    )) as [Buffer];
    socket.destroy();
    expect(answer.toString()).toMatch(new RegExp(`^HTTP/1.1 ${status} `));
  });

  it('keeps a free connection far longer than the front does', async () => {
    const { port } = await serve();
    const headers = { 'x-kelvora-local-hop': secret };
    const response = await fetch(`http://127.0.0.1:${port}/`, { headers });
    // Node states here, in seconds, how long the server keeps an idle connection.
    expect(response.headers.get('keep-alive')).toBe('timeout=60');
  });

  it('is not kept from its own callers by any number of silent strangers', async () => {
    const { port } = await serve();
    const own = createConnection(port, '127.0.0.1');
    const ask = async () => {
      own.write(`GET / HTTP/1.1\r\nhost: x\r\n${header}\r\n`);
      return String(await new Promise(resolve => own.once('data', resolve)));
    };
    // The own connection has been served once before the strangers come, and must still be served
    // after the first of them has been closed.
    await ask();
    const strangers = Array.from({ length: 520 }, () =>
      createConnection(port, '127.0.0.1').on('error', () => {}),
    );
    await new Promise(resolve => strangers[0]?.once('close', resolve));
    expect(await ask()).toContain('200 OK');
    for (const socket of [own, ...strangers]) socket.destroy();
  });

  it('answers the next request too after one of which it read only a part', async () => {
    const { port, close } = await serveLoopback({
      hop: HOP,
      async answer(request, response) {
        // Leaves the body after its first chunk. Without destroyOnReturn: false, breaking out of
        // the loop would destroy the request, and its connection could not carry the answer. A GET
        // has no body, so the loop ends by itself.
        for await (const _ of request.iterator({ destroyOnReturn: false })) break;
        response.end(request.url);
      },
    });
    closing.push(close);
    const socket = createConnection(port, '127.0.0.1').on('error', () => {});
    let answers = '';
    socket.on('data', data => {
      answers += data;
    });
    const body = Buffer.alloc(3_000_000);
    socket.write(
      `PUT /film HTTP/1.1\r\nhost: x\r\n${header}content-length: ${body.length}\r\n\r\n`,
    );
    socket.write(body);
    await expect.poll(() => answers).toContain('/film');
    // Goes over the same socket, so the server must first get past what is left of the 3,000,000
    // bytes before it can see this request.
    socket.write(`GET /next HTTP/1.1\r\nhost: x\r\n${header}\r\n`);
    await expect.poll(() => answers).toContain('/next');
    socket.destroy();
  });

  it('closes at once although a connection stays open', async () => {
    const { port, close } = await serve();
    const socket = createConnection(port, '127.0.0.1').on('error', () => {});
    await new Promise(resolve => socket.once('connect', resolve));
    // The client hears of the connection as soon as the system has made it, which may be before
    // the server has accepted it. The pause gives the server time to hold it.
    await new Promise(resolve => setTimeout(resolve, 20));
    await close();
    socket.destroy();
  });
});
