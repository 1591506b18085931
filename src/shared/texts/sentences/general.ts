import { p } from '../text-record.ts';

/** What can happen to anything the person asks for, and what the workspace's state refuses. */
export const GENERAL_SENTENCES = {
  unknown: p(
    'משהו לא עבד. אפשר לנסות שוב.',
    'Something did not work. You can try again.',
    'حدث خطأ ما. يمكنك المحاولة مرة أخرى.',
  ),
  faultInApplication: p(
    'משהו השתבש בתוך Kelvora. יש לסגור אותה ולפתוח שוב. אם זה ממשיך לקרות, אפשר לפנות לתמיכה.',
    'Something went wrong inside Kelvora. Close it and open it again. If this keeps happening, contact support.',
    'حدث خلل داخل Kelvora. أغلقه وافتحه مرة أخرى. إذا استمر ذلك، فتواصل مع الدعم.',
  ),
  tryAgain: p(
    'זה לא הצליח. אפשר לנסות שוב.',
    'That did not work. Try again.',
    'لم ينجح ذلك. حاول مرة أخرى.',
  ),
  tryAgainLater: p(
    'אי אפשר להגיע כרגע לשירות החשבונות של Vimra. אפשר לנסות שוב עוד מעט.',
    "The Vimra account service can't be reached right now. Try again a little later.",
    'لا يمكن الوصول إلى خدمة حسابات Vimra الآن. حاول مرة أخرى بعد قليل.',
  ),
  networkBusy: p(
    'הרשת שלך שולחת כרגע יותר מדי בקשות. אפשר לנסות שוב עוד מעט.',
    'Your network is sending too many requests right now. Try again a little later.',
    'ترسل شبكتك طلبات كثيرة جدًا الآن. حاول مرة أخرى بعد قليل.',
  ),
  checkConnection: p(
    'המחשב הזה לא מחובר לאינטרנט. סביבת העבודה נפתחת גם בלי אינטרנט; להתחברות לחשבון צריך אותו.',
    'This computer is offline. Your workspace opens without the internet; signing in to your account needs it.',
    'هذا الحاسوب غير متصل بالإنترنت. تُفتح مساحة عملك دون إنترنت، أما تسجيل الدخول إلى حسابك فيحتاج إليه.',
  ),
  notNow: p(
    'אי אפשר לעשות את זה כרגע. המסך עודכן; אפשר לנסות שוב.',
    "This can't be done right now. The screen was brought up to date; try again.",
    'لا يمكن القيام بذلك الآن. تم تحديث الشاشة؛ حاول مرة أخرى.',
  ),
  lockedMeanwhile: p(
    'Kelvora ננעלה בינתיים, ולכן הפעולה נעצרה. אפשר להתחיל מחדש.',
    'Kelvora locked while this was under way, so it was stopped. Start again.',
    'قُفل Kelvora أثناء ذلك، فتوقفت العملية. ابدأ من جديد.',
  ),
  accountNotShown: p(
    'אי אפשר היה להציג את החשבון שהתחבר, ולכן הוא לא אושר. אפשר להתחבר שוב.',
    'The account that signed in could not be shown, so it was not confirmed. Sign in again.',
    'تعذّر عرض الحساب الذي سجّل الدخول، لذلك لم يُؤكَّد. سجّل الدخول مرة أخرى.',
  ),
  confirmationExpired: p(
    'הזמן לאישור נגמר. אפשר להתחבר שוב.',
    'The time to confirm ran out. Sign in again.',
    'انتهى وقت التأكيد. سجّل الدخول مرة أخرى.',
  ),
  wayClosed: p(
    'אי אפשר לפתוח את סביבת העבודה בדרך הזאת. אפשר להשתמש במפתח השחזור.',
    "Your workspace can't be opened this way. Use your recovery key.",
    'لا يمكن فتح مساحة عملك بهذه الطريقة. استخدم مفتاح الاسترداد.',
  ),
  windowSession: p(
    'Kelvora לא הצליחה לפתוח את החלון של סביבת העבודה. אפשר לנסות שוב.',
    'Kelvora could not open the window of your workspace. Try again.',
    'لم يتمكن Kelvora من فتح نافذة مساحة عملك. حاول مرة أخرى.',
  ),
  stillStarting: p(
    'סביבת העבודה עדיין עולה או מופעלת מחדש. אפשר לנסות שוב עוד רגע.',
    'Your workspace is still starting or restarting. Try again in a moment.',
    'ما زالت مساحة عملك قيد التشغيل أو إعادة التشغيل. حاول مرة أخرى بعد لحظات.',
  ),
  tooSlow: p(
    'לסביבת העבודה לקח יותר מדי זמן לענות. אפשר לנסות שוב.',
    'Your workspace took too long to answer. Try again.',
    'استغرقت مساحة عملك وقتًا طويلًا للرد. حاول مرة أخرى.',
  ),

  signInNotAccepted: p(
    'סביבת העבודה לא קיבלה את ההתחברות הזאת. אפשר להתחבר שוב.',
    'Your workspace did not accept this sign-in. Sign in again.',
    'لم تقبل مساحة عملك تسجيل الدخول هذا. سجّل الدخول مرة أخرى.',
  ),
  cannotCheckSignIn: p(
    'אי אפשר לבדוק כרגע את ההתחברות. יש לבדוק את החיבור לאינטרנט ולנסות שוב.',
    "The sign-in can't be checked right now. Check the internet connection and try again.",
    'لا يمكن التحقق من تسجيل الدخول الآن. تحقق من اتصال الإنترنت وحاول مرة أخرى.',
  ),
  otherAccount: p(
    'סביבת העבודה במחשב הזה שייכת לחשבון Vimra אחר. יש להתחבר לחשבון שאיתו היא הוגדרה.',
    'The workspace on this computer belongs to another Vimra account. Sign in with the account it was set up with.',
    'مساحة العمل على هذا الحاسوب تابعة لحساب Vimra آخر. سجّل الدخول بالحساب الذي أُعدّت به.',
  ),
  issuerChanged: p(
    'ההתחברות הגיעה משירות חשבונות אחר מזה שאיתו הוגדרה סביבת העבודה. שום דבר לא שונה. אפשר לפנות לתמיכה.',
    'This sign-in comes from another account service than the one your workspace was set up with. Nothing was changed. Contact support.',
    'جاء تسجيل الدخول هذا من خدمة حسابات غير التي أُعدّت بها مساحة عملك. لم يتغير شيء. تواصل مع الدعم.',
  ),
  noPerson: p(
    'סביבת העבודה הזאת עדיין לא מחוברת לחשבון. יש להתחבר תחילה לחשבון Vimra.',
    'This workspace is not tied to an account yet. Sign in to your Vimra account first.',
    'لم ترتبط مساحة العمل هذه بحساب بعد. سجّل الدخول إلى حسابك في Vimra أولًا.',
  ),
  stateInvalid: p(
    'יש בסביבת העבודה משהו שלא אמור להיות בה, ולכן Kelvora לא פתחה אותה. שום דבר לא שונה. אפשר לפנות לתמיכה.',
    'Your workspace holds something it should not, so Kelvora did not open it. Nothing was changed. Contact support.',
    'تحتوي مساحة عملك على شيء لا ينبغي أن يكون فيها، لذلك لم يفتحها Kelvora. لم يتغير شيء. تواصل مع الدعم.',
  ),
  alreadySetUp: p(
    'סביבת העבודה הזאת כבר מחוברת לחשבון. שום דבר לא שונה.',
    'This workspace is already tied to an account. Nothing was changed.',
    'مساحة العمل هذه مرتبطة بحساب بالفعل. لم يتغير شيء.',
  ),
  proofStale: p(
    'עבר יותר מדי זמן מאז ההתחברות. אפשר להתחבר שוב.',
    'Too much time passed since you signed in. Sign in again.',
    'مرّ وقت طويل على تسجيل دخولك. سجّل الدخول مرة أخرى.',
  ),

  previousDevice: p(
    'המחשב הזה נרשם מחדש. הרישום הישן של סביבת העבודה עדיין נספר כאחד המחשבים שלך. אפשר להסיר אותו, אלא אם היא עדיין בשימוש במחשב אחר.',
    'This computer was registered again. The old registration of the workspace still counts as one of your computers. You can remove it, unless you still use the workspace on another computer.',
    'سُجّل هذا الحاسوب من جديد. ما زال التسجيل القديم لمساحة العمل محسوبًا ضمن حواسيبك. يمكنك إزالته، إلا إذا كنت ما زلت تستخدم مساحة العمل على حاسوب آخر.',
  ),
  signedOut: p(
    'התנתקת מחשבון Vimra. סביבת העבודה עדיין נפתחת עם קוד ה-PIN.',
    'You signed out of your Vimra account. Your workspace still opens with your PIN.',
    'سجّلت الخروج من حسابك في Vimra. ما زالت مساحة عملك تُفتح برمز PIN.',
  ),

  removalWordWrong: p(
    'זאת לא המילה המבוקשת. שום דבר לא נמחק.',
    'That is not the word asked for. Nothing was deleted.',
    'هذه ليست الكلمة المطلوبة. لم يُحذف شيء.',
  ),
  removalRefused: p(
    'אי אפשר להסיר את סביבת העבודה: התיקייה שלה לא נמצאת במקום שבו Kelvora שמה אותה. שום דבר לא נמחק. אפשר לפנות לתמיכה.',
    'Your workspace cannot be removed: its folder is not where Kelvora put it. Nothing was deleted. Contact support.',
    'لا يمكن إزالة مساحة عملك: مجلدها ليس في المكان الذي وضعه فيه Kelvora. لم يُحذف شيء. تواصل مع الدعم.',
  ),
} as const;
