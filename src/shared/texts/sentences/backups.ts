/*
 * Supplies the sentences for backups and restores that are refused, cancelled, broken off or
 * failed, each in Hebrew, English and Arabic. The group is spread into the shared sentence object
 * S, where texts are then picked by key and language. It comes last in that spread, so a key that
 * also stood in an earlier group would silently take its text from here; the prefixes backup and
 * restore help to keep the keys apart. Nothing here decides which failure has happened: the
 * entries are plain data, built once when the module loads.
 */
import { p } from '../text-record.ts';

/**
 * Many of these sentences make a promise about state, so a failure may use one only where that
 * promise holds. Each restore entry except restoreUnfinished says that nothing was changed or that
 * the workspace is as it was; a restore stopped halfway therefore belongs to restoreUnfinished,
 * which tells the person to start Kelvora again. Likewise backupCancelled says that no file was
 * saved. operationInProgress serves both directions, which is why it names backup and restore
 * together. No entry has a placeholder in braces, so the texts can be shown as they are. Change
 * all three languages together, in the argument order Hebrew, English, Arabic.
 */
export const BACKUP_SENTENCES = {
  backupNoRecoveryKey: p(
    'אי אפשר לשמור גיבוי לפני שנרשם מפתח שחזור: בלעדיו אי אפשר יהיה לפתוח את הגיבוי.',
    "A backup can't be saved before a recovery key was written down: without it nobody could open the backup.",
    'لا يمكن حفظ نسخة احتياطية قبل كتابة مفتاح الاسترداد: من دونه لا يمكن لأحد فتح النسخة.',
  ),
  backupTargetExists: p(
    'כבר יש קובץ בשם הזה. יש לבחור שם אחר לגיבוי.',
    'There is already a file with this name. Choose another name for the backup.',
    'يوجد ملف بهذا الاسم بالفعل. اختر اسمًا آخر للنسخة الاحتياطية.',
  ),
  backupInsideWorkspace: p(
    'אי אפשר לשמור גיבוי בתוך התיקייה של Kelvora. יש לבחור לו מקום אחר, רצוי בכונן אחר.',
    "A backup can't be kept inside Kelvora's own folder. Choose another place for it, best on another drive.",
    'لا يمكن حفظ نسخة احتياطية داخل مجلد Kelvora نفسه. اختر لها مكانًا آخر، ويُفضّل أن يكون على قرص آخر.',
  ),
  backupNoSpace: p(
    'אין מספיק מקום פנוי לגיבוי. יש לפנות מקום או לבחור כונן אחר.',
    'There is not enough free space for the backup. Free up space or choose another drive.',
    'لا توجد مساحة فارغة كافية للنسخة الاحتياطية. أفرغ مساحة أو اختر قرصًا آخر.',
  ),
  backupCancelled: p(
    'הגיבוי בוטל. לא נשמר קובץ.',
    'The backup was cancelled. No file was saved.',
    'أُلغي النسخ الاحتياطي. لم يُحفظ أي ملف.',
  ),
  backupBusy: p(
    'סביבת העבודה עדיין עסוקה, ולכן אי אפשר לגבות אותה כרגע. אפשר לנסות שוב עוד רגע.',
    'Your workspace is still busy, so it could not be backed up. Try again in a moment.',
    'ما زالت مساحة عملك مشغولة، لذلك تعذّر نسخها احتياطيًا. حاول مرة أخرى بعد لحظات.',
  ),
  operationInProgress: p(
    'כבר מתבצע גיבוי או שחזור אחר.',
    'Another backup or restore is already running.',
    'هناك عملية نسخ احتياطي أو استعادة أخرى قيد التنفيذ بالفعل.',
  ),
  backupFailed: p(
    'אי אפשר היה לשמור את הגיבוי. סביבת העבודה נשארה כפי שהייתה. אפשר לנסות שוב או לבחור מקום אחר.',
    'The backup could not be saved. Your workspace is as it was. Try again or choose another place.',
    'تعذّر حفظ النسخة الاحتياطية. بقيت مساحة عملك كما كانت. حاول مرة أخرى أو اختر مكانًا آخر.',
  ),

  restoreForeign: p(
    'הגיבוי הזה שייך לסביבת עבודה אחרת, ולכן אי אפשר לשחזר אותו לסביבת העבודה שלך. שום דבר לא שונה. אם אין לך צורך בסביבת העבודה שכאן, אפשר להסיר אותה מהמחשב הזה: אחר כך Kelvora תתחיל מחדש ותוכל לשחזר את הגיבוי.',
    "This backup belongs to another workspace, so it can't be restored into yours. Nothing was changed. If you don't need the one here, remove it from this computer: Kelvora then begins anew and can restore the backup.",
    'هذه النسخة الاحتياطية تابعة لمساحة عمل أخرى، لذلك لا يمكن استعادتها إلى مساحتك. لم يتغير شيء. إن لم تكن بحاجة إلى مساحة العمل الموجودة هنا، فأزلها من هذا الحاسوب: بعدها يبدأ Kelvora من جديد ويمكنه استعادة النسخة.',
  ),
  restoreDamaged: p(
    'אי אפשר לקרוא את הגיבוי הזה: הוא ניזוק או לא שלם, או שהכונן שלו כבר לא מחובר. שום דבר לא שונה. כדאי לבדוק את הכונן או לנסות גיבוי אחר.',
    "This backup can't be read: it is damaged or incomplete, or its drive is no longer connected. Nothing was changed. Check the drive, or try another backup.",
    'تتعذّر قراءة هذه النسخة الاحتياطية: إما أنها تالفة أو ناقصة، أو أن قرصها لم يعد متصلًا. لم يتغير شيء. تحقّق من القرص أو جرّب نسخة أخرى.',
  ),
  restoreDatabaseOnly: p(
    'בגיבוי הזה יש רק מסד נתונים, בלי הקבצים שלך, ולכן אי אפשר לשחזר ממנו כאן. שום דבר לא שונה.',
    "This backup holds only a database and not your files, so it can't be restored here. Nothing was changed.",
    'تحتوي هذه النسخة الاحتياطية على قاعدة بيانات فقط دون ملفاتك، لذلك لا يمكن استعادتها هنا. لم يتغير شيء.',
  ),
  restoreNewer: p(
    'הגיבוי הזה נשמר בגרסה חדשה יותר של Kelvora. יש לעדכן את Kelvora ולנסות שוב. שום דבר לא שונה.',
    'This backup was saved by a newer version of Kelvora. Update Kelvora and try again. Nothing was changed.',
    'حُفظت هذه النسخة الاحتياطية بإصدار أحدث من Kelvora. حدّث Kelvora وحاول مرة أخرى. لم يتغير شيء.',
  ),
  restoreUnknownSchema: p(
    'הגרסה הזאת של Kelvora לא מכירה את המבנה של הגיבוי הזה. שום דבר לא שונה.',
    'This version of Kelvora does not know how this backup is built. Nothing was changed.',
    'لا يعرف هذا الإصدار من Kelvora بنية هذه النسخة الاحتياطية. لم يتغير شيء.',
  ),
  restoreOtherEngine: p(
    'הגיבוי הזה נשמר עם מסד נתונים אחר, שהגרסה הזאת של Kelvora לא יכולה לקרוא. שום דבר לא שונה.',
    'This backup was saved with another database, which this version of Kelvora cannot read. Nothing was changed.',
    'حُفظت هذه النسخة الاحتياطية بقاعدة بيانات أخرى لا يستطيع هذا الإصدار من Kelvora قراءتها. لم يتغير شيء.',
  ),
  restoreNoRecord: p(
    'חסרה בגיבוי הזה רשומת השחזור, ובלעדיה מפתח השחזור לא יכול לפתוח אותו. שום דבר לא שונה.',
    'This backup lacks its recovery record, and without it no recovery key can open it. Nothing was changed.',
    'تفتقر هذه النسخة الاحتياطية إلى سجل الاسترداد، ومن دونه لا يمكن لأي مفتاح استرداد فتحها. لم يتغير شيء.',
  ),
  restoreRecordMismatch: p(
    'רשומת השחזור שבגיבוי הזה שייכת לגיבוי אחר. שום דבר לא שונה. אפשר לנסות גיבוי אחר.',
    'The recovery record in this backup belongs to another backup. Nothing was changed. Try another backup.',
    'سجل الاسترداد في هذه النسخة الاحتياطية تابع لنسخة أخرى. لم يتغير شيء. جرّب نسخة أخرى.',
  ),
  restoreTargetNotEmpty: p(
    'במחשב הזה כבר הוגדרה סביבת עבודה. קודם יש להתחבר, ואחר כך אפשר לשחזר גיבוי שלה מהתפריט. שום דבר לא שונה.',
    'A workspace was already set up on this computer. Sign in first, then restore a backup of it from the menu. Nothing was changed.',
    'سبق إعداد مساحة عمل على هذا الحاسوب. سجّل الدخول أولًا، ثم استعد نسخة احتياطية منها من القائمة. لم يتغير شيء.',
  ),
  restoreNoSpace: p(
    'אין מספיק מקום פנוי לשחזור הגיבוי. שום דבר לא שונה. יש לפנות מקום ולנסות שוב.',
    'There is not enough free space to restore the backup. Nothing was changed. Free up space and try again.',
    'لا توجد مساحة فارغة كافية لاستعادة النسخة الاحتياطية. لم يتغير شيء. أفرغ مساحة وحاول مرة أخرى.',
  ),
  restoreFilesKey: p(
    'המפתח של סביבת העבודה לא פותח את הקבצים שבגיבוי הזה. שום דבר לא שונה.',
    'The key of your workspace does not open the files of this backup. Nothing was changed.',
    'مفتاح مساحة عملك لا يفتح ملفات هذه النسخة الاحتياطية. لم يتغير شيء.',
  ),
  restoreCancelled: p(
    'השחזור בוטל. סביבת העבודה נשארה כפי שהייתה.',
    'The restore was cancelled. Your workspace is as it was.',
    'أُلغيت الاستعادة. بقيت مساحة عملك كما كانت.',
  ),
  restoreBusy: p(
    'סביבת העבודה עדיין עסוקה, ולכן אי אפשר לשחזר כרגע. שום דבר לא שונה. אפשר לנסות שוב עוד רגע.',
    'Your workspace is still busy, so nothing could be restored. Nothing was changed. Try again in a moment.',
    'ما زالت مساحة عملك مشغولة، لذلك تعذّرت الاستعادة. لم يتغير شيء. حاول مرة أخرى بعد لحظات.',
  ),
  restoreUnfinished: p(
    'השחזור עדיין לא הושלם. יש להפעיל שוב את Kelvora: היא תשלים אותו או תחזיר את סביבת העבודה למצבה הקודם.',
    'The restore is not finished yet. Start Kelvora again: it finishes the restore or brings your workspace back as it was.',
    'لم تكتمل الاستعادة بعد. شغّل Kelvora من جديد: سيُتمّها أو يعيد مساحة عملك كما كانت.',
  ),
  restoreFailed: p(
    'אי אפשר היה לשחזר את הגיבוי. סביבת העבודה נשארה כפי שהייתה. אפשר לנסות שוב.',
    'The backup could not be restored. Your workspace is as it was. Try again.',
    'تعذّرت استعادة النسخة الاحتياطية. بقيت مساحة عملك كما كانت. حاول مرة أخرى.',
  ),
} as const;
