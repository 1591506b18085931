import { p } from '../text-record.ts';

/** Files, and their copies on the computer. */
export const FILES_TEXTS = {
  noFiles: p(
    'קבצים שהוספת, הורדות והקלטות נשמרים כאן, מוצפנים.',
    'What you add, download and record is kept here, encrypted.',
    'ما تضيفه وتنزّله وتسجّله يُحفظ هنا مشفّرًا.',
  ),
  receivedOf: p('{done} מתוך {total}', '{done} of {total}', '{done} من {total}'),
  download: p('הורדה', 'Download', 'تنزيل'),
  downloads: p('הורדות', 'Downloads', 'التنزيلات'),
  timeLeft: p('עוד {time}', '{time} left', 'بقي {time}'),
  interrupted: p('ההורדה נקטעה.', 'The download was interrupted.', 'انقطع التنزيل.'),
  tooLargeToDownload: p(
    'הקובץ גדול מדי: אפשר להוריד לכאן עד {most}.',
    'Too large: at most {most} can be downloaded here.',
    'الملف كبير جدًا: يمكن تنزيل {most} على الأكثر إلى هنا.',
  ),
  showInFiles: p('הצגה בקבצים', 'Show in Files', 'إظهار في الملفات'),
  dismiss: p('הסרה', 'Remove', 'إزالة'),
  fileKept: p('{name} נמצא בקבצים שלך.', '{name} is in your files.', '{name} موجود في ملفاتك.'),
  filesKept: p(
    '{count} הקבצים שבחרת נמצאים בקבצים שלך.',
    'The {count} files you chose are in your files.',
    'الملفات التي اخترتها ({count}) موجودة في ملفاتك.',
  ),
  andOthers: p('{names} ועוד {count}', '{names} and {count} more', '{names} و{count} غيرها'),
  othersWait: p('עוד {count} ממתינים', '{count} more are waiting', 'ينتظر {count} غيرها'),
  cancelAll: p('ביטול הכול', 'Cancel all', 'إلغاء الكل'),
  backToFiles: p('חזרה לקבצים', 'Back to the files', 'العودة إلى الملفات'),
  noFindInside: p(
    'אי אפשר לחפש כאן בתוך קובץ. אפשר לשמור עותק ולחפש בו.',
    'You cannot search inside a file here. Save a copy and search in that.',
    'لا يمكن البحث داخل ملف هنا. احفظ نسخة وابحث فيها.',
  ),
  notShown: p(
    'אי אפשר להציג כאן את הקובץ הזה. אפשר לשמור עותק ולפתוח אותו בתוכנה אחרת.',
    'This file cannot be shown here. Save a copy to open it in another program.',
    'لا يمكن عرض هذا الملف هنا. احفظ نسخة منه لفتحها في برنامج آخر.',
  ),
  onlyBeginning: p(
    'זו רק ההתחלה. כדי לקרוא הכול אפשר לשמור עותק ולפתוח אותו בתוכנה אחרת.',
    'This is only the beginning. To read it all, save a copy and open it in another program.',
    'هذه البداية فقط. لقراءة الملف كله احفظ نسخة منه وافتحها في برنامج آخر.',
  ),
  emptyFile: p('הקובץ הזה ריק.', 'This file is empty.', 'هذا الملف فارغ.'),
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
  keepFile: p('להשאיר', 'Keep', 'عدم الحذف'),
  addFiles: p('הוספת קבצים…', 'Add files…', 'إضافة ملفات…'),
  nameless: p('קובץ ללא שם', 'Unnamed file', 'ملف بلا اسم'),
  notAdded: p(
    'לא הצלחנו להוסיף: {names}',
    'This could not be added: {names}',
    'تعذّرت إضافة: {names}',
  ),
  /** Also of what had failed for a reason of its own, which was told before. */
  addingBrokeOff: p(
    'ההוספה לא הושלמה. צריך להוסיף שוב.',
    'Adding is not complete. Please add again.',
    'لم تكتمل الإضافة. أضف مرة أخرى.',
  ),
  recordingBrokeOffSeen: p('אישור', 'OK', 'موافق'),
  recordingBrokeOff: p('ההקלטה נקטעה.', 'The recording was interrupted.', 'انقطع التسجيل.'),
  // Where a name stands first, its letters would turn the whole line.
  copySaved: p(
    'נשמר במחשב הזה: {name}',
    '{name} is on this computer.',
    'حُفظ على هذا الحاسوب: {name}',
  ),
  showCopy: p('הצגה בתיקייה', 'Show in folder', 'إظهار في المجلد'),
  copyPath: p('העתקת הנתיב', 'Copy path', 'نسخ المسار'),
  copyNotOpened: p(
    'לא הצלחנו לפתוח את העותק.',
    'The copy could not be opened.',
    'تعذّر فتح النسخة.',
  ),
  noRoom: p(
    'הדיסק מלא. נמשיך לשמור כשיתפנה מקום.',
    'The disk is full. Saving goes on once there is room.',
    'القرص ممتلئ. سيستمر الحفظ عند توفر مساحة.',
  ),
  diskFull: p(
    'אין מספיק מקום פנוי בדיסק.',
    'There is not enough room on the disk.',
    'لا توجد مساحة كافية على القرص.',
  ),
  fileInUse: p(
    'תוכנה אחרת משתמשת בקובץ הזה.',
    'Another program is using that file.',
    'يستخدم برنامج آخر هذا الملف.',
  ),
  placeRefused: p('אי אפשר לשמור שם.', 'Nothing can be saved there.', 'لا يمكن الحفظ هناك.'),
  wrongEnding: p(
    'יש לבחור שם אחר, עם {ending} בסופו.',
    'Choose another name, with {ending} at its end.',
    'اختر اسمًا آخر، مع {ending} في آخره.',
  ),
  notDragged: p(
    'אי אפשר לגרור את הקובץ הזה החוצה. אפשר לשמור עותק.',
    'This file cannot be dragged out. Save a copy instead.',
    'لا يمكن سحب هذا الملف إلى الخارج. احفظ نسخة منه.',
  ),
  copyWhere: p('בחירת תיקייה לעותקים', 'Choose a folder for the copies', 'اختيار مجلد للنسخ'),
  copyAll: p('העתקת הכול למחשב…', 'Copy all to this computer…', 'نسخ الكل إلى هذا الحاسوب…'),
  copyChosen: p(
    'העתקת הקבצים שנבחרו ({count}) למחשב…',
    'Copy chosen files ({count}) to this computer…',
    'نسخ الملفات المختارة ({count}) إلى هذا الحاسوب…',
  ),
  chooseFile: p('בחירת {name}', 'Choose {name}', 'اختيار {name}'),
  deleteChosen: p('מחיקה ({count})…', 'Delete ({count})…', 'حذف ({count})…'),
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
    'ההעתקה לא הושלמה. אפשר לנסות שוב.',
    'The copy is not complete. Please try again.',
    'لم يكتمل النسخ. حاول مرة أخرى.',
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
