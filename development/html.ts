/**
 * Builds a whole HTML page as text. Only the title is escaped on the way; body and style go in as
 * they are, so callers pass their own variable text through escaped first.
 */
export interface HtmlPage {
  readonly title: string;
  readonly body: string;
  readonly style?: string | undefined;
  readonly language?: 'en' | 'he' | undefined;
}

export function htmlPage({ title, body, style = '', language = 'en' }: HtmlPage): string {
  const direction = language === 'he' ? 'rtl' : 'ltr';
  return `<!doctype html>
<html lang="${language}" dir="${direction}"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>${escaped(title)}</title><style>${style}</style><body>${body}</body></html>`;
}

export function escaped(text: string): string {
  return text.replace(/[&<>"]/g, character => `&#${character.charCodeAt(0)};`);
}
