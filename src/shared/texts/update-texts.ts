/*
 * Holds the wording about updates in Hebrew, English and Arabic, and turns a key plus a language
 * into one finished string. Each entry is built by p with the three wordings in that order, so
 * swapping two arguments would show the wrong language without a type error. Lookups go through
 * updateText, which picks the wording and hands it to fill with the caller's values;
 * testBuildTitle uses the same path for its mark. The ready and reminder texts quote the
 * restartToUpdate label word for word, so a change to that label has to be repeated in both, in
 * all three languages.
 */
import type { InterfaceLanguage } from '../interface-language.ts';
import { fill, p } from './text-record.ts';

/** `{page}` is the download page's address. */
const UPDATE_TEXT = Object.freeze({
  title: p('עדכוני Kelvora', 'Kelvora updates', 'تحديثات Kelvora'),
  testBuild: p('גרסת בדיקה', 'Test build', 'نسخة تجريبية'),
  restartToUpdate: p(
    'הפעלה מחדש לעדכון Kelvora',
    'Restart to update Kelvora',
    'إعادة التشغيل لتحديث Kelvora',
  ),
  downloadNewVersion: p('הורדת הגרסה החדשה', 'Download the new version', 'تنزيل الإصدار الجديد'),
  readyTitle: p(
    'גרסה חדשה של Kelvora מוכנה',
    'A new version of Kelvora is ready',
    'إصدار جديد من Kelvora جاهز',
  ),
  ready: p(
    'היא תותקן בפעם הבאה ש-Kelvora תיפתח. כדי להתקין אותה עכשיו, בחר "הפעלה מחדש לעדכון Kelvora" בסמל של Kelvora ליד השעון.',
    'It is installed the next time Kelvora starts. To install it now, choose "Restart to update Kelvora" in the Kelvora icon beside the clock.',
    'سيُثبَّت عند التشغيل التالي لـ Kelvora. لتثبيته الآن، اختر «إعادة التشغيل لتحديث Kelvora» من أيقونة Kelvora بجانب الساعة.',
  ),
  reminderTitle: p(
    'גרסה חדשה של Kelvora מחכה',
    'A new version of Kelvora is waiting',
    'إصدار جديد من Kelvora بانتظارك',
  ),
  reminder: p(
    'היא תותקן בפעם הבאה ש-Kelvora תיפתח. אפשר להתקין אותה מתי שנוח לך: "הפעלה מחדש לעדכון Kelvora" בסמל של Kelvora ליד השעון.',
    'It is installed the next time Kelvora starts. You can install it whenever it suits you: "Restart to update Kelvora" in the Kelvora icon beside the clock.',
    'سيُثبَّت عند التشغيل التالي لـ Kelvora. يمكنك تثبيته متى ناسبك: «إعادة التشغيل لتحديث Kelvora» من أيقونة Kelvora بجانب الساعة.',
  ),
  updatedTitle: p('Kelvora עודכנה', 'Kelvora was updated', 'تم تحديث Kelvora'),
  updated: p(
    'זו עכשיו גרסה {version}.',
    'This is now version {version}.',
    'هذا الآن الإصدار {version}.',
  ),
  'installing-at-quit': p(
    'Kelvora מתקינה את העדכון. בעוד כדקה אפשר לפתוח אותה שוב.',
    'Kelvora is installing the update. You can open it again in about a minute.',
    'يثبّت Kelvora التحديث. يمكنك فتحه مرة أخرى بعد دقيقة تقريبًا.',
  ),
  'installing-restart': p(
    'Kelvora מתקינה את העדכון ותיפתח שוב מעצמה בעוד רגע.',
    'Kelvora is installing the update and opens again by itself in a moment.',
    'يثبّت Kelvora التحديث وسيُفتح مرة أخرى من تلقاء نفسه بعد لحظة.',
  ),
  'install-failed': p(
    'לא ניתן היה להתקין את הגרסה החדשה של Kelvora. היא ממשיכה לעבוד כמו שהיא. אפשר להוריד את הגרסה החדשה מ-{page}.',
    'The new version of Kelvora could not be installed. Kelvora keeps working as it is. You can download the new version from {page}.',
    'تعذّر تثبيت الإصدار الجديد من Kelvora. يواصل Kelvora العمل كما هو. يمكنك تنزيل الإصدار الجديد من {page}.',
  ),
  'feed-silent': p(
    'Kelvora לא יכולה לבדוק עכשיו אם יש עדכונים. היא ממשיכה לעבוד כמו שהיא, ותבדוק שוב בעצמה.',
    'Kelvora cannot check for updates right now. It keeps working as it is and checks again by itself.',
    'لا يستطيع Kelvora التحقق من التحديثات الآن. يواصل العمل كما هو وسيتحقق مرة أخرى من تلقاء نفسه.',
  ),
  'installed-withdrawn': p(
    'הגרסה הזאת של Kelvora הוצאה משימוש. Kelvora תתקין גרסה חדשה יותר ברגע שתהיה מוכנה.',
    'This version of Kelvora was withdrawn. Kelvora installs a newer version as soon as one is ready.',
    'تم سحب هذا الإصدار من Kelvora. سيثبّت Kelvora إصدارًا أحدث فور جاهزيته.',
  ),
  'installed-withdrawn-download': p(
    'הגרסה הזאת של Kelvora הוצאה משימוש. אפשר להוריד את הגרסה החדשה ביותר מ-{page}.',
    'This version of Kelvora was withdrawn. You can download the newest version from {page}.',
    'تم سحب هذا الإصدار من Kelvora. يمكنك تنزيل أحدث إصدار من {page}.',
  ),
  'not-now': p(
    'העדכון ממתין: מסמך של Kelvora פתוח בתוכנה אחרת. סגור אותו שם, ו-Kelvora תתקין את העדכון כשהיא תיסגר.',
    'The update waits: a document of Kelvora is open in another program. Close it there, and Kelvora installs the update when it closes.',
    'التحديث ينتظر: مستند من Kelvora مفتوح في برنامج آخر. أغلقه هناك، وسيثبّت Kelvora التحديث عند إغلاقه.',
  ),
  'download-by-hand': p(
    'לא ניתן היה לבדוק את העדכון הזה, ולכן הוא לא הותקן. Kelvora ממשיכה לעבוד כמו שהיא. אפשר להוריד את Kelvora מ-{page}.',
    'This update could not be checked, so it was not installed. Kelvora keeps working as it is. You can download Kelvora from {page}.',
    'تعذّر التحقق من هذا التحديث، لذلك لم يُثبَّت. يواصل Kelvora العمل كما هو. يمكنك تنزيل Kelvora من {page}.',
  ),
  availableTitle: p(
    'יש גרסה חדשה של Kelvora',
    'A new version of Kelvora is available',
    'يتوفر إصدار جديد من Kelvora',
  ),
  available: p(
    'אפשר להוריד אותה מ-{page}.',
    'You can download it from {page}.',
    'يمكنك تنزيله من {page}.',
  ),
  'package-damaged': p(
    'הקבצים של Kelvora במחשב הזה פגומים. התקן את Kelvora שוב מ-{page}. העבודה שלך במחשב הזה נשארת כמו שהיא.',
    "Kelvora's files on this computer are damaged. Install Kelvora again from {page}. Your work on this computer stays as it is.",
    'ملفات Kelvora على هذا الحاسوب تالفة. ثبّت Kelvora مرة أخرى من {page}. يبقى عملك على هذا الحاسوب كما هو.',
  ),
  'clock-behind': p(
    'נראה שהשעון של המחשב הזה לא מכוון, ולכן Kelvora לא יכולה לבדוק אם יש עדכונים. כוון את התאריך והשעה, ו-Kelvora תבדוק שוב בעצמה.',
    "This computer's clock seems to be wrong, so Kelvora cannot check for updates. Set the date and time, and Kelvora checks again by itself.",
    'يبدو أن ساعة هذا الحاسوب غير مضبوطة، لذلك لا يستطيع Kelvora التحقق من التحديثات. اضبط التاريخ والوقت، وسيتحقق Kelvora مرة أخرى من تلقاء نفسه.',
  ),
});

