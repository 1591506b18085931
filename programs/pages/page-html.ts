import { LOCAL_HOST } from '../../src/shared/contracts/local-constants.ts';
import { RADIO_SCHEME } from '../../src/shared/contracts/private-schemes.ts';
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts';
import { PAGE_TEXTS } from '../../src/shared/texts/page-texts.ts';

export type PageName = 'desktop' | 'panel' | 'file' | 'sign-in';

/**
 * Pages load only what this server sends, and show pictures that they hold already; they speak only
 * with the workspace's own programs. No other site shares their session, so they need no group of
 * windows of their own, which would cost each of them a second process at its first load.
 */
export const PAGE_PROTECTION = Object.freeze({
  'content-security-policy': [
    "default-src 'none'",
    "script-src 'self'",
    "style-src 'self'",
    "img-src 'self' data:",
    // A station's private address leads back to this host.
    `media-src 'self' ${RADIO_SCHEME}:`,
    `connect-src 'self' wss://${LOCAL_HOST}`,
    // The engine shows a PDF file as a frame.
    "frame-src 'self'",
    "base-uri 'none'",
    "form-action 'none'",
    "frame-ancestors 'none'",
  ].join('; '),
  'cross-origin-resource-policy': 'same-origin',
  'referrer-policy': 'no-referrer',
  'x-content-type-options': 'nosniff',
  'cache-control': 'no-store',
});

export function pageHtml(page: PageName, language: InterfaceLanguage): string {
  const direction = language === 'en' ? 'ltr' : 'rtl';
  return `<!doctype html>
<html lang="${language}" dir="${direction}" class="${page}-document">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<meta name="color-scheme" content="light">
<title>Kelvora</title>
<link rel="stylesheet" href="/desktop.css">
${page === 'sign-in' ? '' : `<script src="/${page}.js" defer></script>\n`}</head>
<body>
${page === 'sign-in' ? signedOut(language) : ''}</body>
</html>
`;
}

/** The application watches for this page and locks the workspace. */
function signedOut(language: InterfaceLanguage): string {
  const { sessionEnded, locking } = PAGE_TEXTS;
  return `<main class="signed-out"><h1>${sessionEnded[language]}</h1><p>${locking[language]}</p></main>\n`;
}
