import type { InterfaceLanguage } from '../../shared/interface-language.ts';
import { LANGUAGE_DIRECTION } from '../local/texts/shell-language.ts';
import { p } from '../local/texts/text-record.ts';

export const SIGN_IN_TITLE = p('כניסה לחשבון', 'Sign in', 'تسجيل الدخول');
const HEADING = p(
  'דף הכניסה לא נטען',
  'The sign-in page did not load',
  'لم يتم تحميل صفحة تسجيل الدخول',
);
const BODY = p(
  'בדקו את החיבור לאינטרנט, סגרו את החלון הזה והיכנסו שוב.',
  'Check your internet connection, close this window and sign in again.',
  'تحقق من الاتصال بالإنترنت، ثم أغلق هذه النافذة وسجّل الدخول مرة أخرى.',
);

/** Its address holds the whole page: nothing needs to load where nothing could be loaded. */
export function signInFailurePage(language: InterfaceLanguage): string {
  const page = `<!doctype html>
<html lang="${language}" dir="${LANGUAGE_DIRECTION[language]}">
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'">
<title>${SIGN_IN_TITLE[language]}</title>
<style>
  body { margin: 0 auto; padding: 96px 32px; max-width: 400px; background: #fff; color: #1f1f1f;
    font: 15px/1.6 system-ui, sans-serif; text-align: center }
  h1 { font-size: 20px; font-weight: 600 }
</style>
<h1>${HEADING[language]}</h1>
<p>${BODY[language]}</p>
</html>`;
  return `data:text/html;charset=utf-8,${encodeURIComponent(page)}`;
}
