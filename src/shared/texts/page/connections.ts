import { p } from '../text-record.ts';

/** Mailboxes and drives. */
export const CONNECTIONS_TEXTS = {
  connections: p('דואר וענן', 'Mail and cloud', 'البريد والسحابة'),
  onlyConnected: p(
    'אפשר כבר לחבר חשבונות, אבל הדואר והקבצים שלהם עוד לא מופיעים כאן.',
    'Accounts can be connected already, but their mail and files do not appear here yet.',
    'يمكن ربط الحسابات منذ الآن، لكن بريدها وملفاتها لا تظهر هنا بعد.',
  ),
  mail: p('דואר', 'Mail', 'البريد'),
  drives: p('אחסון בענן', 'Cloud drives', 'التخزين السحابي'),
  notConnected: p('לא מחובר', 'Not connected', 'غير متصل'),
  notOffered: p(
    'אי אפשר לחבר במחשב הזה.',
    'Cannot be connected on this computer.',
    'لا يمكن ربطه على هذا الحاسوب.',
  ),
  /** Also true while the provider still has to answer after that. */
  signInThere: p(
    'אחרי ההתחברות בדף שנפתח בדפדפן, החיבור נמשך עוד רגע.',
    'Once you have signed in on the page that opened in your browser, this takes a moment.',
    'بعد تسجيل الدخول في الصفحة التي فُتحت في متصفحك، يستغرق الربط لحظة.',
  ),
  nextTry: p('הניסיון הבא: {time}', 'Next try: {time}', 'المحاولة التالية: {time}'),
  connected: p('מחובר', 'Connected', 'متصل'),
  signInNeeded: p('צריך להתחבר שוב.', 'You need to sign in again.', 'يلزم تسجيل الدخول مرة أخرى.'),
  disconnecting: p('מנתקים…', 'Disconnecting…', 'جارٍ الفصل…'),
  connect: p('חיבור…', 'Connect…', 'ربط…'),
  connectAgain: p('התחברות מחדש…', 'Sign in again…', 'تسجيل الدخول مرة أخرى…'),
  disconnect: p('ניתוק', 'Disconnect', 'فصل'),
  disconnectQuestion: p(
    'לנתק את {address} מסביבת העבודה הזו?',
    'Disconnect {address} from this workspace?',
    'هل تريد فصل {address} عن مساحة العمل هذه؟',
  ),
  disconnectThere: p('ניתוק גם אצל Google', 'Disconnect at Google too', 'فصل لدى Google أيضًا'),
  keepConnected: p('להשאיר', 'Keep it', 'الإبقاء عليه'),
  offerQuestion: p(
    'לחבר את תיבת הדואר שלך, {address}?',
    'Do you want to connect your mailbox {address}?',
    'هل تريد ربط صندوق بريدك {address}؟',
  ),
  notNow: p('לא עכשיו', 'Not now', 'ليس الآن'),
  nobodySignedIn: p(
    'איש לא התחבר, ולכן החיבור בוטל.',
    'Nobody signed in, so this was cancelled.',
    'لم يسجّل أحد الدخول، فأُلغي الربط.',
  ),
  lockedMeanwhile: p(
    'החיבור נקטע כי סביבת העבודה ננעלה.',
    'Connecting was interrupted because the workspace locked.',
    'انقطع الربط لأن مساحة العمل أُقفلت.',
  ),
  gaveWay: p(
    'זה בוטל, כי התחלת לחבר חשבון אחר.',
    'This was cancelled because you began to connect another account.',
    'أُلغي هذا لأنك بدأت بربط حساب آخر.',
  ),
  otherMailbox: p(
    'ההתחברות הייתה לתיבת דואר אחרת. כדי לחבר אותה צריך קודם לנתק את זו.',
    'You signed in to another mailbox. To connect that one, disconnect this one first.',
    'سجّلت الدخول إلى صندوق بريد آخر. لربطه، افصل هذا الصندوق أولًا.',
  ),
  mailNotAllowed: p(
    'בלי רשות לקרוא ולשלוח דואר אי אפשר לחבר את התיבה.',
    'Without permission to read and send mail, the mailbox cannot be connected.',
    'لا يمكن ربط الصندوق دون إذن بقراءة البريد وإرساله.',
  ),
  approvalNeeded: p(
    'הארגון שלך צריך לאשר זאת קודם.',
    'Your organisation has to allow this first.',
    'يجب أن تسمح مؤسستك بذلك أولًا.',
  ),
  unreachable: p(
    'אי אפשר להגיע כרגע אל {provider}.',
    '{provider} cannot be reached right now.',
    'يتعذّر الوصول إلى {provider} الآن.',
  ),
  forbidden: p(
    'הארגון שלך לא מאפשר זאת.',
    'Your organisation does not allow this.',
    'مؤسستك لا تسمح بذلك.',
  ),
  otherDrive: p(
    'ההתחברות הייתה לחשבון אחר. כדי לחבר אותו צריך קודם לנתק את זה.',
    'You signed in to another account. To connect that one, disconnect this one first.',
    'سجّلت الدخول إلى حساب آخر. لربطه، افصل هذا الحساب أولًا.',
  ),
  driveNotAllowed: p(
    'בלי רשות לפתוח קבצים אי אפשר להתחבר.',
    'Without permission to open files, the drive cannot be connected.',
    'لا يمكن الربط دون إذن بفتح الملفات.',
  ),
  pickFiles: p('בחירת קבצים…', 'Choose files…', 'اختيار الملفات…'),
  pickedFiles: p('קבצים שנבחרו: {count}', 'Files chosen: {count}', 'الملفات المختارة: {count}'),
  leftOutFiles: p(
    'קבצים שלא נכללו: {count}. אפשר לבחור עד 100 קבצים בכל פעם.',
    'Files left out: {count}. At most 100 can be chosen at a time.',
    'ملفات لم تُضَف: {count}. يمكن اختيار 100 ملف على الأكثر في كل مرة.',
  ),
};
