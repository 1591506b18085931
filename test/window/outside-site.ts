import type { IncomingHttpHeaders, IncomingMessage, ServerResponse } from 'node:http';
import { createServer } from 'node:https';
import { tone } from '../../development/web/tone.ts';
import {
  generateCertificateKeyPair,
  spkiPinOf,
} from '../../src/main/local/vault/certificate/installation-certificate.ts';
import { createBrowserPeerGuard } from '../../src/main/web-safety/local-browser-peer-guard.ts';
import type { Desktop } from '../../src/platform/desktop.ts';
import { connectToFirst } from '../../src/platform/network/connect-to-first.ts';
import type { PeerJudge } from '../../src/platform/sessions.ts';
import type { PlayedInternet } from '../support/played-internet.ts';
import { portOf } from './port-of.ts';
import { certificateOf } from './private-site.ts';

/** Plays the internet: an address of this computer that nothing else of the program listens on. */
const INTERNET = '127.0.0.2';

interface OutsideSite {
  /** Such as `url('/links')`; each name under `example.com` is a site of its own. */
  url(path: string, host?: string): string;
  /** The same pages, but nobody vouches for the server. */
  untrustedUrl(path: string, host?: string): string;
  /** A page of the test's own, from now on. */
  serve(path: string, html: string): void;
  /** What was asked for, oldest first: host and path with query, after `sent to ` if it was posted. */
  readonly visits: readonly string[];
  /** Lets the engine trust this server's own key; before it starts. */
  readonly trustIn: (
    desktop: Pick<Desktop, 'application'>,
    ...otherPins: readonly (string | undefined)[]
  ) => void;
  /** For the desktop's network: every name leads to the played internet, also at the usual port. */
  readonly ways: PlayedInternet['ways'];
  /** In place of the program's own guard, which rightly lets no page near this computer. */
  readonly admitsPeer: PeerJudge;
  readonly close: () => void;
}

/**
 * Pages from outside, which the fence around a partition lets through as it does true ones:
 *
 *     const site = await openOutsideSite();
 *     const { desktop } = realDesktop(site.trustIn, undefined, site.ways);
 *     afterAll(site.close);
 *     fenceOn(desktop, site.admitsPeer).fence.applyFilterToPartition('persist:browser');
 */
export async function openOutsideSite(): Promise<OutsideSite> {
  const visits: string[] = [];
  const own = new Map<string, string>();
  function answer(request: IncomingMessage, response: ServerResponse) {
    const { method, url = '/', headers } = request;
    const { pathname, searchParams } = new URL(url, 'https://outside');
    const what = method === 'POST' ? 'sent to ' : '';
    visits.push(`${what}${headers.host?.split(':')[0]}${url}`);
    if (visits.length > MOST_VISITS) visits.splice(0, MOST_VISITS / 2);
    const special = ANSWERS[pathname];
    if (special !== undefined) special(response, searchParams, headers);
    else sendPage(response, own.get(pathname) ?? PAGES[pathname] ?? `<title>${pathname}</title>`);
  }
  const keys = generateCertificateKeyPair();
  const trusted = createServer(certificateOf(keys), answer);
  const untrusted = createServer(certificateOf(), answer);
  const [port, untrustedPort] = await Promise.all(
    [trusted, untrusted].map(server => portOf(server, INTERNET)),
  );
  const guard = createBrowserPeerGuard();

  return Object.freeze<OutsideSite>({
    url: (path: string, host = HOST) => `https://${host}:${port}${path}`,
    untrustedUrl: (path: string, host = HOST) => `https://${host}:${untrustedPort}${path}`,
    serve: (path: string, html: string) => void own.set(path, html),
    visits,
    trustIn(
      { application }: Pick<Desktop, 'application'>,
      ...otherPins: readonly (string | undefined)[]
    ) {
      const pins = [spkiPinOf(keys.publicKey), ...otherPins].filter(Boolean);
      application.switches.append('ignore-certificate-errors-spki-list', pins.join());
    },
    ways: {
      resolve: async () => [INTERNET],
      connectTo: (addresses, to, patience) =>
        connectToFirst(addresses, (to === 443 && port) || to, patience),
    },
    admitsPeer: (address: string) => address === INTERNET || guard(address),
    close() {
      for (const server of [trusted, untrusted]) {
        server.close();
        server.closeAllConnections();
      }
    },
  });
}

const HOST = 'outside.example.com';
/** A page that asks without an end would fill the memory that is measured beside it. */
const MOST_VISITS = 20_000;

/** Any other path is an empty page with the path as its title. */
const PAGES: Readonly<Record<string, string>> = {
  '/links': `<title>Links</title>
    <a id="link" href="/linked">link</a>
    <a id="place" href="#place">place on this page</a>
    <a id="redirect" href="/redirect?to=/linked">link that leads on</a>
    <a id="new-window" href="/linked" target="_blank">link with a window of its own</a>
    <button id="popup" onclick="made = open('/linked', 'popup', 'width=300,height=200')">popup</button>
    <a id="mail" href="mailto:dana@example.com">mail</a>
    <a id="phone" href="tel:+4930123456">phone</a>
    <a id="file" href="/file?length=300000">file</a>
    <a id="word" href="ms-word:ofe|u|https://files.example.com/notes.docx">document</a>`,
  '/titles': `<title>First</title>
    <button onclick="document.title = 'Second כותרת'">change the title</button>`,
  /** Chromium needs seconds to draw each frame of its animation. */
  '/layers': `<title>layers</title><style>
      div { position: fixed; inset: 10%; background: #f002; backdrop-filter: blur(20px);
        animation: turn 1s linear infinite }
      @keyframes turn { to { transform: rotate(1turn) } }
    </style><script>document.write('<div></div>'.repeat(200))</script>`,
  '/sound': '<title>Sound</title><audio src="/tone" autoplay loop></audio>',
  // The engine asks nobody who has not touched the page.
  '/unsaved': `<title>Unsaved</title><textarea autofocus></textarea><script>
    onbeforeunload = event => { event.preventDefault(); return 'stay'; };
  </script>`,
};