/**
 * Derived from the table, so adding an entry widens this union and renaming one turns literal uses
 * of the old key into compile errors. Hyphenated keys such as 'install-failed' belong to it just
 * like the camel-case ones.
 */
export type UpdateTextKey = keyof typeof UPDATE_TEXT;

/**
 * The types do not tie a key to its placeholders, so the caller has to know them: 'updated' needs
 * version, while 'install-failed', 'installed-withdrawn-download', 'download-by-hand', 'available'
 * and 'package-damaged' need page. The other texts have no placeholder, which is why values may be
 * left out.
 */
export function updateText(
  key: UpdateTextKey,
  language: InterfaceLanguage,
  values: Readonly<Record<string, string>> = {},
): string {
  // The key selects the entry first and the language then selects one wording, so fill gets a
  // single template. For 'updated' in English that is "This is now version {version}.", with the
  // number taken from values.version.
  return fill(UPDATE_TEXT[key][language], values);
}

/** Says of a title, once, that it comes from a test build. */
export function testBuildTitle(title: string, language: InterfaceLanguage): string {
  // The leading space is part of the mark, so it separates the mark from the title and also counts
  // in the comparison below.
  const mark = ` (${updateText('testBuild', language)})`;
  // Checking the ending makes repeated calls harmless: "Kelvora updates" becomes "Kelvora updates
  // (Test build)", and passing that back in English returns it unchanged. The check knows only the
  // mark of the given language, so a title marked in one language and passed again in another gets
  // a second mark.
  return title.endsWith(mark) ? title : title + mark;
}
