import { p } from '../text-record.ts';

/** Pages from outside and the documents open in them: what the shell says above and about them. */
export const OUTSIDE_PAGE_TEXTS = {
  siteWantsLogin: p(
    'האתר הזה מבקש שם משתמש וסיסמה.',
    'This site asks for a user name and password.',
    'يطلب هذا الموقع اسم مستخدم وكلمة مرور.',
  ),
  siteRefusedLogin: p(
    'שם המשתמש או הסיסמה שגויים.',
    'The user name or password is wrong.',
    'اسم المستخدم أو كلمة المرور غير صحيحين.',
  ),
  userName: p('שם משתמש', 'User name', 'اسم المستخدم'),
  password: p('סיסמה', 'Password', 'كلمة المرور'),
  pageAsksToStay: p(
    'הדף הזה מבקש להישאר: ייתכן שמה שהוזן בו עוד לא נשמר. לעזוב אותו בכל זאת?',
    'This page asks to stay: what was entered in it may not be saved yet. Leave it anyway?',
    'تطلب هذه الصفحة البقاء: قد لا يكون ما أُدخل فيها قد حُفظ بعد. هل تريد مغادرتها مع ذلك؟',
  ),
  leavePage: p('ל&עזוב', '&Leave', 'مغا&درة'),
  stayOnPage: p('להי&שאר', '&Stay', '&البقاء'),
  pageSendsAgain: p(
    'טעינה מחדש של הדף הזה שולחת שוב את הטופס, והזמנה או תשלום עלולים להתבצע פעמיים. לשלוח שוב?',
    'Reloading this page sends the form again, and an order or a payment could be made twice. Send it again?',
    'إعادة تحميل هذه الصفحة ترسل النموذج مرة أخرى، وقد يتكرر طلب شراء أو دفع. هل تريد إرساله مجددًا؟',
  ),
  sendAgain: p('ל&שלוח שוב', '&Send again', 'الإ&رسال مجددًا'),
  sendNothing: p('ל&א לשלוח', "&Don't send", '&عدم الإرسال'),
  pageDownloadsMore: p(
    'האתר הזה מבקש להוריד עוד קבצים. להרשות לו?',
    'This site wants to download more files. Allow it?',
    'يريد هذا الموقع تنزيل المزيد من الملفات. هل تسمح له؟',
  ),
  pdfFormsReadOnly: p(
    'טפסים בקובצי PDF אפשר לקרוא ולהדפיס כאן, אבל לא למלא. כדי למלא טופס יש לשמור עותק ולפתוח אותו בתוכנה אחרת.',
    'Forms in PDF files can be read and printed here, but not filled in. To fill one in, save a copy and open it in another program.',
    'يمكن هنا قراءة النماذج في ملفات PDF وطباعتها، لكن لا يمكن ملؤها. لملء نموذج احفظ نسخة منه وافتحها في برنامج آخر.',
  ),
  filesOfWantedKinds: p('קבצים מתאימים', 'Suitable files', 'الملفات المناسبة'),
  pageFillsScreen: p(
    'הדף הזה ממלא את המסך. לחיצה על Escape מחזירה.',
    'This page fills the screen. Press Escape to go back.',
    'تملأ هذه الصفحة الشاشة. اضغط Escape للعودة.',
  ),
  cameraRefused: p(
    'המחשב הזה לא מאפשר ל-Kelvora להשתמש במצלמה. אפשר להתיר זאת בהגדרות שלו ולנסות שוב.',
    'This computer does not let Kelvora use the camera. Allow it in its settings, then try again.',
    'لا يسمح هذا الحاسوب لـ Kelvora باستخدام الكاميرا. اسمح بذلك في إعداداته ثم حاول مرة أخرى.',
  ),

  signInWindowTitle: p('כניסה לחשבון', 'Sign in', 'تسجيل الدخول'),
  signInNotLoaded: p(
    'דף הכניסה לא נטען',
    'The sign-in page did not load',
    'لم يتم تحميل صفحة تسجيل الدخول',
  ),
  signInNotLoadedBody: p(
    'בדקו את החיבור לאינטרנט, סגרו את החלון הזה והיכנסו שוב.',
    'Check your internet connection, close this window and sign in again.',
    'تحقق من الاتصال بالإنترنت، ثم أغلق هذه النافذة وسجّل الدخول مرة أخرى.',
  ),

  wordCloseTitle: p('סגירת מסמך Word', 'Close Word document', 'إغلاق مستند Word'),
  wordCloseMessage: p(
    'לסגור את מסמך Word?',
    'Close this Word document?',
    'هل تريد إغلاق مستند Word؟',
  ),
  wordCloseDetail: p(
    'ודאו שב־Word מוצג שהשינויים נשמרו. וימרה אינו יכול לאשר שכל השינויים הסתנכרנו לענן. אם Word מונע את הסגירה, המסמך יישאר פתוח.',
    'Check that Word shows your changes are saved. Vimra cannot confirm that every change has synced to the cloud. If Word prevents closing, the document will remain open.',
    'تأكد من أن Word يعرض أن التغييرات محفوظة. لا يستطيع Vimra تأكيد مزامنة جميع التغييرات إلى السحابة. إذا منع Word الإغلاق، فسيبقى المستند مفتوحًا.',
  ),
  wordKeepEditing: p('המשך עריכה', 'Keep editing', 'متابعة التحرير'),
  wordClose: p('סגור מסמך', 'Close document', 'إغلاق المستند'),
  wordDiscardMessage: p(
    'לסגור את המסמך בלי לשמור?',
    'Close the document without saving?',
    'هل تريد إغلاق المستند دون حفظ؟',
  ),
  wordDiscardDetail: p(
    'גם הפעם Word לא מאפשר לסגור את המסמך. מה שלא נשמר יאבד.',
    'Word still does not let the document close. What it has not saved will be lost.',
    'لا يزال Word يمنع إغلاق المستند. سيضيع ما لم يُحفظ.',
  ),
  wordDiscard: p('סגור בלי לשמור', 'Close without saving', 'إغلاق دون حفظ'),
  wordOpenTitle: p('מסמכי Word פתוחים', 'Vimra — Word documents are open', 'مستندات Word مفتوحة'),
  wordOpenMessage: p(
    'סגרו את חלוניות מסמכי Word לפני רענון וימרה.',
    'Close your Word document panels before reloading Vimra.',
    'أغلق لوحات مستندات Word قبل إعادة تحميل Vimra.',
  ),
  wordOpenDetail: p(
    'בדקו תחילה ב־Word שהשינויים נשמרו. רענון אינו פעולת שמירה.',
    'Check the saved status in Word first. Reloading is not a save operation.',
    'تحقق أولاً من حفظ التغييرات في Word. إعادة التحميل ليست عملية حفظ.',
  ),
  wordRecoveryTitle: p(
    'שחזור מסמך Word — Vimra',
    'Vimra — Word document recovery',
    'استرداد مستند Word — Vimra',
  ),
  wordSignInTitle: p('כניסה מאובטחת — Vimra', 'Vimra — Secure sign-in', 'تسجيل دخول آمن — Vimra'),
  wordSignInRefused: p(
    'הכניסה הזו מובילה לאתר שאי אפשר להציג כאן',
    'This sign-in leads to a site that cannot be shown here',
    'يؤدي تسجيل الدخول هذا إلى موقع لا يمكن عرضه هنا',
  ),
  wordSignInRefusedBody: p(
    'אפשר לסגור את החלון הזה, להעתיק את הטקסט שלכם מהמסמך ולפתוח את המסמך שוב.',
    'You can close this window, copy your text from the document and open the document again.',
    'يمكنك إغلاق هذه النافذة ونسخ نصك من المستند ثم فتح المستند مرة أخرى.',
  ),

  menuCopyLinkAddress: p('העתק כתובת קישור', 'Copy Link Address', 'نسخ عنوان الرابط'),
  menuLookUp: p('חפש את “{text}”', 'Look Up “{text}”', 'البحث عن “{text}”'),
  menuSpeech: p('דיבור', 'Speech', 'الكلام'),
  menuStartSpeaking: p('התחל לדבר', 'Start Speaking', 'بدء التحدث'),
  menuStopSpeaking: p('הפסק לדבר', 'Stop Speaking', 'إيقاف التحدث'),
} as const;
