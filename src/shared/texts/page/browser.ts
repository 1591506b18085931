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
  tooMany: p(
    'פתוחים יותר מדי דפים. אפשר לסגור אחד ולנסות שוב.',
    'Too many pages are open. Close one and try again.',
    'هناك صفحات مفتوحة كثيرة. أغلق إحداها وحاول مرة أخرى.',
  ),
  tabs: p('כרטיסיות', 'Tabs', 'علامات التبويب'),
  newTab: p('כרטיסייה חדשה', 'New tab', 'علامة تبويب جديدة'),
  closeTab: p('סגירת הכרטיסייה', 'Close tab', 'إغلاق علامة التبويب'),
  closeTabOf: p('סגירת {name}', 'Close {name}', 'إغلاق {name}'),
  playsSound: p('משמיע קול', 'Playing sound', 'يشغّل الصوت'),
  noAddress: p('זו אינה כתובת.', 'This is not an address.', 'هذا ليس عنوانًا.'),
};