const ANSWERS: Readonly<
  Record<
    string,
    (response: ServerResponse, asked: URLSearchParams, headers: IncomingHttpHeaders) => void
  >
> = {
  '/redirect': (response, asked) =>
    response.writeHead(302, { location: asked.get('to') ?? '/' }).end(),
  /** For one who says that they are dana, with the password `secret`. */
  '/private'(response, _, { authorization }) {
    if (authorization === `Basic ${Buffer.from('dana:secret').toString('base64')}`) {
      return sendPage(response, '<title>private</title>');
    }
    response.writeHead(401, { 'www-authenticate': 'Basic realm="private"' });
    return response.end('<title>for strangers</title>');
  },
  /** Lives apart from whoever has opened it, as some pages for signing in do. */
  '/apart'(response) {
    response.setHeader('cross-origin-opener-policy', 'same-origin');
    sendPage(response, '<title>apart</title>');
  },
  /** Asks Chromium for a process of its own when it is loaded in a frame. */
  '/own-process'(response) {
    response.setHeader('origin-agent-cluster', '?1');
    sendPage(response, '<title>own process</title>');
  },
  /** Nobody keeps it. */
  '/receipt': response => {
    response.setHeader('cache-control', 'no-store');
    sendPage(response, '<title>Receipt</title>');
  },
  '/broken': response => response.writeHead(500).end(),
  /** An error whose page takes itself away, and lives on. */
  '/emptied': response =>
    response.writeHead(500, { 'content-type': 'text/html' }).end(`<script>
      onload = () => document.documentElement.replaceChildren(
        document.createElement('head'), document.createElement('body'));</script>`),
  '/missing': response => response.writeHead(404).end('<title>Missing</title>'),
  /** Never says a word. */
  '/silent': () => {},
  /** Comes only when nobody holds the page before it back any more. */
  '/late': response => void setTimeout(() => sendPage(response, '<title>Late</title>'), 6000),
  '/tone': response => response.writeHead(200, { 'content-type': 'audio/wav' }).end(tone()),
  '/paper.pdf': response =>
    response
      .writeHead(200, { 'content-type': 'application/pdf' })
      .end('%PDF-1.4 1 0 obj<</Pages 2 0 R>>endobj 2 0 obj<</Kids[]/Count 0>>endobj'),
  '/lasting': response =>
    response.writeHead(200, { 'cache-control': 'max-age=999' }).end('lasting'),
  '/worker.js': response =>
    response.writeHead(200, { 'content-type': 'text/javascript' }).end('onfetch = () => {};'),
  /** Lives on for minutes after its page. */
  '/asking-worker.js': response =>
    response.writeHead(200, { 'content-type': 'text/javascript' }).end(`
      oninstall = event => event.waitUntil(new Promise(() => {}));
      setInterval(() => fetch('/asked-by-worker', { cache: 'no-store' }).catch(() => {}), 50);`),
  /** `/file?length=300000&name=notes.txt`; with `unsaid` nobody learns the length before its end. */
  async '/file'(response, asked) {
    await new Promise(resolve => setTimeout(resolve, Number(asked.get('after') ?? 0)));
    const length = Number(asked.get('length') ?? 1000);
    const name = encodeURIComponent(asked.get('name') ?? 'file.bin');
    response.writeHead(200, {
      'content-type': 'application/octet-stream',
      'content-disposition': `attachment; filename*=UTF-8''${name}`,
      ...(asked.has('unsaid') ? {} : { 'content-length': length }),
    });
    response.end(Buffer.alloc(length, 'a'));
  },
  /** Breaks off after every 100,000 bytes. */
  '/breaking-file'(response, _, { range }) {
    const [from, whole] = [Number(/\d+/.exec(range ?? '0')), 1_000_000];
    const part = { 'content-range': `bytes ${from}-${whole - 1}/${whole}` };
    response.writeHead(from > 0 ? 206 : 200, {
      'content-type': 'application/octet-stream',
      'content-length': whole - from,
      etag: '"always the same"',
      ...(from > 0 && part),
    });
    response.write(Buffer.alloc(100_000, 'a'), () => response.destroy());
  },
  /** Begins and comes on, but never ends. */
  '/endless-file'(response) {
    response.writeHead(200, {
      'content-type': 'application/octet-stream',
      'content-length': 1_000_000,
    });
    response.write(Buffer.alloc(100_000, 'a'));
    const more = setInterval(() => response.write('a'), 100);
    response.on('close', () => clearInterval(more));
  },
};

function sendPage(response: ServerResponse, html: string) {
  response.writeHead(200, { 'content-type': 'text/html; charset=utf-8' }).end(html);
}
