/*
 * Checks the pages that the browser shows on its return: their languages, their sentences for each
 * purpose and the header that permits their style.
 */
import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import {
  PAGE_HEADERS,
  returnPagesFor,
} from '../../../../../src/main/local/account/browser/return-pages.ts';

type Pages = ReturnType<typeof returnPagesFor>;
const text = (pages: Pages, kind: keyof Pages) => Buffer.from(pages[kind]).toString();
/**
 * String joins a match and its groups with commas, so a Hebrew mark reads lang="he"
 * dir="rtl",he,rtl.
 */
const languagesIn = (html: string) => [...html.matchAll(/lang="(\w+)" dir="(\w+)"/g)].map(String);

test('a page speaks the one language known, else all three side by side', () => {
  const hebrew = text(returnPagesFor('he'), 'accepted');
  expect(languagesIn(hebrew)).toEqual(['lang="he" dir="rtl",he,rtl']);
  expect(hebrew.match(/<p>/g)).toHaveLength(1);
  expect(hebrew).toContain('<span class="whole">ל-Kelvora.</span>');

  // The order counts too. Each short pair is spelled out as languagesIn gives it: en,ltr becomes
  // lang="en" dir="ltr",en,ltr.
  expect(languagesIn(text(returnPagesFor(null), 'refused'))).toEqual(
    ['en,ltr', 'he,rtl', 'en,ltr', 'ar,rtl'].map(marks => {
      const [language, direction] = marks.split(',');
      return `lang="${language}" dir="${direction}",${marks}`;
    }),
  );
});

test('a connection has sentences of its own, but for the accepted one', () => {
  const [signIn, connection] = [returnPagesFor('en'), returnPagesFor('en', 'connection')];
  expect(text(connection, 'accepted')).toBe(text(signIn, 'accepted'));
  expect(text(connection, 'again')).toContain('is starting the connection again');
});

test('the browser is allowed exactly the style that the page carries', () => {
  // The hash covers each character between the tags, so even one changed space would make the
  // browser refuse the style.
  const style = /<style>(.*?)<\/style>/s.exec(text(returnPagesFor('ar'), 'accepted'))?.[1] ?? '';
  const hash = createHash('sha256').update(style).digest('base64');
  expect(PAGE_HEADERS['Content-Security-Policy']).toContain(`style-src 'sha256-${hash}';`);
});
