/*
 * Plays a document site, its sign-in host and a company's sign-in server, keyed by host name. The
 * first two share one signed-in flag: opening a document while it is off leads to the sign-in,
 * which carries the address to return to through each form and then sends the visitor back there.
 * An open editor saves by PUT instead, is refused once the flag is off, and tries again when the
 * sign-in window reports back.
 */
import { text } from 'node:stream/consumers';
import { escaped } from '../html.ts';
import { type Site, sendNothing, sendOn, sendPage } from './site.ts';

const EDITOR = '/sites/team/_layouts/15/Doc.aspx';
const SIGN_IN_HOST = 'login.microsoftonline.com';
const COMPANY_HOST = 'sign-in.linden.example';

/** A team's documents, and the sign-in that they ask for from time to time, also at the company's own server. */
export function documentSites(): Readonly<Record<string, Site>> {
  // Documents and flag belong to one call of `documentSites`, so edits last as long as the sites
  // it returned, and another call starts afresh.
  const documents = new Map([
    ['Contract.docx', 'The harbor lets the boat to the team.'],
    ['סיכום פגישה.docx', 'נכחו: נועה, עומר, דנה.'],
  ]);
  let isSignedIn = true;

  const team: Site = async visit => {
    const { request, response, url } = visit;
    const short = SHORT_LINKS[decodeURIComponent(url.pathname)];
    // The path arrives percent-encoded while the keys of `SHORT_LINKS` are plain text, so the
    // Hebrew link is found only after decoding.
    if (short) return sendOn(visit, editorOf(short));
    if (url.pathname === '/')
      return sendPage(visit, { title: 'Linden: documents', body: listOf([...documents.keys()]) });
    if (url.pathname.endsWith('/AllItems.aspx'))
      return sendPage(visit, { title: 'Tasks', body: TASKS });
    if (url.pathname !== EDITOR) return sendNothing(visit);
    const name = url.searchParams.get('file') ?? '';
    // Sheets are answered before the lookup, as they are not in `documents`, and without regard to
    // the sign-in.
    if (name.endsWith('.xlsx')) return sendPage(visit, { title: name, body: COSTS });
    const written = documents.get(name);
    // Compared with `undefined` because a document that was emptied and saved is an empty string
    // and must still open.
    if (written === undefined) return sendNothing(visit);
    if (request.method === 'GET')
      return isSignedIn
        ? sendPage(visit, { title: name, body: editor(name, written) })
        : sendOn(visit, `https://${SIGN_IN_HOST}/?${BACK}=${encodeURIComponent(url.href)}`);
    // DELETE ends the sign-in for all documents at once and deletes none. Any other method but GET
    // stores its body as the new text, if signed in.
    if (request.method === 'DELETE') isSignedIn = false;
    else if (isSignedIn) documents.set(name, await text(request));
    // A refused save gets 401, which the editor shows as not saved. DELETE gets 401 as well,
    // having just cleared the flag; the page ignores that answer.
    return response.writeHead(isSignedIn ? 204 : 401).end();
  };

  const signIn: Site = async visit => {
    const { request, url } = visit;
    if (request.method === 'POST') isSignedIn = true;
    const posted = new URLSearchParams(await text(request));
    // The form's field wins over the query, even when empty. A GET has no such field, so there the
    // query counts.
    const back = posted.get(BACK) ?? url.searchParams.get(BACK) ?? '';
    // Someone still signed in who arrives with a return address goes straight on without seeing a
    // form.
    if (isSignedIn && back) return sendOn(visit, back);
    const body = isSignedIn ? SIGNED_IN : signInPage(back);
    return sendPage(visit, { title: 'Sign in to your account', body });
  };

  return { 'linden.sharepoint.com': team, [SIGN_IN_HOST]: signIn, [COMPANY_HOST]: company };
}

