import { PLAIN_NAMES } from '../../computer-names.ts';
import { p } from '../text-record.ts';

/** The person's Vimra account and the computers on it. */
export const ACCOUNT_TEXTS = {
  accountTitle: p('חשבון Vimra שלך', 'Your Vimra account', 'حسابك في Vimra'),
  accountEmail: p('דואר אלקטרוני', 'E-mail', 'البريد الإلكتروني'),
  accountName: p('שם', 'Name', 'الاسم'),
  accountCreated: p('נוצר ב-{date}', 'Created on {date}', 'أُنشئ في {date}'),
  accountDocuments: p('מסמכים שאישרת', 'Documents you agreed to', 'المستندات التي وافقت عليها'),
  documentAccepted: p(
    '{document}, גרסה {version}, ב-{date}',
    '{document}, version {version}, on {date}',
    '{document}، الإصدار {version}، في {date}',
  ),
  accountComputers: p('המחשבים שלך', 'Your computers', 'حواسيبك'),
  accountDelete: p('מחיקת החשבון…', 'Delete the account…', 'حذف الحساب…'),
  accountNotSignedIn: p(
    'המחשב הזה לא מחובר לחשבון Vimra שלך. סביבת העבודה נפתחת כרגיל עם קוד ה-PIN.',
    'This computer is not signed in to your Vimra account. Your workspace opens with your PIN as always.',
    'لم يسجّل هذا الحاسوب الدخول إلى حسابك في Vimra. تُفتح مساحة عملك برمز PIN كالمعتاد.',
  ),
  accountSignOut: p('ניתוק המחשב הזה…', 'Disconnect this computer…', 'قطع اتصال هذا الحاسوب…'),
  signInOnceActive: p(
    'כשההשעיה תסתיים, אפשר להתחבר לחשבון מחדש:',
    'Once the suspension has ended, sign in to your account again:',
    'بعد انتهاء الإيقاف، سجّل الدخول إلى حسابك مرة أخرى:',
  ),
  signInHere: p('התחברות לחשבון:', 'Sign in to your account:', 'تسجيل الدخول إلى حسابك:'),
  workspaceAccount: p('החשבון של סביבת העבודה:', "This workspace's account:", 'حساب مساحة العمل:'),
  accountSignIn: p('התחברות', 'Sign in', 'تسجيل الدخول'),
  signInAgainButton: p('התחברות מחדש', 'Sign in again', 'تسجيل الدخول مرة أخرى'),
  signInAgainWay: p(
    'אחרי קוד ה-PIN, ההתחברות ממשיכה בדפדפן עם {way}.',
    'After your PIN, the sign-in continues in your browser with {way}.',
    'بعد رمز PIN، يستمر تسجيل الدخول في متصفحك باستخدام {way}.',
  ),
  disconnectTitle: p(
    'לנתק את המחשב הזה מחשבון Vimra שלך?',
    'Disconnect this computer from your Vimra account?',
    'هل تريد قطع اتصال هذا الحاسوب بحسابك في Vimra؟',
  ),
  disconnectBody: p(
    'Sagemoor וכל מה שצריך את חשבון Vimra שלך יפסיקו לפעול במחשב הזה עד להתחברות הבאה. סביבת העבודה, הקבצים וקוד ה-PIN נשארים בדיוק כפי שהם. Kelvora ננעלת עכשיו ונפתחת שוב עם קוד ה-PIN.',
    'The Sagemoor and anything else that needs your Vimra account stop working on this computer until you sign in again. Your workspace, its files and your PIN stay exactly as they are. Kelvora locks now and opens again with your PIN.',
    'يتوقف Sagemoor وكل ما يحتاج إلى حسابك في Vimra عن العمل على هذا الحاسوب حتى تسجّل الدخول مرة أخرى. تبقى مساحة عملك وملفاتها ورمز PIN كما هي تمامًا. يُقفل Kelvora الآن ويُفتح من جديد برمز PIN.',
  ),
  disconnectButton: p('ניתוק', 'Disconnect', 'قطع الاتصال'),
  accountExportButton: p(
    'הורדת פרטי החשבון',
    "Download your account's details",
    'تنزيل تفاصيل حسابك',
  ),
  accountExportBody: p(
    'קובץ עם מה ש-Vimra שומרת על החשבון שלך. מה שבסביבת העבודה לא נכלל בו.',
    'A file with what Vimra keeps about your account. What is in your workspace is not part of it.',
    'ملف بما تحتفظ به Vimra عن حسابك. لا يشمل ما في مساحة عملك.',
  ),
  accountExportSaved: p(
    'פרטי החשבון שלך נשמרו.',
    "Your account's details were saved.",
    'حُفظت تفاصيل حسابك.',
  ),
  accountExportNotSaved: p(
    'לא הצלחנו לשמור שם את הקובץ. צריך לבדוק שיש מקום פנוי בכונן, או לבחור תיקייה אחרת.',
    'The file could not be saved there. Check that the drive has free space, or choose another folder.',
    'تعذّر حفظ الملف هناك. تأكد من وجود مساحة فارغة على القرص، أو اختر مجلدًا آخر.',
  ),
  accountExportRest: p(
    'הרישום של מה שקרה בחשבון, כמו מתי ומאיזו רשת התחבר כל מחשב, לא נמצא בקובץ הזה. כדי לקבל אותו, אפשר לכתוב אל Brellwick: {address}.',
    'The record of what happened in your account, such as when and from which network each computer connected, is not in this file. To receive it, write to Brellwick: {address}.',
    'سجل ما حدث في حسابك، مثل متى ومن أي شبكة اتصل كل حاسوب، غير موجود في هذا الملف. للحصول عليه، اكتب إلى Brellwick: {address}.',
  ),
  accountPartNotRead: p(
    'אי אפשר היה לקרוא כרגע חלק מפרטי החשבון.',
    'A part of your account could not be read right now.',
    'تعذّرت قراءة جزء من حسابك الآن.',
  ),

  computersBody: p(
    'כל מחשב כאן יכול להתחבר לחשבון שלך. הסרה של מחשב לא מוחקת את מה ששמור בו.',
    'Each computer here can sign in to your account. Removing one deletes nothing that is saved on it.',
    'يمكن لكل حاسوب هنا تسجيل الدخول إلى حسابك. إزالة حاسوب لا تحذف شيئًا مما حُفظ عليه.',
  ),
  computersLimit: p(
    'מספר המחשבים המותר בחשבון: {n}',
    'Computers allowed on your account: {n}',
    'عدد الحواسيب المسموح به في حسابك: {n}',
  ),
  computerPlainName: p('מחשב Windows', PLAIN_NAMES.windows, 'حاسوب Windows'),
  computerThis: p('המחשב הזה', 'This computer', 'هذا الحاسوب'),
  computerAdded: p('נוסף ב-{date}', 'Added on {date}', 'أُضيف في {date}'),
  computerLastUsed: p('שימוש אחרון ב-{date}', 'Last used {date}', 'آخر استخدام في {date}'),
  computerAddedToday: p('נוסף היום ב-{time}', 'Added today at {time}', 'أُضيف اليوم الساعة {time}'),
  computerAddedYesterday: p(
    'נוסף אתמול ב-{time}',
    'Added yesterday at {time}',
    'أُضيف أمس الساعة {time}',
  ),
  computerLastUsedToday: p(
    'שימוש אחרון היום ב-{time}',
    'Last used today at {time}',
    'آخر استخدام اليوم الساعة {time}',
  ),
  computerLastUsedYesterday: p(
    'שימוש אחרון אתמול ב-{time}',
    'Last used yesterday at {time}',
    'آخر استخدام أمس الساعة {time}',
  ),
  computerRemove: p('הסרה', 'Remove', 'إزالة'),
  computerRename: p('שינוי שם', 'Rename', 'إعادة تسمية'),
  computerNameLabel: p('השם של המחשב הזה', 'Name of this computer', 'اسم هذا الحاسوب'),
  nameTooLong: p(
    'שם יכול להכיל עד {n} תווים.',
    'A name can have up to {n} characters.',
    'يمكن أن يصل الاسم إلى {n} حرفًا.',
  ),
  removeComputerTitle: p('להסיר את {name}?', 'Remove {name}?', 'هل تريد إزالة {name}؟'),
  removeComputerBody: p(
    'המחשב ההוא יתנתק מהחשבון שלך. מה ששמור בו נשאר בו, ונפתח עם קוד ה-PIN שלו.',
    'That computer is disconnected from your account. What is saved on it stays there and opens with its PIN.',
    'يُقطع اتصال ذلك الحاسوب بحسابك. ما حُفظ عليه يبقى عليه ويُفتح برمز PIN الخاص به.',
  ),
  removeComputerDone: p('{name} הוסר.', '{name} was removed.', 'أُزيل {name}.'),

  pinProofTitle: p('קוד ה-PIN שלך', 'Your PIN', 'رمز PIN الخاص بك'),
  pinProofBody: p(
    'כדי לוודא שהבקשה באה ממך, יש להקליד את קוד ה-PIN.',
    'So that only you can do this, type your PIN.',
    'لكي لا يتمكن أحد غيرك من القيام بذلك، أدخل رمز PIN.',
  ),
  recoveryCheckTitle: p('מפתח השחזור שלך', 'Your recovery key', 'مفتاح الاسترداد الخاص بك'),
  proofKeyBody: p(
    'כדי לוודא שהבקשה באה ממך, יש להקליד את מפתח השחזור.',
    'So that only you can do this, type your recovery key.',
    'لكي لا يتمكن أحد غيرك من القيام بذلك، أدخل مفتاح الاسترداد.',
  ),
  keyMadeThisRunBody: p(
    'מפתח השחזור הוצג לפני רגע, ולכן הוא עדיין לא מוכיח דבר. יש לסגור את Kelvora, לפתוח אותה שוב ולנסות מחדש.',
    'Your recovery key was shown just now, so it proves nothing yet. Close Kelvora, open it again and start anew.',
    'عُرض مفتاح الاسترداد للتو، لذلك لا يثبت شيئًا بعد. أغلق Kelvora وافتحه من جديد وابدأ مرة أخرى.',
  ),
  reauthTitle: p(
    'התחברות מחדש בדפדפן',
    'Sign in again in your browser',
    'تسجيل الدخول مرة أخرى في المتصفح',
  ),
  reauthBody: p(
    'בחשבון שלך, הפעולה הזאת דורשת התחברות חדשה.',
    'On your account this needs a new sign-in.',
    'يتطلب ذلك في حسابك تسجيل دخول جديدًا.',
  ),
  reauthContinue: p('המשך בדפדפן', 'Continue in the browser', 'المتابعة في المتصفح'),
  reauthStale: p(
    'זה לקח יותר משתי דקות. אפשר להתחבר שוב.',
    'That took longer than two minutes. Sign in again.',
    'استغرق ذلك أكثر من دقيقتين. سجّل الدخول مرة أخرى.',
  ),
  reauthNoTime: p(
    'השירות של Vimra לא הצליח לאשר שהתחברת עכשיו. שום דבר לא שונה. אפשר לפנות לתמיכה.',
    "Vimra's service could not confirm that you just signed in. Nothing was changed. Contact support.",
    'لم تتمكن خدمة Vimra من تأكيد أنك سجّلت الدخول للتو. لم يتغير شيء. تواصل مع الدعم.',
  ),
  signInOtherAccount: p(
    'זה חשבון אחר. סביבת העבודה במחשב הזה שייכת לחשבון שאיתו הוגדרה. יש להתחבר שוב לאותו חשבון.',
    "That is a different account. This computer's workspace belongs to the account it was set up with. Sign in again with that account.",
    'هذا حساب مختلف. مساحة العمل على هذا الحاسوب تابعة للحساب الذي أُعدّت به. سجّل الدخول مرة أخرى بذلك الحساب.',
  ),

  noticeAddedTitle: p(
    'מחשב חדש נוסף לחשבון שלך',
    'A new computer was added to your account',
    'أُضيف حاسوب جديد إلى حسابك',
  ),
  noticeAddedBody: p(
    'מחשב חדש נוסף לחשבון Vimra שלך: {name} ({platform}), {date}. אם לא עשית את זה, יש להסיר אותו תחת "חשבון Vimra שלך", "המחשבים שלך", ולהחליף את הסיסמה של החשבון שאיתו מתחברים.',
    'A new computer was added to your Vimra account: {name} ({platform}), {date}. If this was not you, remove it under Your Vimra account, Your computers, and change the password of the account you sign in with.',
    'أُضيف حاسوب جديد إلى حسابك في Vimra: {name} ({platform})، {date}. إن لم تكن أنت من فعل ذلك، فأزله ضمن "حسابك في Vimra"، "حواسيبك"، وغيّر كلمة مرور الحساب الذي تسجّل الدخول به.',
  ),
  noticeAddedBodyPlain: p(
    'מחשב חדש נוסף לחשבון Vimra שלך: {name}, {date}. אם לא עשית את זה, יש להסיר אותו תחת "חשבון Vimra שלך", "המחשבים שלך", ולהחליף את הסיסמה של החשבון שאיתו מתחברים.',
    'A new computer was added to your Vimra account: {name}, {date}. If this was not you, remove it under Your Vimra account, Your computers, and change the password of the account you sign in with.',
    'أُضيف حاسوب جديد إلى حسابك في Vimra: {name}، {date}. إن لم تكن أنت من فعل ذلك، فأزله ضمن "حسابك في Vimra"، "حواسيبك"، وغيّر كلمة مرور الحساب الذي تسجّل الدخول به.',
  ),
  noticeAddedBodyRemoved: p(
    'מחשב חדש נוסף לחשבון Vimra שלך ב-{date}, והוסר מאז. אם לא עשית את זה, יש להחליף את הסיסמה של החשבון שאיתו מתחברים.',
    'A new computer was added to your Vimra account on {date}, and it has been removed since. If this was not you, change the password of the account you sign in with.',
    'أُضيف حاسوب جديد إلى حسابك في Vimra في {date}، وأُزيل منذ ذلك الحين. إن لم تكن أنت من فعل ذلك، فغيّر كلمة مرور الحساب الذي تسجّل الدخول به.',
  ),
  noticeRemovedTitle: p(
    'מחשב הוסר מהחשבון שלך',
    'A computer was removed from your account',
    'أُزيل حاسوب من حسابك',
  ),
  noticeRemovedBody: p(
    'מחשב {platform} שנוסף ב-{date} הוסר מחשבון Vimra שלך ב-{when}, במחשב {name}. אם לא עשית את זה, יש להסיר את {name} תחת "המחשבים שלך" ולהחליף את הסיסמה של החשבון שאיתו מתחברים.',
    'A {platform} computer added on {date} was removed from your Vimra account on {when}, from {name}. If this was not you, remove {name} under Your computers and change the password of the account you sign in with.',
    'أُزيل حاسوب {platform} المضاف في {date} من حسابك في Vimra في {when}، باستخدام الحاسوب {name}. إن لم تكن أنت من فعل ذلك، فأزل {name} ضمن "حواسيبك" وغيّر كلمة مرور الحساب الذي تسجّل الدخول به.',
  ),
  noticeRemovedBodyShort: p(
    'מחשב הוסר מחשבון Vimra שלך ב-{when}. אם לא עשית את זה, כדאי לבדוק את "המחשבים שלך" ולהחליף את הסיסמה של החשבון שאיתו מתחברים.',
    'A computer was removed from your Vimra account on {when}. If this was not you, check Your computers and change the password of the account you sign in with.',
    'أُزيل حاسوب من حسابك في Vimra في {when}. إن لم تكن أنت من فعل ذلك، فتحقق من "حواسيبك" وغيّر كلمة مرور الحساب الذي تسجّل الدخول به.',
  ),
  accountExportedNotice: p(
    'עותק של פרטי החשבון שלך הורד במחשב {name} ב-{date}. אם לא עשית את זה, יש להסיר את {name}.',
    "A copy of your account's details was downloaded on {name} on {date}. If this was not you, remove {name}.",
    'نُزّلت نسخة من تفاصيل حسابك على {name} في {date}. إن لم تكن أنت من فعل ذلك، فأزل {name}.',
  ),
  accountExportedNoticeShort: p(
    'עותק של פרטי החשבון שלך הורד ב-{date} במחשב שהוסר מאז. אם לא עשית את זה, יש להחליף את הסיסמה של החשבון שאיתו מתחברים.',
    "A copy of your account's details was downloaded on {date} on a computer that has since been removed. If this was not you, change the password of the account you sign in with.",
    'نُزّلت نسخة من تفاصيل حسابك في {date} على حاسوب أُزيل منذ ذلك الحين. إن لم تكن أنت من فعل ذلك، فغيّر كلمة مرور الحساب الذي تسجّل الدخول به.',
  ),
  noticeUnknownKind: p(
    'נעשה שינוי בחשבון שלך. אפשר לפתוח את החשבון כדי לראות אותו.',
    'A change was made to your account. Open your account to see it.',
    'أُجري تغيير على حسابك. افتح حسابك لرؤيته.',
  ),
  platformWindows: p('Windows', 'Windows', 'Windows'),
  platformMac: p('Mac', 'Mac', 'Mac'),
} as const;
