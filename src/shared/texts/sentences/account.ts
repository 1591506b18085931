import { p } from '../text-record.ts';

/** The account service, and signing in through the browser. */
export const ACCOUNT_SENTENCES = {
  signInRefused: p(
    'לא הצלחנו לאשר את ההתחברות הזאת במחשב הזה. אפשר להתחבר שוב.',
    "We couldn't confirm this sign-in on this computer. Please sign in again.",
    'لم نتمكن من تأكيد تسجيل الدخول هذا على هذا الحاسوب. يُرجى تسجيل الدخول مرة أخرى.',
  ),
  signInNotConfirmed: p(
    'לא הצלחנו לאשר את ההתחברות הזאת. ייתכן שהשעון של המחשב אינו מדויק: כדאי לבדוק את התאריך והשעה, ולהתחבר שוב.',
    "We couldn't confirm this sign-in. This computer's clock may be wrong: check the date and time, then sign in again.",
    'لم نتمكن من تأكيد تسجيل الدخول هذا. قد تكون ساعة هذا الحاسوب غير مضبوطة: تحقق من التاريخ والوقت، ثم سجّل الدخول مرة أخرى.',
  ),
  signupWayMismatch: p(
    'נרשמת לחשבון הזה בדרך אחרת. יש להתחבר באותה דרך שבה נרשמת.',
    'You signed up to this account another way. Sign in the way you signed up.',
    'أنشأت هذا الحساب بطريقة أخرى. سجّل الدخول بالطريقة التي أنشأته بها.',
  ),
  signInCannotBeFresh: p(
    'הדרך שבה מתחברים לחשבון הזה לא מאפשרת התחברות חדשה לאישור הפעולה. שום דבר לא שונה.',
    "The way you sign in to this account can't confirm this with a new sign-in. Nothing was changed.",
    'طريقة تسجيل الدخول إلى هذا الحساب لا تتيح تأكيد ذلك بتسجيل دخول جديد. لم يتغير شيء.',
  ),
  signInAgain: p(
    'צריך להתחבר שוב לחשבון Vimra. סביבת העבודה עדיין נפתחת עם קוד ה-PIN.',
    'Sign in to your Vimra account again. Your workspace still opens with your PIN.',
    'سجّل الدخول إلى حسابك في Vimra مرة أخرى. ما زالت مساحة عملك تُفتح برمز PIN.',
  ),
  accountSuspended: p(
    'חשבון Vimra שלך מושעה. סביבת העבודה במחשב הזה נפתחת כרגיל; השירותים המקוונים מושהים.',
    'Your Vimra account is suspended. Your workspace on this computer opens as before; online services are paused.',
    'حسابك في Vimra موقوف. تُفتح مساحة عملك على هذا الحاسوب كالمعتاد؛ الخدمات عبر الإنترنت متوقفة مؤقتًا.',
  ),
  accountDeleted: p(
    'חשבון Vimra שלך נסגר. סביבת העבודה במחשב הזה נפתחת כרגיל.',
    'Your Vimra account was ended. Your workspace on this computer opens as before.',
    'أُنهي حسابك في Vimra. تُفتح مساحة عملك على هذا الحاسوب كالمعتاد.',
  ),
  deviceRemoved: p(
    'המחשב הזה הוסר מחשבון Vimra שלך. סביבת העבודה עדיין נפתחת עם קוד ה-PIN. אפשר להתחבר שוב כדי להוסיף אותו.',
    'This computer was removed from your Vimra account. Your workspace still opens with your PIN. Sign in again to add it.',
    'أُزيل هذا الحاسوب من حسابك في Vimra. ما زالت مساحة عملك تُفتح برمز PIN. سجّل الدخول مرة أخرى لإضافته.',
  ),
  deviceLimit: p(
    'לחשבון שלך כבר מחוברים כל המחשבים שאפשר לחבר. יש להסיר אחד מהם במחשב אחר ולנסות שוב.',
    'Your account already has as many computers as it may. Remove one of them from another computer, then try again.',
    'بلغ حسابك الحد الأقصى من الحواسيب. أزل أحدها باستخدام حاسوب آخر، ثم حاول مرة أخرى.',
  ),
  deviceKeyInUse: p(
    'המחשב הזה כבר רשום בחשבון Vimra אחר. יש להתחבר לאותו חשבון.',
    'This computer is already registered with another Vimra account. Sign in with that account.',
    'هذا الحاسوب مسجّل بالفعل في حساب Vimra آخر. سجّل الدخول بذلك الحساب.',
  ),
  signupIncomplete: p(
    'ההרשמה עדיין לא הושלמה. אפשר להתחבר שוב כדי להמשיך אותה.',
    'Your sign-up is not finished yet. Sign in again to go on with it.',
    'لم يكتمل إنشاء حسابك بعد. سجّل الدخول مرة أخرى للمتابعة.',
  ),
  statementsOff: p(
    'שירות החשבונות של Vimra לא מאפשר כרגע לחבר סביבת עבודה חדשה. אפשר לנסות שוב מאוחר יותר.',
    'The Vimra account service does not let a workspace be set up right now. Try again later.',
    'لا تسمح خدمة حسابات Vimra بإعداد مساحة عمل الآن. حاول مرة أخرى لاحقًا.',
  ),
  accountNotConfirmed: p(
    'החשבון הזה עדיין לא אושר. יש לאשר אותו לפי ההודעה שנשלחה אליך, ואז להתחבר שוב.',
    'This account is not confirmed yet. Confirm it as the message sent to you says, then sign in again.',
    'لم يُؤكَّد هذا الحساب بعد. أكّده حسب الرسالة المرسلة إليك، ثم سجّل الدخول مرة أخرى.',
  ),
  freshSignInRequired: p(
    'לפעולה הזאת צריך להתחבר מחדש בדפדפן. שום דבר לא שונה.',
    'This needs a new sign-in in your browser. Nothing was changed.',
    'يحتاج ذلك إلى تسجيل دخول جديد في المتصفح. لم يتغير شيء.',
  ),
  removalSignedInLater: p(
    'המחשב ההוא התחבר לחשבון אחרי המחשב הזה, ולכן אי אפשר להסיר אותו מכאן. אפשר להתחבר שוב במחשב הזה ולנסות שוב.',
    "That computer signed in to your account more recently than this one, so it can't be removed from here. Sign in again on this computer, then try again.",
    'سجّل ذلك الحاسوب الدخول إلى حسابك بعد هذا الحاسوب، لذلك لا يمكن إزالته من هنا. سجّل الدخول مرة أخرى على هذا الحاسوب ثم حاول مرة أخرى.',
  ),
  deletionWaiting: p(
    'החשבון שלך ממתין למחיקה, ולכן אי אפשר לעשות את זה עכשיו. שום דבר לא שונה.',
    "Your account is waiting to be deleted, so this can't be done now. Nothing was changed.",
    'حسابك بانتظار الحذف، لذلك لا يمكن القيام بذلك الآن. لم يتغير شيء.',
  ),
  deleteNotSuspended: p(
    'החשבון שלך כבר לא מושעה. אפשר להתחבר אליו ולמחוק אותו משם.',
    'Your account is no longer suspended. Sign in to it and delete it there.',
    'لم يعد حسابك موقوفًا. سجّل الدخول إليه واحذفه من هناك.',
  ),
  rateLimited: p(
    'יותר מדי ניסיונות בזמן קצר. אפשר לחכות כמה דקות ולנסות שוב.',
    'Too many attempts in a short time. Wait a few minutes and try again.',
    'محاولات كثيرة في وقت قصير. انتظر بضع دقائق وحاول مرة أخرى.',
  ),
  notSignedIn: p(
    'המחשב הזה לא מחובר לחשבון Vimra שלך. אפשר להתחבר ולנסות שוב.',
    'This computer is not signed in to your Vimra account. Sign in and try again.',
    'لم يسجّل هذا الحاسوب الدخول إلى حسابك في Vimra. سجّل الدخول وحاول مرة أخرى.',
  ),
  alreadySignedIn: p(
    'המחשב הזה כבר מחובר לחשבון Vimra שלך.',
    'This computer is already signed in to your Vimra account.',
    'سجّل هذا الحاسوب الدخول بالفعل إلى حسابك في Vimra.',
  ),
  signInCancelled: p(
    'ההתחברות בוטלה. אפשר להתחיל מחדש בכל רגע.',
    'The sign-in was cancelled. You can start again at any time.',
    'أُلغي تسجيل الدخول. يمكنك البدء من جديد في أي وقت.',
  ),
  signInSuperseded: p(
    'התחברות חדשה יותר החליפה את ההתחברות הזאת.',
    'A newer sign-in took the place of this one.',
    'حلّ تسجيل دخول أحدث محل هذا.',
  ),
  signInTimedOut: p(
    'ההתחברות בדפדפן לא הושלמה בזמן. אפשר להתחבר שוב.',
    'The sign-in in your browser was not finished in time. Sign in again.',
    'لم يكتمل تسجيل الدخول في المتصفح في الوقت المناسب. سجّل الدخول مرة أخرى.',
  ),
  signInFailed: p(
    'ההתחברות לא הצליחה. אפשר לנסות שוב.',
    'The sign-in did not work. Try again.',
    'لم ينجح تسجيل الدخول. حاول مرة أخرى.',
  ),
  signInNotFresh: p(
    'הדפדפן השתמש בהתחברות קודמת. צריך להתחבר מחדש ולהזין שוב את פרטי ההתחברות.',
    'Your browser used an earlier sign-in. Sign in again and enter your sign-in details anew.',
    'استخدم متصفحك تسجيل دخول سابقًا. سجّل الدخول مرة أخرى وأدخل بياناتك من جديد.',
  ),
  browserUnavailable: p(
    'אי אפשר היה לפתוח את הדפדפן. צריך לבדוק שיש למחשב דפדפן ברירת מחדל ולנסות שוב.',
    'Your browser could not be opened. Check that this computer has a default browser and try again.',
    'تعذّر فتح المتصفح. تأكد من وجود متصفح افتراضي على هذا الحاسوب وحاول مرة أخرى.',
  ),
  signInStorage: p(
    'אי אפשר היה לשמור את ההתחברות במחשב הזה. צריך לבדוק שיש מקום פנוי בכונן ולנסות שוב.',
    'The sign-in could not be saved on this computer. Check that the drive has free space and try again.',
    'تعذّر حفظ تسجيل الدخول على هذا الحاسوب. تأكد من وجود مساحة فارغة على القرص وحاول مرة أخرى.',
  ),
  unsupportedPlatform: p(
    'אי אפשר להתחבר לחשבון Vimra ממערכת ההפעלה הזאת.',
    "You can't sign in to a Vimra account on this operating system.",
    'لا يمكن تسجيل الدخول إلى حساب Vimra على نظام التشغيل هذا.',
  ),

  signupCodeRequired: p(
    'לחשבון חדש צריך קוד הזמנה.',
    'A new account needs an invitation code.',
    'يحتاج الحساب الجديد إلى رمز دعوة.',
  ),
  signupCodeRefused: p(
    'קוד ההזמנה הזה לא מתקבל. כדאי לבדוק אותו ולנסות שוב.',
    'This invitation code is not accepted. Check it and try again.',
    'رمز الدعوة هذا غير مقبول. تحقق منه وحاول مرة أخرى.',
  ),
  signupIdentityRemoved: p(
    'אי אפשר להשתמש יותר בהתחברות הזאת. אפשר להתחבר שוב.',
    'This sign-in can no longer be used. Sign in again.',
    'لم يعد ممكنًا استخدام تسجيل الدخول هذا. سجّل الدخول مرة أخرى.',
  ),
  wayBackNotNeeded: p(
    'יש בחשבון שלך מקום למחשב הזה. אפשר להתחבר שוב.',
    'Your account has room for this computer. Sign in again.',
    'في حسابك مكان لهذا الحاسوب. سجّل الدخول مرة أخرى.',
  ),
  deviceRecentlyActive: p(
    'המחשב ההוא היה בשימוש לאחרונה, ולכן אי אפשר להסיר אותו כך. אפשר לבחור מחשב אחר.',
    "That computer was used recently, so it can't be removed this way. Choose another.",
    'استُخدم ذلك الحاسوب مؤخرًا، لذلك لا يمكن إزالته بهذه الطريقة. اختر حاسوبًا آخر.',
  ),
  signInWayUnavailable: p(
    'הדרך הזאת להתחבר לא זמינה כרגע. אפשר לבחור דרך אחרת.',
    'This way to sign in is not available right now. Choose another.',
    'طريقة تسجيل الدخول هذه غير متاحة الآن. اختر طريقة أخرى.',
  ),
  signInExpired: p(
    'עבר יותר מדי זמן מאז ההתחברות. אפשר להתחבר שוב.',
    'Too much time has passed since the sign-in. Sign in again.',
    'مرّ وقت طويل على تسجيل الدخول. سجّل الدخول مرة أخرى.',
  ),
  signInStaleSession: p(
    'הדפדפן ממשיך להשתמש בהתחברות ישנה. אפשר להתנתק ממנה בדפדפן ולנסות שוב.',
    'Your browser keeps using an old sign-in. Sign out there, then try again.',
    'ما زال متصفحك يستخدم تسجيل دخول قديمًا. سجّل الخروج منه في المتصفح ثم حاول مرة أخرى.',
  ),

  limitSignIns: p(
    'היו הרבה התחברויות לחשבון הזה בשעה האחרונה. אפשר לחכות קצת ולהתחבר שוב.',
    'There were many sign-ins to this account in the last hour. Wait a while, then sign in again.',
    'جرت عمليات تسجيل دخول كثيرة إلى هذا الحساب في الساعة الأخيرة. انتظر بعض الوقت ثم سجّل الدخول مرة أخرى.',
  ),
  limitSignUpTries: p(
    'היו יותר מדי ניסיונות הרשמה בשעה האחרונה, מההתחברות הזאת או מהרשת הזאת. אפשר לחכות קצת ולנסות שוב.',
    'There were too many tries to sign up in the last hour, from this sign-in or from this network. Wait a while, then try again.',
    'جرت محاولات كثيرة لإنشاء حساب في الساعة الأخيرة، من تسجيل الدخول هذا أو من هذه الشبكة. انتظر بعض الوقت ثم حاول مرة أخرى.',
  ),
  limitWayBack: p(
    'לעת עתה אי אפשר לפנות כך בחשבון שלך מקום לעוד מחשב חדש. אפשר לחכות קצת ולנסות שוב.',
    'Your account has made room for a new computer this way as often as it may for now. Wait a while, then try again.',
    'أفسح حسابك مكانًا لحاسوب جديد بهذه الطريقة بقدر ما يُسمح به حاليًا. انتظر بعض الوقت ثم حاول مرة أخرى.',
  ),
  limitLater: p(
    'שירות החשבונות של Vimra מבקש לחכות לפני ניסיון נוסף. אפשר לנסות שוב מאוחר יותר.',
    'The Vimra account service asks you to wait before trying again. Try again later.',
    'تطلب خدمة حسابات Vimra الانتظار قبل المحاولة مجددًا. حاول مرة أخرى لاحقًا.',
  ),
} as const;
