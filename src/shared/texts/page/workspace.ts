import { p } from '../text-record.ts';

/** The workspace as a whole. */
export const WORKSPACE_TEXTS = {
  sessionEnded: p('החיבור הסתיים', 'Your session has ended', 'انتهت جلستك'),
  locking: p(
    'סביבת העבודה ננעלת. אפשר לפתוח אותה שוב בקוד ה-PIN.',
    'The workspace is being locked. Open it again with your PIN.',
    'يجري قفل مساحة العمل. افتحها من جديد برمز PIN.',
  ),
  accountAndPin: p(
    'חשבון Vimra שלך וקוד ה-PIN…',
    'Your Vimra account and PIN…',
    'حسابك في Vimra ورمز PIN…',
  ),
  doNotDisturb: p('נא לא להפריע', 'Do not disturb', 'عدم الإزعاج'),
  // Also for whoever reads no Hebrew or Arabic.
  language: p('שפה (Language)…', 'Language…', 'اللغة (Language)…'),
  languageQuestion: p('באיזו שפה להמשיך?', 'Which language do you want?', 'بأي لغة تريد المتابعة؟'),
  size: p('גודל התצוגה…', 'Display size…', 'حجم العرض…'),
  sizeQuestion: p(
    'באיזה גודל להציג הכול?',
    'How large should everything be?',
    'بأي حجم يظهر كل شيء؟',
  ),
  backupWaits: p(
    'הגיבוי יתחיל כשכל הדפים ייסגרו. אחריו הם נפתחים שוב.',
    'The backup begins once all pages are closed. They open again after it.',
    'يبدأ النسخ الاحتياطي بعد إغلاق كل الصفحات، ثم تُفتح من جديد.',
  ),
  restoreWaits: p(
    'השחזור יתחיל כשכל הדפים ייסגרו.',
    'The restore begins once all pages are closed.',
    'تبدأ الاستعادة بعد إغلاق كل الصفحات.',
  ),
  checkBackup: p('בדיקת גיבוי…', 'Check a backup…', 'فحص نسخة احتياطية…'),
  checkingBackup: p('בודקים גיבוי…', 'Checking a backup…', 'جارٍ فحص نسخة احتياطية…'),
  backupCheck: p('בדיקת גיבוי', 'Check of a backup', 'فحص نسخة احتياطية'),
  checkBrokeOff: p('נקטעה.', 'Interrupted.', 'انقطع.'),
  backupIsUnreadable: p(
    'אי אפשר לקרוא את הגיבוי הזה במלואו, ולכן גם לא לשחזר ממנו.',
    'This backup cannot be read in full, so it cannot be restored.',
    'تتعذّر قراءة هذه النسخة كاملةً، ولذلك لا يمكن الاستعادة منها.',
  ),
  backupIsGood: p(
    'אפשר לשחזר מהגיבוי הזה. במחשב חדש פותח אותו רק מפתח השחזור שהיה בתוקף כשהוא נוצר.',
    'This backup can be restored. On a new computer it opens only with the recovery key that you had when it was made.',
    'يمكن الاستعادة من هذه النسخة. على حاسوب جديد لا يفتحها إلا مفتاح الاسترداد الذي كان لديك عند إنشائها.',
  ),
  backupIsNot: p(
    'אי אפשר לשחזר כאן מהגיבוי הזה.',
    'This backup cannot be restored here.',
    'لا يمكن الاستعادة من هذه النسخة هنا.',
  ),
  forgetSites: p('מחיקת נתוני האתרים', 'Clear site data', 'محو بيانات المواقع'),
  forgetSitesQuestion: p(
    'למחוק את כל מה שהאתרים שמרו כאן? הכניסות לחשבונות בהם יתבטלו.',
    'Clear everything that sites keep here? You will be signed out of them.',
    'هل تريد محو كل ما تحفظه المواقع هنا؟ سيتم تسجيل خروجك منها.',
  ),
  sitesRemember: p(
    'יש אתרים שאולי עוד מכירים אותך. כדאי לסגור מסמכים פתוחים ולנסות שוב.',
    'Some sites may still know you. Close open documents and try again.',
    'قد لا تزال بعض المواقع تعرفك. أغلق المستندات المفتوحة وحاول مرة أخرى.',
  ),
  sitesForgotten: p(
    'האתרים כבר לא מכירים אותך.',
    'Sites no longer know you.',
    'لم تعد المواقع تعرفك.',
  ),
  sitesKept: p('נתוני האתרים לא נמחקו.', 'Site data was not cleared.', 'لم تُمحَ بيانات المواقع.'),
  notKeptQuestion: p(
    'השינויים האחרונים שלך עוד לא נשמרו.',
    'Your last changes are not saved yet.',
    'لم تُحفظ تغييراتك الأخيرة بعد.',
  ),
  notDoneQuestion: p(
    'עוד לא הסתיים: {names}',
    'Not finished yet: {names}',
    'لم يكتمل بعد: {names}',
  ),
  stay: p('להישאר כאן', 'Stay here', 'البقاء هنا'),
  breakOff: p('להפסיק בכל זאת', 'Stop anyway', 'الإيقاف على أي حال'),
  leave: p('לצאת בכל זאת', 'Leave anyway', 'الخروج على أي حال'),
};
