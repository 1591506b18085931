/*
 * Answers GET and HEAD requests from what it holds in memory: files are read as the server opens,
 * while a page's HTML is built for each request. A path is sought among the pages first, then
 * among the files; the bare root is redirected, and anything else gets 404. Every answer goes out
 * through one helper, which adds the protecting headers.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { isInterfaceLanguage } from '../../src/shared/interface-language.ts';
import { cookieIn } from '../shared/cookies.ts';
import type { LocalProgram } from '../shared/local-program.ts';
import { serveLoopback } from '../shared/loopback-server.ts';
import { PANEL_PLACES } from './app/panels/panel-places.ts';
import { type PageFile, readPageFiles } from './page-files.ts';
import { PAGE_PROTECTION, type PageName, pageHtml } from './page-html.ts';

/** Serves the workspace's pages and what they are made of, but nothing that the workspace holds. */
export const pageServer: LocalProgram<never, 'appDirectory', never> = {
  name: 'pages',
  secrets: [],
  settings: ['appDirectory'],
  peers: [],

  async open({ hop, settings }) {
    const files = await readPageFiles(settings.appDirectory);
    return serveLoopback({ hop, answer: (request, response) => answer(files, request, response) });
  },
};

const PAGES: ReadonlyMap<string, PageName> = new Map([
  ['/desktop', 'desktop'],
  ['/file', 'file'],
  ['/sign-in', 'sign-in'],
  ...[...PANEL_PLACES.keys()].map(path => [path, 'panel'] as const),
]);

function answer(
  files: ReadonlyMap<string, PageFile>,
  { method, url = '', headers }: IncomingMessage,
  response: ServerResponse,
) {
  const reply = (status: number, more: Record<string, string>, body: string | Uint8Array = '') => {
    // Counted in bytes, not characters: "é" is one character but two bytes, and too small a length
    // would break the answer.
    const length = Buffer.byteLength(body);
    response.writeHead(status, { ...PAGE_PROTECTION, ...more, 'content-length': length });
    // HEAD gets the length that GET would, without the body.
    response.end(method === 'HEAD' ? undefined : body);
  };
  if (method !== 'GET' && method !== 'HEAD') return reply(405, { allow: 'GET, HEAD' });

  // The query plays no part: "/desktop?x=1" is looked up as "/desktop".
  const [path = ''] = url.split('?');
  const page = PAGES.get(path);
  const file = files.get(path);
  if (page) {
    // The shell sets this cookie before it loads a page.
    const chosen = cookieIn(headers.cookie, 'app_language');
    // A missing, repeated or unknown language falls back to English.
    const html = pageHtml(page, isInterfaceLanguage(chosen) ? chosen : 'en');
    reply(200, { 'content-type': 'text/html; charset=utf-8' }, html);
  } else if (file) reply(200, { 'content-type': file.type }, file.body);
  else if (path === '/') reply(302, { location: '/desktop' });
  else reply(404, {});
}
