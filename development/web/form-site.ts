/*
 * Shows a permit form and answers a POST by listing the fields it received. Nothing is kept
 * between requests. The warning before leaving lives in the page's own script, which sets a flag
 * on input and clears it on sending or resetting.
 */
import { text } from 'node:stream/consumers';
import { escaped } from '../html.ts';
import { type Site, sendPage } from './site.ts';

/** A form with fields of every kind, which asks to stay once something was written. */
export function formSite(): Site {
  return async visit => {
    const { request } = visit;
    if (request.method !== 'POST') return sendPage(visit, { title: 'Parking permit', body: FORM });
    // The form names no encoding, so its body is URL-encoded and a chosen file arrives as its
    // name, without content.
    const received = new URLSearchParams(await text(request));
    // Names come from the request as much as values do, so both are escaped. A repeated name keeps
    // a row per value: two files chosen under papers give two rows.
    const rows = [...received].map(([name, value]) => `<li>${escaped(name)}: ${escaped(value)}`);
    const body = `<h1>Thank you</h1><p>We received:</p><ul>${rows.join('')}</ul><p><a href="/">Another one</a></p>`;
    return sendPage(visit, { title: 'Received', body });
  };
}

/**
 * The submit event comes before the page is left, so clearing the flag there keeps the question
 * from appearing on sending itself.
 */
const FORM = `<h1>Request for a parking permit</h1>
<form method="post">
<label>Name <input name="name" autocomplete="name" required></label>
<label>Street <input name="street" dir="auto"></label>
<label>Moved in on <input name="since" type="date"></label>
<label>District <select name="district"><option>Harbor<option>Old town<option>Hill</select></label>
<label>Colour of the car <input name="colour" type="color" value="#2f5fd0"></label>
<label>Registration papers <input name="papers" type="file" multiple accept=".pdf,image/*"></label>
<label><input name="disabled" type="checkbox"> The car is used by a disabled person</label>
<label>Why do you need it? <textarea name="reason" rows="5" dir="auto"></textarea></label>
<button>Send</button> <button type="reset">Clear</button>
</form>
<script>
  let isUnsaved = false;
  oninput = () => { isUnsaved = true; };
  onsubmit = onreset = () => { isUnsaved = false; };
  onbeforeunload = () => (isUnsaved ? 'stay' : undefined);
</script>`;
