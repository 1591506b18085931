/*
 * Gathers the wording that windows share, such as common buttons, print choices, durations and
 * file sizes, with Hebrew, English and Arabic side by side in one constant table. Nothing here
 * picks a language or fills in a placeholder; the entries are built once, when the module loads,
 * and code that imports the table reads them by key.
 */
import { p } from '../text-record.ts';

/**
 * Arguments run Hebrew, English, Arabic, so swapping two puts wording under the wrong language.
 * Tokens in braces, {code} and {n}, are spelled alike in all three texts of an entry and must stay
 * so: with 5 for {n}, the English of seconds reads "5 seconds". The close entry names the product
 * while closeOver is the bare word, so they are not interchangeable. "as const" makes the keys
 * readonly for the type checker only; it does not freeze the object at run time.
 */
export const GENERAL_TEXTS = {
  productName: p('Kelvora', 'Kelvora', 'Kelvora'),
  editionName: p('Vimra Local', 'Vimra Local', 'Vimra Local'),
  language: p('שפה', 'Language', 'اللغة'),
  busy: p('רק רגע…', 'One moment…', 'لحظة من فضلك…'),
  continue: p('המשך', 'Continue', 'متابعة'),
  cancel: p('ביטול', 'Cancel', 'إلغاء'),
  back: p('חזרה', 'Back', 'رجوع'),
  ok: p('אישור', 'OK', 'موافق'),
  retry: p('ניסיון נוסף', 'Try again', 'إعادة المحاولة'),
  close: p('סגירת Kelvora', 'Close Kelvora', 'إغلاق Kelvora'),
  reference: p('לתמיכה: {code}', 'For support: {code}', 'للدعم: {code}'),

  closeOver: p('סגירה', 'Close', 'إغلاق'),
  holdRefusedBody: p(
    'אי אפשר להקליד כאן קוד PIN או מפתח כשחלונות אחרים של סביבת העבודה פתוחים מעל. יש לסגור אותם ולנסות שוב.',
    "A PIN or key can't be typed here while other windows of your workspace can lie over this one. Close them and try again.",
    'لا يمكن إدخال رمز PIN أو مفتاح هنا ما دامت نوافذ أخرى من مساحة عملك قد تغطي هذه النافذة. أغلقها وحاول مرة أخرى.',
  ),
  pageDialogOpenBody: p(
    'חלון לבחירת קובץ עדיין פתוח. יש לסגור אותו, ואז להקליד כאן.',
    'A window for choosing a file is still open. Close it, then type here.',
    'ما زالت نافذة اختيار ملف مفتوحة. أغلقها ثم اكتب هنا.',
  ),

  saveAs: p('שמירה בשם', 'Save as', 'حفظ باسم'),
  printTwoSided: p('הדפסה על שני הצדדים', 'Print on both sides', 'الطباعة على الوجهين'),
  printOneSided: p('לא', 'Off', 'لا'),
  printBoundLong: p('היפוך בצד הארוך', 'Flip on the long side', 'القلب على الحافة الطويلة'),
  printBoundShort: p('היפוך בצד הקצר', 'Flip on the short side', 'القلب على الحافة القصيرة'),
  printPages: p('עמודים', 'Pages', 'الصفحات'),
  notPrinted: p('ההדפסה לא הצליחה.', 'This could not be printed.', 'تعذّرت الطباعة.'),
  notPrintedHelp: p(
    'אפשר לנסות מדפסת אחרת, או מקום אחר לקובץ. אפשר גם לשמור עותק ולהדפיס אותו בתוכנה אחרת.',
    'Try another printer, or another place for the file. You can also save a copy and print it with another program.',
    'جرّب طابعة أخرى، أو مكانًا آخر للملف. يمكنك أيضًا حفظ نسخة وطباعتها ببرنامج آخر.',
  ),

  seconds: p('{n} שניות', '{n} seconds', '{n} ثانية'),
  minutes: p('{n} דקות', '{n} minutes', '{n} دقيقة'),
  sizeGigabytes: p('{n} GB', '{n} GB', '{n} GB'),
  sizeMegabytes: p('{n} MB', '{n} MB', '{n} MB'),
} as const;
