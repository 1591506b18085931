import { p } from '../text-record.ts';

/** Pages from outside. */
export const BROWSER_TEXTS = {
  address: p('כתובת', 'Address', 'العنوان'),
  whereTo: p('אפשר להקליד כתובת למעלה.', 'Type an address above.', 'اكتب عنوانًا في الأعلى.'),
  back: p('אחורה', 'Back', 'السابق'),
  forward: p('קדימה', 'Forward', 'التالي'),
  reload: p('טעינה מחדש', 'Reload', 'إعادة التحميل'),
  ownBrowser: p('פתיחה בדפדפן שלך', 'Open in your own browser', 'فتح في متصفحك'),
  find: p('חיפוש בדף', 'Find in the page', 'البحث في الصفحة'),
  next: p('הבא', 'Next', 'التالية'),
  previous: p('הקודם', 'Previous', 'السابقة'),
  foundOf: p('{active} מתוך {matches}', '{active} of {matches}', '{active} من {matches}'),
  nothingFound: p('לא נמצא', 'Not found', 'لا نتائج'),
  failed: p(
    'לא הצלחנו להגיע לדף הזה.',
    'This page could not be reached.',
    'تعذّر الوصول إلى هذه الصفحة.',
  ),
  refused: p(
    'הדף הזה נחסם כדי להגן עליך.',
    'This page was blocked to protect you.',
    'حُجبت هذه الصفحة لحمايتك.',
  ),
  crashed: p(
    'הדף הזה הפסיק לפעול.',
    'This page has stopped working.',
    'توقفت هذه الصفحة عن العمل.',
  ),
  noAddress: p('זו אינה כתובת.', 'This is not an address.', 'هذا ليس عنوانًا.'),
};
