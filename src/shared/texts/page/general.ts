import { p } from '../text-record.ts';

/** What several rooms say. */
export const GENERAL_TEXTS = {
  keeping: p('שומרים…', 'Saving…', 'جارٍ الحفظ…'),
  findInAll: p(
    'חיפוש בפתקים ובשמות הקבצים',
    'Find in your notes and file names',
    'البحث في ملاحظاتك وأسماء ملفاتك',
  ),
  findInNotes: p('חיפוש בפתקים', 'Find in your notes', 'البحث في ملاحظاتك'),
  findInFiles: p('חיפוש בשמות הקבצים', 'Find in your file names', 'البحث في أسماء ملفاتك'),
  foundNothing: p('לא נמצא דבר.', 'Nothing was found.', 'لم يُعثر على شيء.'),
  foundLinesMore: p('שורות נוספות: {count}', 'More lines: {count}', 'أسطر أخرى: {count}'),
  foundMore: p(
    'יש עוד. מילה נוספת תצמצם את החיפוש.',
    'There is more. Another word narrows it down.',
    'هناك المزيد. كلمة أخرى تضيّق البحث.',
  ),
  kept: p('נשמר', 'Saved', 'محفوظ'),
  notKept: p(
    'עדיין לא נשמר, מנסים שוב…',
    'Not saved yet, trying again…',
    'لم يُحفظ بعد، تجري المحاولة مرة أخرى…',
  ),
  close: p('סגירה', 'Close', 'إغلاق'),
  busy: p(
    'פעולה אחרת עדיין מתבצעת.',
    'Something else is still under way.',
    'ما زالت عملية أخرى جارية.',
  ),
  notDone: p('זה לא הצליח.', 'That did not work.', 'لم ينجح ذلك.'),
  stop: p('עצירה', 'Stop', 'إيقاف'),
  print: p('הדפסה', 'Print', 'طباعة'),
  tryAgain: p('ניסיון נוסף', 'Try again', 'إعادة المحاولة'),
  tooLarge: p('הקובץ הזה גדול מדי.', 'This file is too large.', 'هذا الملف كبير جدًا.'),
  actsOf: p('עוד פעולות עבור {name}', 'More for {name}', 'المزيد لـ {name}'),
  waiting: p('ממתינים לתשובה…', 'Waiting for an answer…', 'في انتظار الرد…'),
  cancel: p('ביטול', 'Cancel', 'إلغاء'),
};
