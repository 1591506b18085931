import type { Page } from '../../../platform/pages.ts';
import { parseUrl } from '../../web-safety/addresses.ts';
import { WHATSAPP_WEB_HOST } from '../../web-safety/service-hosts.ts';

/** The site leaves margins for a browser's window; in a view it is to fill all there is. */
const FILLED = {
  width: '100%',
  height: '100%',
  'max-width': 'none',
  margin: '0',
};
const AT_CORNER = { position: 'absolute', top: '0', left: '0', right: 'auto', transform: 'none' };
const WRAPPER = '.app-wrapper-web';

const WHATSAPP_WEB_LAYOUT_CSS = [
  rule(['html', 'body', '#app', WRAPPER], { ...FILLED, overflow: 'hidden' }),
  rule([WRAPPER], AT_CORNER),
  rule([`${WRAPPER} > .two`, `${WRAPPER} > ._aigs`, `${WRAPPER} > div`], {
    ...FILLED,
    ...AT_CORNER,
    'inset-inline-start': '0',
    'inset-inline-end': 'auto',
  }),
].join('\n');

/**
 * For every document that a view has just gone to. No rule of the site about its contents keeps such
 * a style sheet out. Which site it is, the document itself says when the script runs.
 */
export function syncWhatsAppWebLayout(page: Page): void {
  if (!isWhatsAppWebUrl(page.url())) return;
  const script = `if (location.hostname === ${JSON.stringify(WHATSAPP_WEB_HOST)}) {
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(${JSON.stringify(WHATSAPP_WEB_LAYOUT_CSS)});
    document.adoptedStyleSheets = [...document.adoptedStyleSheets, sheet];
  }`;
  page.run(script).catch(() => {});
}

function isWhatsAppWebUrl(url: string): boolean {
  const address = parseUrl(url);
  return address?.protocol === 'https:' && address.hostname === WHATSAPP_WEB_HOST;
}

function rule(
  selectors: readonly string[],
  declarations: Readonly<Record<string, string>>,
): string {
  // An id that nothing has, named thrice, outweighs whatever the site itself calls important.
  const strong = selectors.map(selector => `${selector}:not(#_#_#_)`);
  const lines = Object.entries(declarations).map(
    ([name, value]) => `${name}: ${value} !important;`,
  );
  return `${strong.join(', ')} { ${lines.join(' ')} }`;
}
