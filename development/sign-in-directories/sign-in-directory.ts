/*
 * Serves one sign-in directory over HTTP, with the door deciding its addresses, rules and tokens.
 * The authorize address shows the page and takes the posted choice through the desk; the token
 * address then trades the resulting code for tokens signed with this run's key. Token times and
 * the date header both follow the clock passed in.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { text } from 'node:stream/consumers';
import { serve, writeJson } from '../http.ts';
import { tokenSigner } from '../sign-in-tokens.ts';
import { answerBrowser, authorizationDesk } from './authorization-desk.ts';
import type { DirectoryDoor } from './directory-doors.ts';
import type { PeopleBook } from './people-book.ts';
import { messagePage } from './sign-in-page.ts';

interface SignInDirectoryOptions {
  readonly door: DirectoryDoor;
  readonly people: PeopleBook;
  /** The account service's clock, which judges the tokens. */
  readonly now: () => number;
}

/** A sign-in directory, played on this computer: its page lets one choose who signs in. */
export async function openSignInDirectory({ door, people, now }: SignInDirectoryOptions) {
  const signer = tokenSigner();
  // Calls now afresh each time, because openDevelopmentServices exchanges the clock behind it once
  // the account service is open.
  const nowSeconds = () => Math.floor(now() / 1000);
  const desk = authorizationDesk(door, people, nowSeconds);

  function exchange(form: URLSearchParams) {
    const allowed = desk.redeem(form);
    // Null covers every reason for which the desk rejects a code, and answer turns it into
    // invalid_grant.
    if (allowed === null) return null;
    const { request, person, scope, authTime } = allowed;
    const at = { nonce: request.nonce, nowSeconds: nowSeconds(), authTime };
    return { token_type: 'Bearer', scope, expires_in: 3600, ...door.tokens(signer, person, at) };
  }

  async function answer(request: IncomingMessage, response: ServerResponse) {
    // Node would otherwise add the computer's own time, which can differ from the clock that dates
    // the tokens.
    response.sendDate = false;
    response.setHeader('date', new Date(now()).toUTCString());
    const { pathname, searchParams } = new URL(request.url ?? '', 'http://directory');
    const posted = request.method === 'POST';
    const form = new URLSearchParams(await text(request));
    if (posted && pathname === `/${door.segment}/oauth2/v2.0/token`) {
      const tokens = exchange(form);
      writeJson(response, tokens ? 200 : 400, tokens ?? { error: 'invalid_grant' });
    } else if (pathname === `/${door.segment}/oauth2/v2.0/authorize`) {
      // A plain visit passes null and gets the page, while a post passes the person's choice.
      answerBrowser(response, await desk.authorize(searchParams, posted ? form : null));
    } else {
      answerBrowser(response, { page: messagePage(door.title, 'Nothing lies here.'), status: 404 });
    }
  }

  const serving = await serve((request, response) => {
    // A failed answer closes the connection, so the client does not wait for one.
    answer(request, response).catch(() => response.destroy());
  });
  /** By the key the account service checks its tokens. */
  return Object.freeze({ ...serving, publicKey: signer.publicKey });
}
