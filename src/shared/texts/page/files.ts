import { p } from '../text-record.ts';

/** Files, and their copies on the computer. */
export const FILES_TEXTS = {
  noFiles: p(
    'קבצים שהוספת, הורדות והקלטות נשמרים כאן, מוצפנים.',
    'What you add, download and record is kept here, encrypted.',
    'ما تضيفه وتنزّله وتسجّله يُحفظ هنا مشفّرًا.',
  ),
  receivedOf: p('{done} מתוך {total}', '{done} of {total}', '{done} من {total}'),
  cancelled: p('בוטל', 'Cancelled', 'أُلغي'),
  interrupted: p('ההורדה נקטעה.', 'The download was interrupted.', 'انقطع التنزيل.'),
  dismiss: p('הסרה', 'Remove', 'إزالة'),
  fileKept: p('{name} נמצא בקבצים שלך.', '{name} is in your files.', '{name} موجود في ملفاتك.'),
  openFile: p('פתיחה', 'Open', 'فتح'),
  openingOutside: p('נפתח…', 'Opening…', 'جارٍ الفتح…'),
  openOutside: p(
    'נפתח בתוכנה אחרת. מה ששומרים שם חוזר לכאן.',
    'Opened in another program. What you save there comes back here.',
    'فُتح في برنامج آخر. ما تحفظه هناك يعود إلى هنا.',
  ),
  notKeptOutside: p(
    'השמירה האחרונה עוד לא חזרה לכאן, מנסים שוב…',
    'What you saved last is not back here yet, trying again…',
    'لم يعد آخر ما حفظته إلى هنا بعد، تجري المحاولة مرة أخرى…',
  ),
  bothKept: p(
    'הקובץ השתנה גם כאן, ולכן נשמרו שתי הגרסאות. זו הגרסה מהתוכנה האחרת.',
    'It was changed here too, so both versions were kept. This one comes from the other program.',
    'تغيّر الملف هنا أيضًا، فحُفظت النسختان. هذه النسخة من البرنامج الآخر.',
  ),
  noProgram: p(
    'אין במחשב הזה תוכנה שפותחת את הקובץ הזה.',
    'No program on this computer can open this file.',
    'لا يوجد على هذا الحاسوب برنامج يفتح هذا الملف.',
  ),
  closedOutside: p('כבר סגרתי אותו שם', 'I closed it there', 'أغلقته هناك'),
  saveCopy: p('שמירת עותק…', 'Save a copy…', 'حفظ نسخة…'),
  deleteFile: p('מחיקה', 'Delete', 'حذف'),
  deleteFileQuestion: p(
    'למחוק את {name} לצמיתות?',
    'Delete {name} for good?',
    'هل تريد حذف {name} نهائيًا؟',
  ),
  keepFile: p('להשאיר', 'Keep it', 'الإبقاء عليه'),
  addFiles: p('הוספת קבצים…', 'Add files…', 'إضافة ملفات…'),
  nameless: p('קובץ ללא שם', 'Unnamed file', 'ملف بلا اسم'),
  notAdded: p(
    'לא הצלחנו להוסיף: {names}',
    'This could not be added: {names}',
    'تعذّرت إضافة: {names}',
  ),
  addingBrokeOff: p(
    'ההוספה נקטעה. צריך להוסיף שוב.',
    'Adding was interrupted. Please add this again.',
    'انقطعت الإضافة. أضف هذا مرة أخرى.',
  ),
  recordingBrokeOff: p('ההקלטה נקטעה.', 'The recording was interrupted.', 'انقطع التسجيل.'),
  copySaved: p(
    '{name} נמצא במחשב הזה.',
    '{name} is on this computer.',
    '{name} موجود على هذا الحاسوب.',
  ),
  openCopy: p('פתיחה', 'Open', 'فتح'),
  showCopy: p('הצגה בתיקייה', 'Show in folder', 'إظهار في المجلد'),
  copyPath: p('העתקת הנתיב', 'Copy path', 'نسخ المسار'),
  copyNotOpened: p(
    'לא הצלחנו לפתוח את העותק.',
    'The copy could not be opened.',
    'تعذّر فتح النسخة.',
  ),
  diskFull: p('הדיסק מלא.', 'The disk is full.', 'القرص ممتلئ.'),
  fileInUse: p(
    'תוכנה אחרת משתמשת בקובץ הזה.',
    'Another program is using that file.',
    'يستخدم برنامج آخر هذا الملف.',
  ),
  placeRefused: p('אי אפשר לשמור שם.', 'Nothing can be saved there.', 'لا يمكن الحفظ هناك.'),
  wrongEnding: p(
    'יש לבחור שם אחר שמסתיים ב-{ending}.',
    'Choose another name that ends with {ending}.',
    'اختر اسمًا آخر ينتهي بـ {ending}.',
  ),
  notDragged: p(
    'אי אפשר לגרור את הקובץ הזה החוצה. אפשר לשמור עותק.',
    'This file cannot be dragged out. Save a copy instead.',
    'لا يمكن سحب هذا الملف إلى الخارج. احفظ نسخة منه.',
  ),
  copyAll: p('העתקת הכול למחשב…', 'Copy all to this computer…', 'نسخ الكل إلى هذا الحاسوب…'),
  copyChosen: p(
    'העתקת הקבצים שנבחרו ({count}) למחשב…',
    'Copy chosen files ({count}) to this computer…',
    'نسخ الملفات المختارة ({count}) إلى هذا الحاسوب…',
  ),
  chooseFile: p('בחירת {name}', 'Choose {name}', 'اختيار {name}'),
  tooManyToCopy: p(
    'אפשר להעתיק עד {count} קבצים בבת אחת. יש לבחור חלק מהם.',
    'At most {count} files can be copied at once. Choose some of them.',
    'يمكن نسخ {count} ملف على الأكثر دفعة واحدة. اختر بعض الملفات.',
  ),
  copying: p('מעתיקים למחשב', 'Copying to this computer', 'جارٍ النسخ إلى هذا الحاسوب'),
  copied: p(
    'הועתקו למחשב: {count}',
    'Copied to this computer: {count}',
    'نُسخ إلى هذا الحاسوب: {count}',
  ),
  copySkipped: p(
    'נמחקו או השתנו בינתיים: {count}',
    'Deleted or changed in the meantime: {count}',
    'حُذف أو تغيّر في هذه الأثناء: {count}',
  ),
  copyBlocked: p(
    'פגומים, ולכן לא הועתקו: {count}',
    'Damaged, so not copied: {count}',
    'تالف، ولذلك لم يُنسخ: {count}',
  ),
  copyRefused: p(
    'השתנו בידי תוכנה אחרת: {count}',
    'Changed by another program: {count}',
    'غيّره برنامج آخر: {count}',
  ),
  copyStopped: p('ההעתקה נעצרה.', 'Copying was stopped.', 'أُوقف النسخ.'),
  copyBrokeOff: p(
    'ההעתקה נקטעה. אפשר לנסות שוב.',
    'Copying was interrupted. Please try again.',
    'انقطع النسخ. حاول مرة أخرى.',
  ),
  notWritten: p(
    'לא הצלחנו לכתוב את הקבצים לדיסק.',
    'The files could not be written to the disk.',
    'تعذّرت كتابة الملفات على القرص.',
  ),
  tooLargeForDisk: p(
    'אחד הקבצים גדול מדי עבור הדיסק הזה.',
    'One of the files is too large for that disk.',
    'أحد الملفات أكبر مما يقبله هذا القرص.',
  ),
  wrongName: p(
    'יש לבחור שם בלי תווים מיוחדים.',
    'Choose a name without special characters.',
    'اختر اسمًا بلا رموز خاصة.',
  ),
};
