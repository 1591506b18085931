import type { KeyPress } from '../../shared/key-press.ts';

/** Each takes one record and wants one value, at once. */
export interface Questions {
  /** May this request go, and with which headers besides the page's own? Redirected ones come again. */
  'session.request'(args: {
    session: number;
    url: string;
    method: string;
    type: 'main-frame' | 'sub-frame' | 'other';
    /** The origin that started it: `null` for an opaque one, "" for what the main side itself loads. */
    initiator: string;
  }): RequestVerdict;
  /** The engine does not trust the certificate; may the session trust it all the same? */
  'session.certificate'(args: {
    session: number;
    host: string;
    /** The server's own certificate as PEM; "" when there is none. */
    certificate: string;
  }): boolean;
  /** Where shall the file go? Null: nowhere. `download.ended` follows either way. */
  'session.download'(args: {
    session: number;
    download: number;
    /** The one that wants it, as far as that is known; else that of the session used last. */
    page: number | null;
    url: string;
    name: string;
    type: string;
  }): string | null;
  /** May the frame go there? Asked for what pages start and for every redirect, also of `page.load`. */
  'page.navigate'(args: {
    page: number;
    url: string;
    mainFrame: boolean;
    /** The address that redirects there; null: none does. */
    redirectedFrom: string | null;
    /** Of the page, or of a PDF file inside it. */
    byLink?: boolean;
    /** The person has done what leads there; for `https:` told of the main frame alone. */
    byPerson?: boolean;
  }): boolean;
  /** The page's before-unload asks to stay; true: it leaves anyway. */
  'page.leave'(args: { page: number }): boolean;
  /**
   * May the page have this key? Asked only of pages that want it, and only for presses that can be
   * a shortcut: with Ctrl, Alt or Meta, or of a key that writes nothing.
   */
  'page.key'(args: { page: number } & KeyPress): boolean;
  /** The page wants a new window: null, or the page, made meanwhile, that becomes it. */
  'page.window'(args: {
    page: number;
    url: string;
    byPerson?: boolean;
    behind?: boolean;
  }): number | null;
  /** A bridge script reads something and waits; `text` is the prompt's second argument. */
  'page.read'(args: { page: number; origin: string; text: string }): string | null;
}

export type RequestVerdict =
  | { readonly cancel: true }
  /** Asked about once more, under its new address. */
  | { readonly cancel: false; readonly redirect: string }
  | { readonly cancel: false; readonly headers: Readonly<Record<string, string>> };

/** What holds for a question that nobody answers. */
export const SAFE_ANSWERS: SafeAnswers = Object.freeze({
  'session.request': Object.freeze({ cancel: true }),
  'session.certificate': false,
  'session.download': null,
  'page.navigate': false,
  'page.leave': false,
  'page.key': true,
  'page.window': null,
  'page.read': null,
});

export type SafeAnswers = { readonly [Q in keyof Questions]: ReturnType<Questions[Q]> };
