/*
 * Defines what a site is, a function from one visit to an answer, and gives the sites three common
 * ways to answer: a page, a 404 and a redirect. Each of them writes the head and ends the
 * response, so a visit may use just one of them, once.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { type HtmlPage, htmlPage } from '../html.ts';

interface Visit {
  readonly request: IncomingMessage;
  readonly response: ServerResponse;
  readonly url: URL;
}

/** What answers at one name of the played web. */
export type Site = (visit: Visit) => unknown;

export function sendPage({ response }: Pick<Visit, 'response'>, page: HtmlPage): void {
  // The common style comes first, so a page's own rules win where both are equally specific.
  const html = htmlPage({ ...page, style: STYLE + (page.style ?? '') });
  response.writeHead(200, {
    'content-type': 'text/html; charset=utf-8',
    'cache-control': 'no-cache',
  });
  response.end(html);
}

export function sendNothing({ response }: Pick<Visit, 'response'>): void {
  response.writeHead(404, { 'content-type': 'text/plain' }).end('There is no such page here.');
}

/**
 * After a 303 the browser fetches the location with GET, so reloading the page it lands on doesn't
 * post the form again.
 */
export function sendOn({ response }: Pick<Visit, 'response'>, location: string): void {
  response.writeHead(303, { location }).end();
}

const STYLE = `
  body { max-width: 44rem; margin: 2rem auto; padding: 0 1rem; font: 1rem/1.6 system-ui, sans-serif; color: #22252b; }
  h1 { font-size: 1.6rem; } h2 { font-size: 1.1rem; margin-top: 2rem; } a { color: #1f56b8; } li { margin: 0.3rem 0; }
  label { display: block; margin: 0.8rem 0; } input:not([type=checkbox], [type=color]), select, textarea { display: block; box-sizing: border-box; width: 100%; padding: 0.5rem; font: inherit; }
  button { padding: 0.5rem 1rem; font: inherit; }
`;
