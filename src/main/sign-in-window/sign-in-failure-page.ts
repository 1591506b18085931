/*
 * Builds the page for a sign-in that did not load, in the given language and writing direction, as
 * one `data:` URL.
 */
import type { InterfaceLanguage } from '../../shared/interface-language.ts';
import { LANGUAGE_DIRECTION } from '../../shared/texts/shell-language.ts';
import { UI } from '../../shared/texts/window-texts.ts';

/** Its address holds the whole page: nothing needs to load where nothing could be loaded. */
export function signInFailurePage(language: InterfaceLanguage): string {
  // The policy lets only the inline style apply; a script or image added here would be blocked.
  const page = `<!doctype html>
<html lang="${language}" dir="${LANGUAGE_DIRECTION[language]}">
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'">
<title>${UI.signInWindowTitle[language]}</title>
<style>
  body { margin: 0 auto; padding: 96px 32px; max-width: 400px; background: #fff; color: #1f1f1f;
    font: 15px/1.6 system-ui, sans-serif; text-align: center }
  h1 { font-size: 20px; font-weight: 600 }
</style>
<h1>${UI.signInNotLoaded[language]}</h1>
<p>${UI.signInNotLoadedBody[language]}</p>
</html>`;
  // Unencoded, the `#` of `#fff` would begin the URL's fragment and cut the page off there.
  return `data:text/html;charset=utf-8,${encodeURIComponent(page)}`;
}
