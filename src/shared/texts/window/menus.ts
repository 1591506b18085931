import { p } from '../text-record.ts';

/** The menu, the tray, the notifications, and the operating system's own boxes and dialogs. */
export const MENU_TEXTS = {
  trayShow: p('הצגת Kelvora', 'Show Kelvora', 'إظهار Kelvora'),
  traySignIn: p(
    'התחברות לחשבון Vimra שלך…',
    'Sign in to your Vimra account…',
    'تسجيل الدخول إلى حسابك في Vimra…',
  ),
  stillRunningNotice: p(
    'Kelvora ממשיכה לפעול ליד השעון, וההתראות ממשיכות להגיע. לחיצה על הסמל שלה מחזירה אותה.',
    'Kelvora keeps running beside the clock, and notifications keep coming. Click its icon to bring it back.',
    'يستمر Kelvora في العمل بجانب الساعة، وتستمر الإشعارات في الوصول. انقر على أيقونته لإعادته.',
  ),
  stillRunningNoticeMac: p(
    'Kelvora ממשיכה לפעול, וההתראות ממשיכות להגיע. לחיצה על הסמל שלה בשורת התפריטים בראש המסך, או ב-Dock, מחזירה אותה.',
    'Kelvora keeps running, and notifications keep coming. Click its icon in the menu bar at the top of the screen, or in the Dock, to bring it back.',
    'يستمر Kelvora في العمل، وتستمر الإشعارات في الوصول. انقر على أيقونته في شريط القوائم أعلى الشاشة، أو في Dock، لإعادته.',
  ),
  cardWaitsNotice: p(
    'יש ל-Kelvora משהו לומר לך או לשאול אותך. לחיצה כאן מציגה את זה.',
    'Kelvora has something to tell or ask you. Click here to see it.',
    'لدى Kelvora ما يخبرك به أو يسألك عنه. انقر هنا لعرضه.',
  ),
  connectionLostNotice: p(
    'Kelvora כבר לא מחוברת לחשבון Vimra שלך. סביבת העבודה נפתחת כרגיל עם קוד ה-PIN. כשנוח לך, אפשר להתחבר שוב מתוך "חשבון Vimra שלך".',
    'Kelvora is no longer connected to your Vimra account. Your workspace opens with your PIN as always. When it suits you, sign in again from "Your Vimra account".',
    'لم يعد Kelvora متصلًا بحسابك في Vimra. تُفتح مساحة عملك برمز PIN كالمعتاد. عندما يناسبك، سجّل الدخول مرة أخرى من "حسابك في Vimra".',
  ),
  computerRemovedNotice: p(
    'המחשב הזה הוסר מחשבון Vimra שלך. סביבת העבודה נפתחת כרגיל עם קוד ה-PIN. כשנוח לך, אפשר להתחבר שוב מתוך "חשבון Vimra שלך".',
    'This computer was removed from your Vimra account. Your workspace opens with your PIN as always. When it suits you, sign in again from "Your Vimra account".',
    'أُزيل هذا الحاسوب من حسابك في Vimra. تُفتح مساحة عملك برمز PIN كالمعتاد. عندما يناسبك، سجّل الدخول مرة أخرى من "حسابك في Vimra".',
  ),

  menuSignOut: p('ניתוק מהחשבון', 'Sign out of the account', 'تسجيل الخروج من الحساب'),
  menuEdit: p('עריכה', 'Edit', 'تحرير'),
  menuUndo: p('ביטול', 'Undo', 'تراجع'),
  menuRedo: p('ביצוע חוזר', 'Redo', 'إعادة'),
  menuCut: p('גזירה', 'Cut', 'قص'),
  menuCopy: p('העתקה', 'Copy', 'نسخ'),
  menuPaste: p('הדבקה', 'Paste', 'لصق'),
  menuSelectAll: p('בחירת הכול', 'Select all', 'تحديد الكل'),
  menuAccount: p('חשבון Vimra שלך…', 'Your Vimra account…', 'حسابك في Vimra…'),
  menuAbout: p('אודות Kelvora', 'About Kelvora', 'حول Kelvora'),
  menuHide: p('הסתרת Kelvora', 'Hide Kelvora', 'إخفاء Kelvora'),
  menuHideOthers: p('הסתרת האחרים', 'Hide others', 'إخفاء الأخرى'),
  menuShowAll: p('הצגת הכול', 'Show all', 'إظهار الكل'),
  menuWindow: p('חלון', 'Window', 'نافذة'),
  menuMinimize: p('מזעור', 'Minimize', 'تصغير'),
  menuZoom: p('הגדלה', 'Zoom', 'تكبير'),
  resizeWindow: p('שינוי גודל החלון', 'Change the size of the window', 'تغيير حجم النافذة'),
  menuCloseWindow: p('סגירת החלון', 'Close window', 'إغلاق النافذة'),
  menuBringAllToFront: p('העברת הכול לחזית', 'Bring all to front', 'إحضار الكل إلى الأمام'),

  saveBackupTitle: p('שמירת הגיבוי', 'Save the backup', 'حفظ النسخة الاحتياطية'),
  chooseBackupTitle: p('בחירת גיבוי', 'Choose a backup', 'اختيار نسخة احتياطية'),
  backupFileKind: p('גיבוי של Kelvora', 'Kelvora backup', 'نسخة احتياطية من Kelvora'),
  everyFileKind: p('כל הקבצים', 'All files', 'كل الملفات'),
  restoreConfirmTitle: p(
    'לשחזר את הגיבוי הזה?',
    'Restore this backup?',
    'هل تريد استعادة هذه النسخة الاحتياطية؟',
  ),
  restoreConfirmBody: p(
    'כל מה שנמצא עכשיו בסביבת העבודה יוחלף במה שיש בגיבוי.',
    'Everything in your workspace now will be replaced by what the backup holds.',
    'سيحل ما في النسخة الاحتياطية محل كل ما في مساحة عملك الآن.',
  ),
  firstRestoreConfirmBody: p(
    'סביבת העבודה תגיע למחשב הזה כפי שהייתה בגיבוי, עם מפתח השחזור שלה. מפתח השחזור שנרשם במחשב הזה כבר לא יהיה בתוקף.',
    'Your workspace comes to this computer as it was in the backup, with its own recovery key. The recovery key that you wrote down on this computer is then no longer valid.',
    'ستأتي مساحة عملك إلى هذا الحاسوب كما كانت في النسخة الاحتياطية، ومعها مفتاح الاسترداد الخاص بها. أما مفتاح الاسترداد الذي كتبته على هذا الحاسوب فلن يعود صالحًا.',
  ),
  restoreButton: p('שחזור', 'Restore', 'استعادة'),
  unlockFirst: p(
    'קודם צריך לפתוח את סביבת העבודה עם קוד ה-PIN.',
    'Open your workspace with your PIN first.',
    'افتح مساحة عملك برمز PIN أولًا.',
  ),

  externalAskEmail: p(
    'לפתוח את הכתובת הזאת בתוכנת הדואר שלך?',
    'Open this address in your mail program?',
    'هل تريد فتح هذا العنوان في برنامج البريد؟',
  ),
  externalAskPhone: p(
    'לפתוח את המספר הזה בתוכנת הטלפון שלך?',
    'Open this number in your phone program?',
    'هل تريد فتح هذا الرقم في برنامج الهاتف؟',
  ),
  externalAgainEmail: p(
    'לא לשאול שוב על כתובות דואר אלקטרוני',
    "Don't ask again for e-mail addresses",
    'عدم السؤال مرة أخرى عن عناوين البريد الإلكتروني',
  ),
  externalAgainPhone: p(
    'לא לשאול שוב על מספרי טלפון',
    "Don't ask again for phone numbers",
    'عدم السؤال مرة أخرى عن أرقام الهاتف',
  ),
  externalOpen: p('פתיחה', 'Open', 'فتح'),
  downloadSaveTitle: p(
    'שמירת הקובץ במחשב הזה',
    'Save the file to this computer',
    'حفظ الملف على هذا الحاسوب',
  ),
} as const;
