import { p } from '../text-record.ts';

/** Pages from outside. */
export const BROWSER_TEXTS = {
  address: p('כתובת', 'Address', 'العنوان'),
  whereTo: p('אפשר להקליד כתובת למעלה.', 'Type an address above.', 'اكتب عنوانًا في الأعلى.'),
  back: p('אחורה', 'Back', 'السابق'),
  forward: p('קדימה', 'Forward', 'التالي'),
  reload: p('טעינה מחדש', 'Reload', 'إعادة التحميل'),
  ownBrowser: p('פתיחה בדפדפן שלך', 'Open in your own browser', 'فتح في متصفحك'),
  find: p('חיפוש בדף', 'Find in the page', 'البحث في الصفحة'),
  next: p('הבא', 'Next', 'التالية'),
  previous: p('הקודם', 'Previous', 'السابقة'),
  foundOf: p('{active} מתוך {matches}', '{active} of {matches}', '{active} من {matches}'),
  nothingFound: p('לא נמצא', 'Not found', 'لا نتائج'),
  failed: p(
    'לא הצלחנו להגיע אל {site}.',
    '{site} could not be reached.',
    'تعذّر الوصول إلى {site}.',
  ),
  failedWhy: p(
    'כדאי לבדוק את הכתובת ואת החיבור לאינטרנט.',
    'Check the address and your internet connection.',
    'تحقق من العنوان ومن الاتصال بالإنترنت.',
  ),
  unencrypted: p(
    'הכתובת הזו של {site} אינה מוצפנת.',
    'This address of {site} is not encrypted.',
    'عنوان {site} هذا غير مشفّر.',
  ),
  unencryptedWhy: p(
    'בדרך אפשר לקרוא את מה שנשלח ולשנות את מה שמוצג, ולכן סביבת העבודה לא פותחת אותה. לרוב האתרים יש גם כתובת מוצפנת.',
    'On the way, others could read what you send and change what you see, so the workspace does not open it. Most sites have an encrypted address too.',
    'في الطريق يمكن لآخرين قراءة ما ترسله وتغيير ما تراه، لذلك لا تفتحه مساحة العمل. ولمعظم المواقع عنوان مشفّر أيضًا.',
  ),
  tryEncrypted: p('ניסיון בהצפנה', 'Try it encrypted', 'المحاولة بالتشفير'),
  untrusted: p(
    'האתר לא הצליח להוכיח שהוא {site}.',
    'This site could not prove that it is {site}.',
    'لم يستطع الموقع إثبات أنه {site}.',
  ),
  untrustedWhy: p(
    'ייתכן שמישהו מתחזה אליו, ולכן לא נשלח אליו דבר. כדאי לבדוק שהתאריך והשעה במחשב נכונים, ולנסות שוב מאוחר יותר או ברשת אחרת.',
    'Somebody may be posing as it, so nothing was sent there. Check that the date and time of this computer are right, and try again later or on another network.',
    'ربما ينتحل أحد هويته، لذلك لم يُرسل إليه شيء. تحقق من صحة تاريخ هذا الحاسوب ووقته، ثم حاول لاحقًا أو عبر شبكة أخرى.',
  ),
  deceptive: p(
    'הכתובת של {site} נראית כמו הונאה.',
    'The address of {site} looks like a fraud.',
    'يبدو عنوان {site} احتيالًا.',
  ),
  deceptiveWhy: p(
    'היא בנויה כמו כתובות שמתחזות לאתר אחר כדי להשיג סיסמאות או כסף. אם הודעה הובילה לכאן, בטוח יותר להגיע לאתר בכתובת המוכרת לך.',
    'It is made like those that pose as another site to get at passwords or money. If a message led you here, go to the site by the address that you know.',
    'بُني كالعناوين التي تنتحل موقعًا آخر للحصول على كلمات المرور أو المال. إن قادتك رسالة إلى هنا، فالأسلم الوصول إلى الموقع بعنوانه الذي تعرفه.',
  ),
  blocked: p(
    'סביבת העבודה לא פותחת את {site}.',
    'The workspace does not open {site}.',
    'لا تفتح مساحة العمل {site}.',
  ),
  blockedWhy: p(
    'היא חוסמת אתרים עם תוכן פוגעני, וגם כתובות ברשת שלך. אם הדף נחוץ, אפשר להעתיק את הכתובת ולפתוח אותה בדפדפן שלך.',
    'It blocks sites with harmful content, and addresses in your own network. If you need the page, copy its address and open it in your own browser.',
    'فهي تحجب المواقع ذات المحتوى الضار والعناوين الموجودة في شبكتك. إن احتجت إلى الصفحة، فانسخ عنوانها وافتحه في متصفحك.',
  ),
  copyAddress: p('העתקת הכתובת', 'Copy the address', 'نسخ العنوان'),
  foreign: p('זו אינה כתובת של דף.', 'This is not the address of a page.', 'هذا ليس عنوان صفحة.'),
  mailLink: p(
    'אף תוכנה לא פתחה את כתובת הדוא״ל {to}',
    'No program opened the mail address {to}',
    'لم يفتح أي برنامج عنوان البريد الإلكتروني {to}',
  ),
  phoneLink: p(
    'אף תוכנה לא פתחה את מספר הטלפון {to}',
    'No program opened the phone number {to}',
    'لم يفتح أي برنامج رقم الهاتف {to}',
  ),
  unencryptedLink: p(
    'הקישור הזה מוביל אל {to} בלי הצפנה.',
    'This link leads to {to} without encryption.',
    'يقود هذا الرابط إلى {to} بلا تشفير.',
  ),
  documentLink: p(
    'הקישור הזה פותח מסמך בתוכנת Office. זה אפשרי רק למסמכים בענן של Microsoft.',
    "This link opens a document in an Office program. That works only for documents in Microsoft's cloud.",
    'يفتح هذا الرابط مستندًا في أحد برامج Office. وهذا ممكن فقط لمستندات سحابة Microsoft.',
  ),
  unopenedLink: p(
    'אף תוכנה במחשב הזה לא פתחה את המסמך.',
    'No program on this computer opened the document.',
    'لم يفتح أي برنامج على هذا الحاسوب المستند.',
  ),
  otherLink: p(
    'הקישור הזה מיועד לתוכנה אחרת במחשב, ודפים אינם יכולים להפעיל אותה.',
    'This link is for another program on this computer, which pages cannot start.',
    'هذا الرابط مخصص لبرنامج آخر على هذا الحاسوب، ولا يمكن للصفحات تشغيله.',
  ),
  deceptiveLink: p(
    'הקישור אל {to} לא נפתח: הכתובת נראית כמו הונאה.',
    'The link to {to} was not opened: its address looks like a fraud.',
    'لم يُفتح الرابط إلى {to}: يبدو عنوانه احتيالًا.',
  ),
  crashed: p(
    'הדף הזה הפסיק לפעול.',
    'This page has stopped working.',
    'توقفت هذه الصفحة عن العمل.',
  ),
  tooMany: p(
    'פתוחים יותר מדי דפים. אפשר לסגור אחד ולנסות שוב.',
    'Too many pages are open. Close one and try again.',
    'هناك صفحات مفتوحة كثيرة. أغلق إحداها وحاول مرة أخرى.',
  ),
  silentPage: p('הדף הזה לא מגיב.', 'This page does not respond.', 'هذه الصفحة لا تستجيب.'),
  stopWaiting: p('לעצור אותו ולהמשיך', 'Stop it and go on', 'إيقافها والمتابعة'),
  tabs: p('כרטיסיות', 'Tabs', 'علامات التبويب'),
  allTabs: p('כל הכרטיסיות', 'All tabs', 'كل علامات التبويب'),
  newTab: p('כרטיסייה חדשה', 'New tab', 'علامة تبويب جديدة'),
  closeTab: p('סגירת הכרטיסייה', 'Close tab', 'إغلاق علامة التبويب'),
  closeTabOf: p('סגירת {name}', 'Close {name}', 'إغلاق {name}'),
  playsSound: p('משמיע קול', 'Playing sound', 'يشغّل الصوت'),
  documentElsewhere: p(
    'המסמך הזה פתוח בחלון משלו.',
    'This document is open in a window of its own.',
    'هذا المستند مفتوح في نافذة خاصة به.',
  ),
  documentHere: p(
    'מסמך Word נשאר כאן כל עוד הוא פתוח.',
    'A Word document stays here while it is open.',
    'يبقى مستند Word هنا ما دام مفتوحًا.',
  ),
  showDocument: p('הצגת המסמך', 'Show the document', 'عرض المستند'),
  documentCloses: p(
    'ממתינים ש־Word יסגור את המסמך.',
    'Waiting for Word to close the document.',
    'في انتظار أن يغلق Word المستند.',
  ),
  documentUnsaved: p(
    'המסמך נשאר פתוח: ב־Word יש שינויים שעוד לא נשמרו.',
    'The document stays open: Word has changes that are not saved yet.',
    'يبقى المستند مفتوحًا: في Word تغييرات لم تُحفظ بعد.',
  ),
  documentSilent: p(
    'המסמך נשאר פתוח: Word לא מגיב.',
    'The document stays open: Word does not answer.',
    'يبقى المستند مفتوحًا: لا يستجيب Word.',
  ),
  noAddress: p('זו אינה כתובת.', 'This is not an address.', 'هذا ليس عنوانًا.'),
};
