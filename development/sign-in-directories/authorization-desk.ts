/*
 * Runs the browser half and the code half of an authorization code sign-in with PKCE. First,
 * authorize checks the request, shows the page until a usable choice is posted, then stores what
 * was allowed under a fresh code and sends the browser back with it. Later the program presents
 * that code to redeem, which returns the stored permission or null. Codes and login times live in
 * memory, per desk, and callers turn the permission into tokens themselves.
 */
import { randomBytes } from 'node:crypto';
import type { ServerResponse } from 'node:http';
import { challengeOf } from '../../src/main/local/account/browser/pkce-pair.ts';
import { oneOf, text } from '../../src/shared/strict-read.ts';
import type { Person } from '../sign-in-tokens.ts';
import {
  type AuthorizationRequest,
  type AuthorizationRules,
  readAuthorization,
} from './authorization-request.ts';
import type { PeopleBook } from './people-book.ts';
import { messagePage, signInPage } from './sign-in-page.ts';

interface Allowed {
  readonly request: AuthorizationRequest;
  readonly person: Person;
  /** The scopes that the person left to the program. */
  readonly scope: string;
  readonly authTime: number;
}

type BrowserAnswer =
  { readonly page: string; readonly status?: number } | { readonly location: string };

const CODE_LIFE_SECONDS = 600;

/** Where a person says who they are, and a program gets what they allowed it. */
export function authorizationDesk(
  rules: AuthorizationRules,
  people: PeopleBook,
  nowSeconds: () => number,
) {
  const { title } = rules;
  const codes = new Map<string, Allowed & { readonly issuedAt: number }>();
  /** When each person last typed their credentials in this run's browser. */
  const logins = new Map<string, number>();

  // Somebody known is found by subject, and just among those whose way this client admits.
  // Otherwise way, name and email, trimmed, must all pass before the person is entered in the
  // book. Undefined brings the page again.
  async function chosen({ ways }: AuthorizationRequest, choice: URLSearchParams) {
    const subject = choice.get('person');
    if (subject !== null) return people.of(ways).find(person => person.subject === subject);
    const [way, name, email] = ['way', 'name', 'email'].map(member => choice.get(member)?.trim());
    const complete = oneOf(ways)(way) && isName(name) && isEmail(email);
    return complete ? people.enter({ way, name, email }) : undefined;
  }

  return Object.freeze({
    /** The page, or where the browser goes once the person has chosen there. */
    async authorize(
      query: URLSearchParams,
      choice: URLSearchParams | null,
    ): Promise<BrowserAnswer> {
      const read = readAuthorization(rules, query);
      if (read.kind === 'untrusted') return { page: messagePage(title, read.why), status: 400 };
      if (read.kind === 'wrong') return back(read, { error: 'invalid_request' });
      const { request } = read;
      const error = choice?.get('error');
      // An error chosen on the page goes back before anybody is looked up, so no code is issued
      // and no login is noted.
      if (error) return back(request, { error });
      const person = choice && (await chosen(request, choice));
      if (!person) {
        const { ways, optional, files } = request;
        const content = {
          title,
          people: people.of(ways),
          ways,
          optional,
          files: files ?? [],
          query,
        };
        return { page: signInPage(content) };
      }
      // Somebody who signed in at 1000 and returns at 1500 keeps the authTime 1000. If the request
      // demands a login, it becomes 1500, and later visits start from there.
      const loginAt = request.login ? undefined : logins.get(person.subject);
      const authTime = loginAt ?? nowSeconds();
      logins.set(person.subject, authTime);
      const without = choice.getAll('without');
      const scope = request.scope
        .split(' ')
        .filter(name => !without.includes(name))
        .join(' ');
      const code = randomBytes(32).toString('base64url');
      codes.set(code, { request, person, scope, authTime, issuedAt: nowSeconds() });
      const picked = { picked_file_ids: choice.getAll('file').join(',') };
      // The picked files are added when the request has a file list, even if nothing was ticked.
      return back(request, { code, ...(request.files && picked) });
    },

    /** A code is good once, for the program that asked for it and proves it. */
    redeem(form: URLSearchParams) {
      const code = form.get('code') ?? '';
      const issued = codes.get(code);
      // Deleted before any check, so a failed attempt spends the code too.
      codes.delete(code);
      if (form.get('grant_type') !== 'authorization_code') return null;
      // A code issued at second 1000 is good through 1599 and refused from 1600 on.
      if (!issued || issued.issuedAt + CODE_LIFE_SECONDS <= nowSeconds()) return null;
      const { request } = issued;
      // The client and return address must match those of the request, and the verifier must hash
      // to its challenge. The scope may be left out, but if sent it must equal what was first
      // asked for, not what the person left.
      const proved =
        form.get('client_id') === request.clientId &&
        form.get('redirect_uri') === request.redirectUri &&
        (form.get('scope') ?? request.scope) === request.scope &&
        challengeOf(form.get('code_verifier') ?? '') === request.challenge;
      return proved ? issued : null;
    },
  });
}

const isName = text(100);
const isEmail = text(200, { pattern: /^[^\s@]+@[^\s@]+$/ });

function back(
  { redirectUri, state }: { readonly redirectUri: string; readonly state: string },
  result: Readonly<Record<string, string>>,
): BrowserAnswer {
  // Accepted return addresses end at the port, hence the slash. The state comes last, so no member
  // of the result can replace it.
  return { location: `${redirectUri}/?${new URLSearchParams({ ...result, state })}` };
}

export function answerBrowser(response: ServerResponse, answer: BrowserAnswer) {
  if ('location' in answer) {
    // Also after a posted choice the browser goes on by a plain visit.
    response.writeHead(303, { location: answer.location }).end();
  } else {
    response.writeHead(answer.status ?? 200, { 'content-type': 'text/html; charset=utf-8' });
    response.end(answer.page);
  }
}
