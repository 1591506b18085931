/*
 * Plays the workspace's backend to its pages from memory: requests are answered from maps, and
 * pages that follow a list over a WebSocket are sent it whole after a change. The returned
 * `listener` fits an HTTP server, and `follow` takes the sockets. A test works on the same maps
 * and `state` that the answers are read from, so what it puts there shows in later answers.
 */
import type { IncomingMessage, RequestListener } from 'node:http';
import { buffer } from 'node:stream/consumers';
import type { WebSocket } from 'ws';
import { showFile } from '../../programs/backend/web/send-file.ts';
import { PANEL_PLACES } from '../../programs/pages/app/panels/panel-places.ts';
import { readPageFiles } from '../../programs/pages/page-files.ts';
import { pageHtml } from '../../programs/pages/page-html.ts';
import { shownAs } from '../../programs/shared/shown-files.ts';
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts';
import { SHIPPED_LAYOUT } from '../support/shipped.ts';

const PAGE = 60;
const changedAt = new Date(0).toISOString();

export const idOf = (place: number) => `00000000-0000-4000-8000-${String(place).padStart(12, '0')}`;

interface List {
  readonly listed: Map<string, unknown>;
  readonly pages: Set<WebSocket>;
}

function tellPages({ listed, pages }: List) {
  for (const page of pages) page.send(JSON.stringify([...listed.values()]));
}

/** The workspace's page at `/desktop`, and a backend in memory that it keeps its things in. */
export function playedWorkspace(notes: number, language: InterfaceLanguage = 'en') {
  /** By the notes' ids. */
  const held = new Map(
    Array.from({ length: notes }, (_, place) => [idOf(place), `Note ${place}. `]),
  );
  /**
   * The ids of all notes in their order. Those of deleted notes stay, so that a restored note keeps
   * its position.
   */
  const order = new Set(held.keys());
  const files = new Map<string, Uint8Array>();
  /** What pages change and follow, by the address. */
  const lists = new Map<string, List>(
    ['/ws/kept', '/ws/tasks'].map(room => [room, { listed: new Map(), pages: new Set() }]),
  );
  // Read anew at each request or new follower, so a test can switch these in the middle of a run.
  const state = { isAway: false, takesNoFiles: false, listsAfterMs: 0 };

  async function answer(
    request: IncomingMessage,
  ): Promise<[number, string | Uint8Array, type?: string]> {
    const { method, url = '' } = request;
    const { pathname, searchParams } = new URL(url, 'http://workspace');
    const file = (await readPageFiles(SHIPPED_LAYOUT.pagesAppDirectory)).get(pathname);
    if (file) return [200, file.body];
    if (pathname === '/desktop') return [200, pageHtml('desktop', language)];
    if (pathname === '/file') return [200, pageHtml('file', language)];
    if (PANEL_PLACES.has(pathname)) return [200, pageHtml('panel', language)];
    // Pages and their files are answered above this, so a page still opens while its backend is
    // away.
    if (state.isAway) return [503, ''];
    if (pathname === '/ws/session') return [200, JSON.stringify({ createdAt: changedAt })];
    const id = /[^/]*$/.exec(pathname)?.[0] ?? '';
    const given = await buffer(request);
    if (pathname.startsWith('/ws/files/')) {
      // This never settles, so the upload stays under way until the page gives up.
      if (method === 'PUT' && state.takesNoFiles) return new Promise(() => {});
      if (method === 'PUT') files.set(id, given);
      if (method === 'DELETE') files.delete(id);
      return method === 'GET' ? [files.has(id) ? 200 : 404, files.get(id) ?? ''] : [200, '{}'];
    }
    if (method === 'GET' && pathname.startsWith('/ws/kept/'))
      // Else the engine would lay out a whole document as one line of text.
      return [200, files.get(pathname.split('/')[3] ?? '') ?? '', shownAs(pathname).type];
    // An address names either a list or one entry in it: `/ws/tasks/a1` has the id `a1`, and
    // cutting three characters off its end leaves `/ws/tasks`.
    const list = lists.get(pathname) ?? lists.get(pathname.slice(0, -id.length - 1));
    if (list) {
      if (method === 'PUT') list.listed.set(id, JSON.parse(String(given)));
      // A DELETE with a body names several ids in it; without one, the id in the address goes.
      const gone = given.length > 0 ? JSON.parse(String(given)) : [id];
      if (method === 'DELETE') for (const id of gone) list.listed.delete(id);
      tellPages(list);
      return [200, ''];
    }
    if (method === 'PUT') held.set(id, JSON.parse(String(given)).text);
    if (method === 'DELETE') held.delete(id);
    if (method === 'POST') return [200, JSON.stringify({ notes: [], more: false })];
    if (method !== 'GET') return [200, '{"revision":1}'];
    const after = searchParams.get('id');
    // Adding a known id leaves it where it was. With notes 0, 1 and 2, deleting 1 and putting it
    // back makes `held` run 0, 2, 1, while this order still gives 0, 1, 2.
    for (const id of held.keys()) order.add(id);
    const ids = [...order].filter(id => held.has(id));
    // Of 130 notes, the first answer starts at 0, the one after note 59 at 60, and the one after
    // note 119 at 120, with the last ten and `more` false. An id that is not held gives -1 + 1,
    // which starts over at 0.
    const from = after ? ids.indexOf(after) + 1 : 0;
    const page = ids.slice(from, from + PAGE).map(id => ({ id, text: held.get(id), changedAt }));
    return [200, JSON.stringify({ notes: page, more: from + PAGE < ids.length })];
  }

  const listener: RequestListener = (request, response) => {
    const [path = ''] = request.url?.split('?') ?? [];
    const shown = files.get(path.split('/')[3] ?? '');
    // The id stands third in an address such as `/ws/kept/a1/song.mp3`. Requests for a part of a
    // file go past `answer`, so they are served even while `isAway` is set.
    if (shown && request.headers.range) {
      const read = async function* (start?: number, end?: number) {
        yield Buffer.from(shown.subarray(start, end));
      };
      const file = { length: shown.length, read, close: async () => {} };
      // The person went on to another place before this part was whole.
      return void showFile(request, response, file, path).catch(() => {});
    }
    answer(request).then(
      ([status, body, type]) =>
        response.writeHead(status, type ? { 'content-type': type } : {}).end(body),
      // The page has gone before its request was whole.
      () => response.destroy(),
    );
  };
  const follow = (page: WebSocket, { url = '' }: IncomingMessage) => {
    const list = lists.get(url);
    // The list is read when the timer fires, so it holds what changed meanwhile. The page joins at
    // once and may hear of a change before this first list.
    const tell = () => page.send(JSON.stringify([...(list?.listed.values() ?? [])]));
    setTimeout(tell, state.listsAfterMs);
    list?.pages.add(page);
  };
  /** Of what its pages do, as far as they told it. */
  const underWay = () => lists.get('/ws/tasks')?.listed.size;
  /** A file of the person's own. */
  function keep(place: number, name: string, content: string | Uint8Array = '') {
    const id = idOf(place);
    files.set(id, Buffer.from(content));
    const file = { id, name, size: content.length, keptAt: changedAt };
    const list = lists.get('/ws/kept');
    list?.listed.set(id, file);
    if (list) tellPages(list);
  }
  return { listener, follow, held, files, state, underWay, keep };
}
