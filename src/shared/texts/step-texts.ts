import { p, type TextRecord } from './text-record.ts';

/** The step of the first card while a start installs a new version of the program. */
export const PROGRAM_UPDATE_STEP = 'installing-program';

/** What a backup, a restore or an update is doing now. */
export const STEP_TEXT: Readonly<Record<string, TextRecord>> = Object.freeze({
  converting: p('מכינים את מסד הנתונים', 'Preparing the database', 'تجهيز قاعدة البيانات'),
  sealing: p('מאבטחים את הקבצים', 'Securing the files', 'تأمين الملفات'),
  restoring: p('משחזרים', 'Restoring', 'الاستعادة'),
  'backing-up': p('שומרים גיבוי', 'Saving a backup', 'حفظ نسخة احتياطية'),
  preparing: p('מתכוננים', 'Getting ready', 'الاستعداد'),
  copying: p('מכינים עותק', 'Preparing a copy', 'تجهيز نسخة'),
  migrating: p('מעדכנים', 'Updating', 'التحديث'),
  verifying: p('בודקים', 'Checking', 'الفحص'),
  opening: p('פותחים', 'Opening', 'الفتح'),
  checking: p('בודקים', 'Checking', 'الفحص'),
  stopping: p('עוצרים את סביבת העבודה', 'Stopping the workspace', 'إيقاف مساحة العمل'),
  'finishing-earlier-restore': p(
    'משלימים שחזור קודם',
    'Finishing an earlier restore',
    'إكمال استعادة سابقة',
  ),
  'verifying-backup': p('בודקים את הגיבוי', 'Checking the backup', 'فحص النسخة الاحتياطية'),
  'saving-key': p('שומרים את המפתח', 'Saving the key', 'حفظ المفتاح'),
  measuring: p('מודדים', 'Measuring', 'القياس'),
  database: p('מסד הנתונים', 'The database', 'قاعدة البيانات'),
  files: p('הקבצים', 'The files', 'الملفات'),
  finishing: p('מסיימים', 'Finishing', 'الإنهاء'),
  reading: p('קוראים את הגיבוי', 'Reading the backup', 'قراءة النسخة الاحتياطية'),
  'checking-database': p('בודקים את מסד הנתונים', 'Checking the database', 'فحص قاعدة البيانات'),
  updating: p('מביאים לגרסה הזאת', 'Bringing it up to this version', 'الترقية إلى هذا الإصدار'),
  'checking-files': p('בודקים את הקבצים', 'Checking the files', 'فحص الملفات'),
  switching: p('מחליפים', 'Switching over', 'التبديل'),
  cleaning: p('מנקים', 'Cleaning up', 'التنظيف'),
  cancelling: p('מבטלים', 'Cancelling', 'الإلغاء'),
  starting: p('מפעילים מחדש', 'Starting again', 'التشغيل من جديد'),
  [PROGRAM_UPDATE_STEP]: p(
    'מתקינים את הגרסה החדשה',
    'Installing the new version',
    'جارٍ تثبيت الإصدار الجديد',
  ),
});

/** What a start is doing now, in the order it passes them. */
export const START_STEP_TEXT: Readonly<Record<string, TextRecord>> = Object.freeze({
  files: p('בודקים את הקבצים של Kelvora', "Checking Kelvora's files", 'جارٍ فحص ملفات Kelvora'),
  preparing: p('מכינים את Kelvora', 'Getting Kelvora ready', 'جارٍ تجهيز Kelvora'),
  vault: p('פותחים את הכספת', 'Opening the vault', 'جارٍ فتح الخزنة'),
  workspace: p('בודקים את סביבת העבודה', 'Checking your workspace', 'جارٍ فحص مساحة عملك'),
  database: p('מפעילים את מסד הנתונים', 'Starting the database', 'جارٍ تشغيل قاعدة البيانات'),
  backend: p('מפעילים את Kelvora', 'Starting Kelvora', 'جارٍ تشغيل Kelvora'),
  pages: p('מכינים את המסכים', 'Preparing the screens', 'جارٍ تجهيز الشاشات'),
  finishing: p('עוד רגע וזה מוכן', 'Almost ready', 'أوشكنا على الانتهاء'),
});
