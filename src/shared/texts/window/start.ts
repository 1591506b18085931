import { p } from '../text-record.ts';

/** The cards of a start, an update, a restart, a backup and a restore. */
export const START_TEXTS = {
  startingTitle: p('Kelvora נפתחת', 'Kelvora is opening', 'يتم فتح Kelvora'),
  startingBody: p('זה לוקח רק רגע.', 'This takes just a moment.', 'لن يستغرق ذلك سوى لحظة.'),
  startingFirstBody: p(
    'הפתיחה הראשונה לוקחת קצת יותר זמן.',
    'The first time takes a little longer.',
    'يستغرق الفتح في المرة الأولى وقتًا أطول قليلًا.',
  ),
  startingLong: p(
    'זה לוקח יותר זמן מהרגיל, ועדיין ממשיך.',
    'This is taking longer than usual, and is still going on.',
    'يستغرق هذا وقتًا أطول من المعتاد، وما زال مستمرًا.',
  ),
  openingWorkspaceTitle: p('סביבת העבודה נפתחת', 'Your workspace is opening', 'يتم فتح مساحة عملك'),
  openingWorkspaceBody: p(
    'עוד רגע היא על המסך.',
    'It will be on the screen in a moment.',
    'ستظهر على الشاشة بعد لحظة.',
  ),
  updatingTitle: p(
    'סביבת העבודה מתעדכנת',
    'Your workspace is being updated',
    'يتم تحديث مساحة عملك',
  ),
  updatingBody: p(
    'לפני העדכון נשמר עותק של הכול. כדאי להשאיר את המחשב דולק.',
    'A copy of everything is saved first. Leave the computer on.',
    'تُحفظ نسخة من كل شيء أولًا. اترك الحاسوب قيد التشغيل.',
  ),
  updatingOnce: p(
    'זה קורה פעם אחת אחרי גרסה חדשה.',
    'This happens once after a new version.',
    'يحدث هذا مرة واحدة بعد كل إصدار جديد.',
  ),
  updatingStepOf: p(
    'מעדכנים, שלב {n} מתוך {m}',
    'Updating, step {n} of {m}',
    'التحديث، الخطوة {n} من {m}',
  ),
  programUpdatingTitle: p('Kelvora מתעדכנת', 'Kelvora is being updated', 'يتم تحديث Kelvora'),
  programUpdatingBody: p(
    'Kelvora תיסגר ותיפתח מחדש מעצמה.',
    'Kelvora closes and opens again by itself.',
    'سيُغلق Kelvora ويُفتح من جديد تلقائيًا.',
  ),

  unavailableTitle: p(
    'Kelvora לא הצליחה לפתוח את סביבת העבודה',
    'Kelvora could not open your workspace',
    'لم يتمكن Kelvora من فتح مساحة عملك',
  ),
  pageUnavailable: p(
    'החלון של סביבת העבודה לא נטען. מה ששמרת נמצא במחשב הזה.',
    'The window of your workspace did not load. What you saved is on this computer.',
    'لم تُحمَّل نافذة مساحة عملك. ما حفظته موجود على هذا الحاسوب.',
  ),
  partEngine: p('מסד הנתונים', 'the database', 'قاعدة البيانات'),
  partBackend: p('שירות סביבת העבודה', 'the workspace service', 'خدمة مساحة العمل'),
  partPages: p('המסכים', 'the pages', 'الصفحات'),
  partOther: p('חלק פנימי', 'an inner part', 'جزء داخلي'),
  restartingTitle: p(
    'סביבת העבודה מופעלת מחדש',
    'Your workspace is restarting',
    'يُعاد تشغيل مساحة عملك',
  ),
  restartingBody: p(
    'חלק ממנה נעצר ועולה שוב. מה ששמרת נמצא במחשב הזה.',
    'A part of it stopped and is starting again. What you saved is on this computer.',
    'توقف جزء منها ويبدأ من جديد. ما حفظته موجود على هذا الحاسوب.',
  ),

  backingUpTitle: p('שומרים גיבוי', 'Your backup is being saved', 'يتم حفظ نسختك الاحتياطية'),
  backingUpBody: p(
    'סביבת העבודה נפתחת שוב כשהגיבוי מוכן.',
    'Your workspace opens again when the backup is ready.',
    'ستُفتح مساحة عملك من جديد عندما تجهز النسخة الاحتياطية.',
  ),
  quitStopsBackup: p(
    'שמירת הגיבוי עוד לא הסתיימה. סגירת Kelvora עוצרת אותה.',
    'Your backup is still being saved. Closing Kelvora stops it.',
    'لم يكتمل حفظ نسختك الاحتياطية بعد. إغلاق Kelvora يوقفه.',
  ),
  quitStopsRestore: p(
    'השחזור עוד לא הסתיים. סגירת Kelvora עוצרת אותו.',
    'Your backup is still being restored. Closing Kelvora stops it.',
    'لم تكتمل الاستعادة بعد. إغلاق Kelvora يوقفها.',
  ),
  quitLosesNotes: p(
    'הפתקים האחרונים שלך עוד לא נשמרו. ייתכן שהדיסק מלא. סגירת Kelvora מוחקת אותם.',
    'Your last notes are not saved yet. The disk may be full. Closing Kelvora loses them.',
    'لم تُحفظ ملاحظاتك الأخيرة بعد. قد يكون القرص ممتلئًا. إذا أغلقت Kelvora فستفقدها.',
  ),
  quitLosesTyped: p(
    'ייתכן שמה שהוזן בדף בדפדפן עוד לא נשמר. סגירת Kelvora מוחקת אותו.',
    'What was entered in a page in the Browser may not be saved yet. Closing Kelvora loses it.',
    'قد لا يكون ما أُدخل في صفحة في المتصفح قد حُفظ بعد. إذا أغلقت Kelvora فستفقده.',
  ),
  keepKelvoraOpen: p('להשאיר את Kelvora פתוחה', 'Keep Kelvora open', 'إبقاء Kelvora مفتوحًا'),
  restoringTitle: p(
    'משחזרים מגיבוי',
    'Your backup is being restored',
    'تتم استعادة نسختك الاحتياطية',
  ),
  restoringBody: p(
    'כדאי להשאיר את המחשב דולק עד לסיום.',
    'Leave the computer on until it is done.',
    'اترك الحاسوب قيد التشغيل حتى تنتهي العملية.',
  ),
  backupDoneTitle: p('הגיבוי נשמר', 'The backup was saved', 'حُفظت النسخة الاحتياطية'),
  backupDoneBody: p(
    'במחשב חדש רק מפתח השחזור שלך פותח אותו. כדאי לשמור את הגיבוי בכונן אחר.',
    'On a new computer only your recovery key opens it. Best keep the backup on another drive.',
    'على حاسوب جديد لا يفتحها إلا مفتاح الاسترداد الخاص بك. يُفضّل حفظ النسخة على قرص آخر.',
  ),
  backupFailedTitle: p('הגיבוי לא נשמר', 'The backup was not saved', 'لم تُحفظ النسخة الاحتياطية'),
  restoreDoneTitle: p('הגיבוי שוחזר', 'The backup was restored', 'استُعيدت النسخة الاحتياطية'),
  restoreDoneBody: p(
    'סביבת העבודה היא עכשיו כמו בגיבוי.',
    'Your workspace is now as it was in the backup.',
    'أصبحت مساحة عملك الآن كما كانت في النسخة الاحتياطية.',
  ),
  restoredHere: p(
    'קוד ה-PIN ומפתח השחזור נשארו כמו לפני השחזור.',
    'Your PIN and your recovery key are still those from before the restore.',
    'يبقى رمز PIN ومفتاح الاسترداد كما كانا قبل الاستعادة.',
  ),
  restoredElsewhere: p(
    'במחשב הזה צריך לחבר שוב דואר וענן, אם היו מחוברים, ולבחור שוב מתי Kelvora ננעלת מעצמה.',
    'On this computer, connect mail and cloud again if they were connected, and choose again when Kelvora locks by itself.',
    'على هذا الحاسوب اربط البريد والسحابة من جديد إن كانا مربوطين، واختر من جديد متى يُقفل Kelvora تلقائيًا.',
  ),
  damagedFiles: p(
    'קבצים פגומים: {n}. ייתכן שבגיבוי קודם הם עדיין שלמים.',
    'Damaged files: {n}. An earlier backup may still hold them whole.',
    'ملفات تالفة: {n}. قد تكون سليمة في نسخة احتياطية سابقة.',
  ),
  restoreFailedTitle: p(
    'הגיבוי לא שוחזר',
    'The backup was not restored',
    'لم تُستعد النسخة الاحتياطية',
  ),
} as const;
