/*
 * Checks the words of update notices: a title and a body for a kind of notice in a given language.
 * The body is put together from what the notice carries, so a missing version or missing notes
 * leave their sentence out, and with neither the body is empty.
 */
import { expect, it } from 'vitest';
import {
  type UpdateNotice,
  updateNoticeWords,
} from '../../../../src/main/local/updates/telling/update-notice.ts';
import type { InterfaceLanguage } from '../../../../src/shared/interface-language.ts';
import { testBuildTitle } from '../../../../src/shared/texts/update-texts.ts';

const PAGE = 'https://example.com/kelvora';
const notes = { he: 'חיפוש מהיר.', en: 'Search is quicker.', ar: 'بحث أسرع.' };

// The download page appears in the body of an available version. The notice about the clock leaves
// its notes out even though it is given some.
it.each<[UpdateNotice, InterfaceLanguage, title: string, body: string]>([
  [
    { kind: 'updated', version: '2.4.0', notes: null },
    'en',
    'Kelvora was updated',
    'This is now version 2.4.0.',
  ],
  [
    { kind: 'updated', version: '2.4.0', notes },
    'en',
    'Kelvora was updated',
    'This is now version 2.4.0. Search is quicker.',
  ],
  [{ kind: 'updated', notes }, 'he', 'Kelvora עודכנה', 'חיפוש מהיר.'],
  [{ kind: 'updated' }, 'en', 'Kelvora was updated', ''],
  [
    { kind: 'available', version: '2.4.0', notes },
    'ar',
    'يتوفر إصدار جديد من Kelvora',
    `يمكنك تنزيله من ${PAGE}. بحث أسرع.`,
  ],
  [
    { kind: 'clock-behind', notes },
    'en',
    'Kelvora updates',
    "This computer's clock seems to be wrong, so Kelvora cannot check for updates. Set the date and time, and Kelvora checks again by itself.",
  ],
])('tells %o in %s', (notice, language, title, body) => {
  expect(updateNoticeWords(notice, language, { page: PAGE })).toEqual({ title, body });
});

// Marking a title that is already marked must give it back unchanged, or the suffix would pile up.
it('marks the title of a test build once', () => {
  const { title } = updateNoticeWords({ kind: 'feed-silent' }, 'he', { page: PAGE });
  const marked = testBuildTitle(title, 'he');
  expect(marked).toBe('עדכוני Kelvora (גרסת בדיקה)');
  expect(testBuildTitle(marked, 'he')).toBe(marked);
});
