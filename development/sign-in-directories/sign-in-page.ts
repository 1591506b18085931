/*
 * Builds the HTML that a person sees while signing in, and the plain page for messages. The form
 * posts back to the same path with the original query, so the desk can check the request anew
 * without having stored it. What the person picks travels as the form members person, way, name,
 * email, file, without and error, which the desk reads by these names.
 */
import type { AccountWay } from '../../src/main/local/account/service/account-ways.ts';
import { escaped, htmlPage } from '../html.ts';
import type { DriveFile } from '../providers/drive-files.ts';
import type { Person } from '../sign-in-tokens.ts';

interface SignInPageContent {
  readonly title: string;
  readonly people: readonly Person[];
  /** As what somebody new can be made. */
  readonly ways: readonly AccountWay[];
  /** What the person may refuse the program. */
  readonly optional: readonly string[];
  /** What the person may let the program open. */
  readonly files: readonly DriveFile[];
  /** The request that brought the browser here; it goes along with the choice. */
  readonly query: URLSearchParams;
}

/** One click signs in as somebody known, another as somebody new. */
export function signInPage({
  title,
  people,
  ways,
  optional,
  files,
  query,
}: SignInPageContent): string {
  const suggested = suggestedPerson(people);
  // The name and email fields are posted along with this button, but the desk looks at person
  // first. Skipping validation lets the click through even when those fields are empty. The kind
  // of account is shown when the program admits more than one.
  const known = people.map(
    ({ subject, name, email, way }) =>
      `<button name="person" value="${subject}" formnovalidate><b>${escaped(name)}</b> ${escaped(email)}${ways.length > 1 ? ` (${WAY_WORDS[way]})` : ''}</button>`,
  );
  // The button that is clicked supplies the way, so one pair of name and email fields serves each
  // kind of account.
  const makes = ways.map(
    way =>
      `<button class="primary" name="way" value="${way}">Sign in as this ${WAY_WORDS[way]}</button>`,
  );
  // A tick here takes something away: the desk drops each scope listed under "without" from what
  // the program gets.
  const refusals = optional.map(
    scope =>
      `<label><input type="checkbox" name="without" value="${escaped(scope)}"> ${escaped(scope)}</label>`,
  );
  // Ticked from the start, so a file is withheld by clearing its box. The ids that stay ticked
  // reach the program joined by commas.
  const picks = files.map(
    ({ id, name }) =>
      `<label><input type="checkbox" name="file" value="${id}" checked> ${escaped(name)}</label>`,
  );
  // The value goes back to the program as its error parameter. Validation is skipped, since
  // cancelling needs no name or email.
  const errorButton = (error: string, words = error) =>
    `<button name="error" value="${error}" formnovalidate>${words}</button>`;
  // The hidden button comes first, so that the Enter key makes somebody new.
  return page(
    title,
    `<h1>Sign in with ${escaped(title)}</h1>
<p>Played on this computer for development. Nobody needs a password.</p>
<form method="post" action="?${escaped(query.toString())}">
<button name="way" value="${ways[0]}" hidden></button>
${picks.length > 0 ? `<h2>Which files may be opened?</h2>${picks.join('')}` : ''}
${known.length > 0 ? `<h2>Who are you?</h2>${known.join('')}` : ''}
<h2>Somebody new</h2>
<label>Name <input name="name" required maxlength="100" value="${escaped(suggested.name)}"></label>
<label>E-mail <input name="email" type="email" required maxlength="200" value="${escaped(suggested.email)}"></label>
${makes.join('')}
${refusals.length > 0 ? `<details><summary>Leave something out</summary>${refusals.join('')}</details>` : ''}
${errorButton('access_denied', 'Cancel')}
<details><summary>Come back with another error</summary>${ERRORS.map(error => errorButton(error)).join('')}</details>
</form>`,
  );
}

export function messagePage(title: string, message: string): string {
  return page(title, `<h1>${escaped(title)}</h1><p>${escaped(message)}</p>`);
}

/** Filled in already, so that the mouse alone is enough. */
function suggestedPerson(people: readonly Person[]) {
  // Takes the first name that nobody known bears: once Noa Levi is in the book, Omar Haddad is
  // suggested, with "omar" before the @. When the six names are used up, both fields start empty
  // and must be typed.
  const name = NAMES.find(one => people.every(person => person.name !== one)) ?? '';
  return { name, email: name && `${name.split(' ')[0]?.toLowerCase()}@example.org` };
}

const NAMES = ['Noa Levi', 'Omar Haddad', 'Emma Hart', 'Daniel Cohen', 'Layla Nasser', 'Sam Reed'];
const ERRORS = [
  'login_required',
  'interaction_required',
  'consent_required',
  'admin_policy_enforced',
  'server_error',
];

/**
 * Typed by AccountWay, so a way added there does not compile until it has its words here.
 */
const WAY_WORDS: Readonly<Record<AccountWay, string>> = {
  'platform-email': 'person',
  administrator: 'administrator',
  google: 'Google account',
  apple: 'Apple account',
  'microsoft-personal': 'personal account',
  'microsoft-work': 'work account',
};

const STYLE = `
  body { max-width: 26rem; margin: 2rem auto; padding: 0 1rem; font: 1rem/1.5 system-ui, sans-serif; color: #22252b; background: #f5f2ec; }
  h1 { font-size: 1.4rem; } h2 { font-size: 1rem; margin: 1.2rem 0 0.4rem; }
  button { display: block; width: 100%; margin: 0.4rem 0; padding: 0.6rem 0.8rem; border: 1px solid #d8d4ca; border-radius: 0.5rem; background: #fff; color: inherit; font: inherit; text-align: start; cursor: pointer; }
  button[hidden] { display: none; }
  button:hover { border-color: #2f5fd0; }
  .primary { border-color: #2f5fd0; background: #2f5fd0; color: #fff; }
  label { display: block; margin: 0.4rem 0; } input:not([type=checkbox]) { display: block; box-sizing: border-box; width: 100%; padding: 0.5rem; border: 1px solid #d8d4ca; border-radius: 0.5rem; font: inherit; }
  details { margin-top: 1rem; color: #6a6e78; }
`;

/**
 * Both pages pass through here and so share one style; the body must arrive as finished HTML, with
 * its texts already escaped.
 */
function page(title: string, body: string): string {
  return htmlPage({ title, body, style: STYLE });
}