/** Knows nobody who comes without Microsoft's form, and sends them back by one of its own. */
const company: Site = async visit => {
  // Only a missing field is turned away: the window opened from the editor has no return address,
  // so its field is empty and must pass. This server cannot set the flag itself; its form posts to
  // the sign-in host, which does.
  const back = new URLSearchParams(await text(visit.request)).get(BACK);
  if (back === null) return sendNothing(visit);
  const body = `<h1>Linden</h1>${formTo(SIGN_IN_HOST, back, 'Sign in as Dana')}`;
  return sendPage(visit, { title: 'Linden: sign in', body });
};

/** Where whoever has signed in goes on; empty: nowhere. */
const BACK = 'redirect_uri';

function formTo(host: string, back: string, words: string): string {
  return `<form method="post" action="https://${host}/">
<input type="hidden" name="${BACK}" value="${escaped(back)}"><button>${words}</button></form>`;
}

/** As people send them to each other. */
const SHORT_LINKS: Readonly<Record<string, string>> = {
  '/:w:/s/team/contract': 'Contract.docx',
  '/:w:/s/team/סיכום': 'סיכום פגישה.docx',
  '/:x:/s/team/costs': 'Costs.xlsx',
};

/**
 * For `Contract.docx` this gives
 * `/sites/team/_layouts/15/Doc.aspx?sourcedoc=%7B1%7D&file=Contract.docx&action=default`. The team
 * site goes by `file` alone.
 */
const editorOf = (name: string) =>
  `${EDITOR}?${new URLSearchParams({ sourcedoc: '{1}', file: name, action: 'default' })}`;

function listOf(names: readonly string[]): string {
  const rows = [...names, 'Costs.xlsx'].map(
    name =>
      `<li><a href="${escaped(editorOf(name))}" target="_blank" dir="auto">${escaped(name)}</a>`,
  );
  return `<h1>Documents of the team</h1><ul>${rows.join('')}</ul>
<p><a href="/sites/team/Lists/Tasks/AllItems.aspx">Tasks</a> (a list)</p>`;
}

/** Saves by itself some seconds after the last word, and asks to stay until then. */
const editor = (name: string, written: string) => `<h1 dir="auto">${escaped(name)}</h1>
<p><output>Saved</output>
<button onclick="fetch(location, { method: 'DELETE' })">Let the sign-in run out</button>
<button onclick="open('https://${SIGN_IN_HOST}/common/oauth2/v2.0/authorize', 'sign-in', 'width=500,height=600')">Sign in again</button></p>
<textarea rows="20" dir="auto" autofocus>${escaped(written)}</textarea>
<script>
  const status = document.querySelector('output');
  const page = document.querySelector('textarea');
  let saving = 0;
  async function save() {
    const text = page.value;
    const { ok } = await fetch(location, { method: 'PUT', body: text }).catch(() => ({ ok: false }));
    if (ok && text === page.value) status.value = 'Saved';
    else if (!ok) status.value = 'Not saved. Sign in again.';
  }
  function saveSoon() {
    status.value = 'Saving…';
    clearTimeout(saving);
    saving = setTimeout(save, 8000);
  }
  page.oninput = saveSoon;
  onmessage = saveSoon;
  onbeforeunload = () => (status.value === 'Saved' ? undefined : 'stay');
</script>`;

const TASKS = `<h1>Tasks</h1><ul><li>Sign the contract<li>Paint the boat</ul>`;

/**
 * Cells can be edited, but no script sends them anywhere, so changes are gone on reload.
 */
const COSTS = `<h1>Costs</h1><table border="1" cellpadding="8"><tr><th>Boat<td contenteditable>1200
<tr><th>Paint<td contenteditable>80</table>`;

const signInPage = (back: string) => `<h1>Sign in</h1><p>dana@linden.example</p>
${formTo(SIGN_IN_HOST, back, 'Yes, that is me')}
${formTo(COMPANY_HOST, back, "Sign in at the company's own server")}`;

/**
 * Shown when there is no address to return to, as in the window the editor opens. The message sets
 * off the editor's `saveSoon`, so text that was refused is sent again 8 seconds later. Without an
 * opener no message is sent.
 */
const SIGNED_IN = `<h1>You are signed in</h1>
<script>
  opener?.postMessage('signed in', '*');
  setTimeout(close, 1000);
</script>`;
