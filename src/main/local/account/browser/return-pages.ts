/*
 * Builds, once at module load, the small HTML pages a browser is shown at the end of a sign-in or
 * connection, and keeps them as frozen records of bytes. A lookup by purpose and language then
 * hands back the ready set, from which the caller picks a page by kind. The style text is shared:
 * it goes into each page, and its hash goes into the response headers, so pages and headers must
 * be sent together.
 */
import { createHash } from 'node:crypto';
import { LOCAL_APPLICATION_IDENTITY } from '../../../../shared/identity.ts';
import {
  INTERFACE_LANGUAGES,
  type InterfaceLanguage,
} from '../../../../shared/interface-language.ts';
import { recordOf } from '../../../../shared/record-of.ts';
import {
  RETURN_PAGE_KINDS,
  RETURN_PURPOSES,
  RETURN_SENTENCES,
  type ReturnPageKind,
  type ReturnPurpose,
} from '../../../../shared/texts/return-page-texts.ts';
import { LANGUAGE_DIRECTION } from '../../../../shared/texts/shell-language.ts';
import type { TextRecord } from '../../../../shared/texts/text-record.ts';

/** Each page is ready as bytes: while the browser waits, nothing is built. */
type ReturnPages = Readonly<Record<ReturnPageKind, Uint8Array>>;

/** Without a known language the pages say the same in all of them. */
export function returnPagesFor(
  language: InterfaceLanguage | null,
  purpose: ReturnPurpose = 'sign-in',
): ReturnPages {
  return BY_PURPOSE[purpose][language ?? 'all'];
}

const PRODUCT = LOCAL_APPLICATION_IDENTITY.productName;

const STYLE = `
html { min-height: 100%; background: linear-gradient(160deg, #fbf7ef, #f0e8da); }
body {
  display: grid; place-items: center; min-height: 100vh; margin: 0; padding: 24px;
  box-sizing: border-box; color: #47536f;
  font: 17px/1.6 system-ui, "Segoe UI", "Noto Sans Hebrew", "Noto Sans Arabic", sans-serif;
}
main {
  box-sizing: border-box; width: 100%; max-width: 400px; padding: 36px 32px; text-align: center;
  border-radius: 24px; background: rgb(255 255 255 / 78%); box-shadow: 0 12px 40px rgb(71 62 40 / 14%);
}
h1 { margin: 0 0 20px; font-size: 26px; font-weight: 700; color: #1d2c52; }
svg { width: 64px; height: 64px; fill: none; stroke-width: 3; stroke-linecap: round; stroke-linejoin: round; }
.done { stroke: #b98a2b; }
.quiet { stroke: #9a9ca3; }
p { margin: 16px 0 0; }
.whole { white-space: nowrap; }
`;

/**
 * The hash covers the text between the style tags to the byte, its first and last line breaks
 * included. Were a page to carry even one more space there, the browser would drop the whole
 * style.
 */
const STYLE_HASH = `'sha256-${createHash('sha256').update(STYLE).digest('base64')}'`;

/** The browser applies the page's own style and loads nothing else, and no frame can hold it. */
export const PAGE_HEADERS = Object.freeze({
  'Content-Type': 'text/html; charset=utf-8',
  'Cache-Control': 'no-store',
  'Content-Security-Policy': `default-src 'none'; style-src ${STYLE_HASH}; base-uri 'none'; form-action 'none'; frame-ancestors 'none'`,
  'X-Content-Type-Options': 'nosniff',
  'Referrer-Policy': 'no-referrer',
  'Cross-Origin-Resource-Policy': 'same-origin',
  'X-Frame-Options': 'DENY',
  Connection: 'close',
});

/**
 * Takes in whatever touches the name without a space, such as a prefix letter or a full stop.
 */
const NAMED = new RegExp(`\\S*${PRODUCT}\\S*`);
/**
 * A tick: from 22,33 down to 29,40, then up to 43,25.
 */
const DONE = sign('done', 'M22 33l7 7 14-15');
const QUIET = sign('quiet', 'M24 32h16');

/**
 * Runs while the module loads, so the constants that `page` reads must stand above it; the
 * functions below are hoisted.
 */
const BY_PURPOSE = Object.freeze(
  recordOf(RETURN_PURPOSES, purpose =>
    Object.freeze(
      recordOf([...INTERFACE_LANGUAGES, 'all'], language =>
        Object.freeze(
          recordOf(RETURN_PAGE_KINDS, kind =>
            page(RETURN_SENTENCES[purpose][kind], kind, language === 'all' ? null : language),
          ),
        ),
      ),
    ),
  ),
);

function page(says: TextRecord, kind: ReturnPageKind, language: InterfaceLanguage | null) {
  // With no language known the document itself counts as English, and each paragraph states its
  // own language and direction.
  const main = language ?? 'en';
  const paragraphs =
    language === null
      ? INTERFACE_LANGUAGES.map(
          each =>
            `<p lang="${each}" dir="${LANGUAGE_DIRECTION[each]}">${keepTogether(says[each])}</p>`,
        ).join('')
      : `<p>${keepTogether(says[language])}</p>`;
  // Encoded as UTF-8, as the headers declare; the array's length is therefore in bytes, which
  // `Content-Length` needs.
  return Buffer.from(`<!doctype html>
<html lang="${main}" dir="${LANGUAGE_DIRECTION[main]}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="color-scheme" content="only light">
<title>${PRODUCT}</title>
<style>${STYLE}</style>
</head>
<body><main><h1>${PRODUCT}</h1>${kind === 'accepted' ? DONE : QUIET}${paragraphs}</main></body>
</html>
`);
}

function sign(look: 'done' | 'quiet', strokes: string): string {
  return `<svg class="${look}" viewBox="0 0 64 64" aria-hidden="true"><circle cx="32" cy="32" r="28"/><path d="${strokes}"/></svg>`;
}

/** The product's name never breaks across lines, nor parts from what is attached to it. */
function keepTogether(sentence: string): string {
  // `$&` puts the matched text back inside the span. Without a `g` flag, just the first match in a
  // sentence is wrapped.
  return sentence.replace(NAMED, '<span class="whole">$&</span>');
}
