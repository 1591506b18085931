/*
 * Puts its paths behind HTTP Basic authentication: without the right pair, a request gets a 401
 * whose header makes the browser ask. With it, one path gives a picture and the others a welcome
 * page.
 */
import { type Site, sendPage } from './site.ts';

/** Asks by the browser's own question for a name and a password: "dana" and "harbor". */
export const membersSite: Site = visit => {
  const { request, response, url } = visit;
  // A missing header becomes an empty text, which fails the comparison below and so leads to the
  // question.
  const given = Buffer.from(request.headers.authorization?.replace(/^Basic /, '') ?? '', 'base64');
  if (given.toString() !== 'dana:harbor') {
    const headers = { 'www-authenticate': 'Basic realm="Members"', 'content-type': 'text/plain' };
    return response.writeHead(401, headers).end('For members only.');
  }
  if (url.pathname !== '/picture.svg')
    return sendPage(visit, { title: 'Members', body: '<h1>Welcome, Dana</h1>' });
  return response.writeHead(200, { 'content-type': 'image/svg+xml' }).end(PICTURE);
};

const PICTURE = `<svg xmlns="http://www.w3.org/2000/svg" width="200" height="120">
<rect width="200" height="120" fill="#2f5fd0"/></svg>`;
