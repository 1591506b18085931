/*
 * Plays two sites on free local ports: the private host over HTTPS and somebody else's over HTTP.
 * Both write down the secret header of the requests they get, with an empty string where there was
 * none, so a test can tell a request without the secret from one that never came. The private site
 * can also send a page on to the foreign one or change its certificate while it runs.
 */
import {
  createServer as createHttpServer,
  type Server as HttpServer,
  type IncomingMessage,
} from 'node:http';
import { createServer, type Server as HttpsServer } from 'node:https';
import { WebSocketServer } from 'ws';
import {
  generateCertificateKeyPair,
  issueInstallationCertificate,
} from '../../src/main/local/vault/certificate/installation-certificate.ts';
import { LOCAL_SECRET_HEADER } from '../../src/shared/contracts/local-constants.ts';
import { portOf } from './port-of.ts';

/** Serves the private host, and remembers which secret came with each request. */
export async function privateSite(foreignUrl: string) {
  const keys = generateCertificateKeyPair();
  const secrets: Record<string, string> = {};
  // The key is the address with its query, so `/away` and `/away?again` stay apart; a later
  // request for the same address replaces the earlier note.
  const note = ({ url = '', headers }: IncomingMessage) => {
    secrets[url] = String(headers[LOCAL_SECRET_HEADER] ?? '');
  };
  const server = createServer(certificateOf(keys), (request, response) => {
    // This has to be asked before `note` adds the address, or the first visit to `/moved` would
    // already count as a later one and be redirected.
    const wasMoved = request.url === '/moved' && '/moved' in secrets;
    note(request);
    if (wasMoved || request.url?.startsWith('/away')) {
      response.writeHead(302, { location: foreignUrl, 'access-control-allow-origin': '*' }).end();
      return;
    }
    // A stored copy could otherwise be shown on the way back, and the site would not be asked
    // again.
    response.setHeader('cache-control', 'no-store');
    response.writeHead(200, { 'content-type': 'text/html', 'access-control-allow-origin': '*' });
    response.end(`<title>${request.url}</title>`);
  });
  // The upgrade to a WebSocket does not go through the request listener above, so it is noted
  // here.
  new WebSocketServer({ server }).on('connection', (_, request) => note(request));
  return {
    port: await portOf(server),
    publicKey: keys.publicKey,
    /** By path. */
    secrets,
    /** As if another program had taken the port. */
    takeOver() {
      server.setSecureContext(certificateOf(generateCertificateKeyPair()));
      // The new certificate counts only for new handshakes; a connection kept open would go on
      // under the old one.
      server.closeAllConnections();
    },
    close: () => close(server),
  };
}

/** A site of somebody else, which remembers the secrets it was sent. */
export async function foreignSite() {
  const secrets: string[] = [];
  const server = createHttpServer((request, response) => {
    secrets.push(String(request.headers[LOCAL_SECRET_HEADER] ?? ''));
    response.writeHead(200, { 'content-type': 'text/html', 'access-control-allow-origin': '*' });
    response.end('<title>foreign</title>');
  });
  const port = await portOf(server);
  return { url: `http://127.0.0.1:${port}/`, secrets, close: () => close(server) };
}

/** For the private host; whoever trusts it does so by its key. */
export function certificateOf(keys = generateCertificateKeyPair()) {
  return {
    key: keys.privateKey.export({ type: 'pkcs8', format: 'pem' }),
    cert: issueInstallationCertificate(keys, Date.now()),
  };
}

function close(server: HttpServer | HttpsServer) {
  // This stops new connections only; those that a browser keeps open have to be closed as well, or
  // the server would stay up.
  server.close();
  server.closeAllConnections();
}
