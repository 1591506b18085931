/*
 * Plays a web mail with a list, single messages and a form for writing. One array per opened site
 * holds the messages and is shared by its requests; a sent message is appended to it and shows up
 * in the list after a redirect. A message's address is its place in that array plus one, so
 * entries must not be removed or reordered while links to them are in use.
 */
import { text } from 'node:stream/consumers';
import { escaped } from '../html.ts';
import { type Site, sendNothing, sendOn, sendPage } from './site.ts';

interface Mail {
  readonly from: string;
  readonly subject: string;
  /** As HTML. */
  readonly text: string;
  readonly language?: 'he';
}

/** Web mail: a list, its messages, and writing one, which asks to stay until it is sent. */
export function mailSite(): Site {
  // A copy, so that sent messages don't reach the constant and the next site opened starts with
  // the same three.
  const mails = [...RECEIVED];
  return async visit => {
    const { request, url } = visit;
    if (url.pathname === '/')
      return sendPage(visit, { title: `Inbox (${mails.length})`, body: listOf(mails) });
    if (url.pathname === '/write' && request.method === 'POST') {
      const sent = new URLSearchParams(await text(request));
      // An empty subject field arrives as an empty string, which ?? would let through.
      const subject = sent.get('subject') || '(no subject)';
      // The message page inserts this text as HTML, so it is escaped here. Line breaks are added
      // afterwards, or they would be escaped too.
      const words = escaped(sent.get('text') ?? '').replaceAll('\n', '<br>');
      mails.push({ from: `To ${sent.get('to')}`, subject, text: words });
      return sendOn(visit, '/');
    }
    if (url.pathname === '/write') {
      // Goes into a quoted attribute of the form.
      const to = escaped(url.searchParams.get('to') ?? '');
      return sendPage(visit, { title: 'New message', body: write(to) });
    }
    // /1 leads to index 0. /0 gives -1 and /abc gives NaN; both find nothing and end in the 404.
    const mail = mails[Number(url.pathname.slice(1)) - 1];
    if (!mail) return sendNothing(visit);
    const { subject: title, language } = mail;
    const body = `<p><a href="/">Inbox</a></p><h1>${escaped(title)}</h1><p>${escaped(mail.from)}</p><hr>${mail.text}
<hr><p><a href="/write?to=${encodeURIComponent(mail.from)}">Reply</a></p>`;
    return sendPage(visit, { title, body, language });
  };
}

function listOf(mails: readonly Mail[]): string {
  // Places are fixed before the rows are reversed, so the newest stands on top and still links to
  // its own message: with three mails the first row leads to /3. Reversing touches this new array,
  // not the mails.
  const rows = mails.map(
    ({ from, subject }, place) =>
      `<li><a href="/${place + 1}" dir="auto">${escaped(subject)}</a> <small>${escaped(from)}</small>`,
  );
  return `<h1>Harbor Post</h1><p><a href="/write">New message</a></p><ol reversed>${rows.reverse().join('')}</ol>`;
}

/**
 * Without an action the form posts to the address it was opened at; a reply's query stays there,
 * but the path is still /write.
 */
const write = (to: string) => `<p><a href="/">Inbox</a></p><h1>New message</h1>
<form method="post">
<label>To <input name="to" type="email" multiple value="${to}"></label>
<label>Subject <input name="subject" dir="auto"></label>
<label>Message <textarea name="text" rows="12" dir="auto"></textarea></label>
<button>Send</button>
</form>
<script>
  let isUnsent = false;
  oninput = () => { isUnsent = true; };
  onsubmit = () => { isUnsent = false; };
  onbeforeunload = () => (isUnsent ? 'stay' : undefined);
</script>`;

const RECEIVED: readonly Mail[] = [
  {
    from: 'news@citylights.example',
    subject: 'This week in town',
    text: '<p>Three films, one concert: <a href="https://media.citylights.example/" target="_blank">see the programme</a>.</p>',
  },
  {
    from: 'omar@linden.example',
    subject: 'The contract, please have a look',
    text: `<p>It is <a href="https://linden.sharepoint.com/:w:/s/team/contract" target="_blank">here</a>, and the costs are <a href="https://linden.sharepoint.com/:x:/s/team/costs" target="_blank">here</a>.</p>
<p>Or call me: <a href="tel:+97231234567">03-123-4567</a>, or write to <a href="mailto:omar@linden.example">omar@linden.example</a>.</p>`,
  },
  {
    from: 'noa@harborpost.example',
    subject: 'ארוחת ערב ביום חמישי?',
    language: 'he',
    text: '<p>היי, מתאים לך ביום חמישי בשמונה? אני מביאה קינוח.</p><p>נועה</p>',
  },
];
