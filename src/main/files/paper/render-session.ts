import type { Session } from '../../../platform/sessions.ts';
import { HTML_TO_PDF_SCHEME } from '../../../shared/contracts/private-schemes.ts';
import { succeeds } from '../../../shared/guarded.ts';
import { type Clock, within } from '../../../shared/timers.ts';

const CLEARED_MS = 5000;
const POLICY =
  "default-src 'none'; style-src 'unsafe-inline'; img-src data:; base-uri 'none'; form-action 'none'";

export type RenderSession = ReturnType<typeof renderSession>;

/** Where documents are laid out that anybody may have written: nothing gets in or out. */
export function renderSession(session: Session, clock: Clock) {
  let awaited: string | null = null;
  let cleared: Promise<unknown> = Promise.resolve();
  session.setRequestFilter(({ url, type }) => {
    const isAwaited = type === 'main-frame' && url === awaited;
    if (isAwaited) awaited = null;
    return isAwaited;
  });
  session.setPermissionHandler(null);
  session.setSpellingLanguages([]);
  session.on('download', event => event.preventDefault());

  return Object.freeze({
    session,
    /** Ends once nothing of the last document is left, or does not seem to go. */
    async ready() {
      await within(cleared, CLEARED_MS, { clock });
    },
    /**
     * Lets a page load one document once, and nothing else ever. The slices, of whole characters, are
     * given up one by one. Answers whether the document was asked for.
     */
    arm(address: string, slices: Uint8Array[]) {
      let wasServed = false;
      awaited = address;
      session.setSchemeHandler(HTML_TO_PDF_SCHEME, ({ url, method }) => {
        if (wasServed || method !== 'GET' || url !== address) return null;
        wasServed = true;
        return { type: 'text/html; charset=utf-8', body: guardedDocument(slices) };
      });
      return () => wasServed;
    },
    /** Once the window that showed the document is gone. */
    disarm() {
      awaited = null;
      session.setSchemeHandler(HTML_TO_PDF_SCHEME, null);
      cleared = succeeds(session.clearData());
    },
  });
}

/** Whoever saves a page from the web notes much before it. */
const LONGEST_OPENING = 65_536;
/** With the comments as the engine reads them, also those that end at once. */
const BEFORE_ALL = /^\uFEFF?(?:\s|<!--(?:-?>|.*?--!?>)|<\?[^>]*>)*(<!doctype[^>]*>)?/is;

/**
 * The engine takes no headers with an answer: the policy stands in the document, before all of its
 * own. Only its doctype comes first, or the engine would lay it out as one of the oldest.
 */
function* guardedDocument(slices: Uint8Array[]): Generator<Uint8Array> {
  const first = slices.shift() ?? new Uint8Array();
  const opening = Buffer.from(first.subarray(0, LONGEST_OPENING)).toString();
  const [skipped, doctype = ''] = BEFORE_ALL.exec(opening) ?? [''];
  yield Buffer.from(`${doctype}<meta http-equiv="Content-Security-Policy" content="${POLICY}">`);
  yield first.subarray(Buffer.byteLength(skipped));
  while (slices.length > 0) yield slices.shift() ?? new Uint8Array();
}
