import { p } from '../text-record.ts';

/** Signing in for the first time, and whose account it is. */
export const FIRST_RUN_TEXTS = {
  firstRunTitle: p('ברוכים הבאים ל-Kelvora', 'Welcome to Kelvora', 'مرحبًا بك في Kelvora'),
  firstRunBody: p(
    'סביבת העבודה שלך נשמרת במחשב הזה, מוצפנת. מתחברים פעם אחת לחשבון Vimra, ואחר כך היא נפתחת עם קוד PIN.',
    'Your workspace lives on this computer, encrypted. You sign in to your Vimra account once; after that it opens with a PIN.',
    'مساحة عملك محفوظة على هذا الحاسوب ومشفّرة. تسجّل الدخول إلى حسابك في Vimra مرة واحدة، وبعدها تُفتح برمز PIN.',
  ),
  firstRunButton: p('התחברות', 'Sign in', 'تسجيل الدخول'),
  firstRunWaiting: p(
    'ההתחברות ממשיכה בדפדפן שלך.',
    'The sign-in goes on in your browser.',
    'يستمر تسجيل الدخول في متصفحك.',
  ),

  wayGoogle: p('Google', 'Google', 'Google'),
  wayApple: p('Apple', 'Apple', 'Apple'),
  wayMicrosoft: p('Microsoft', 'Microsoft', 'Microsoft'),
  wayEmail: p('דואר אלקטרוני', 'e-mail', 'البريد الإلكتروني'),
  signInWithGoogle: p('המשך עם Google', 'Continue with Google', 'المتابعة باستخدام Google'),
  signInWithApple: p('המשך עם Apple', 'Continue with Apple', 'المتابعة باستخدام Apple'),
  signInWithMicrosoft: p(
    'המשך עם Microsoft',
    'Continue with Microsoft',
    'المتابعة باستخدام Microsoft',
  ),
  signInWithEmail: p(
    'המשך עם דואר אלקטרוני',
    'Continue with e-mail',
    'المتابعة باستخدام البريد الإلكتروني',
  ),
  signInLastTime: p(
    'בפעם הקודמת התחברת עם {way}.',
    'You signed in with {way} last time.',
    'سجّلت الدخول في المرة السابقة باستخدام {way}.',
  ),

  inviteCodeLink: p('יש לי קוד הזמנה', 'I have an invitation code', 'لديّ رمز دعوة'),
  inviteCodeTitle: p('קוד ההזמנה שלך', 'Your invitation code', 'رمز الدعوة الخاص بك'),
  inviteCodeBody: p(
    'אפשר להקליד את הקוד מההזמנה, ואז לבחור איך להתחבר.',
    'Type the code from your invitation, then choose how to sign in.',
    'أدخل الرمز الوارد في دعوتك، ثم اختر طريقة تسجيل الدخول.',
  ),
  inviteCodeEmailNote: p(
    'בהתחברות עם דואר אלקטרוני מקלידים את הקוד בדפדפן.',
    'When you sign in with e-mail, you type the code in your browser.',
    'عند تسجيل الدخول بالبريد الإلكتروني تُدخل الرمز في المتصفح.',
  ),
  firstRunInvitationNeeded: p(
    'לחשבון חדש צריך קוד הזמנה.',
    'A new account needs an invitation code.',
    'يحتاج الحساب الجديد إلى رمز دعوة.',
  ),
  inviteCodeLabel: p('קוד הזמנה', 'Invitation code', 'رمز الدعوة'),

  signInMoment: p(
    'רק רגע. Kelvora משלימה את ההרשמה שלך ומנסה שוב בעוד {time}.',
    'A moment, please. Kelvora is finishing your sign-up and tries again in {time}.',
    'لحظة من فضلك. يُكمل Kelvora إنشاء حسابك ويحاول مرة أخرى بعد {time}.',
  ),
  signInOpeningAgain: p(
    'הדפדפן נפתח שוב כדי להשלים את ההתחברות.',
    'Your browser opens once more to finish the sign-in.',
    'يُفتح متصفحك مرة أخرى لإكمال تسجيل الدخول.',
  ),
  signInPreparing: p('הדפדפן שלך נפתח.', 'Your browser is opening.', 'يتم فتح متصفحك.'),
  signInPressProviderOnPage: p(
    'בדפדפן, יש ללחוץ על הכפתור של {way} בדף ההתחברות ולבחור את החשבון שלך.',
    'In your browser, press the {way} button on the sign-in page, then choose your account.',
    'في متصفحك، اضغط زر {way} في صفحة تسجيل الدخول، ثم اختر حسابك.',
  ),
  heldCodeTitle: p(
    'נשאר רק קוד ההזמנה',
    'Only the invitation code is missing',
    'لم يبقَ سوى رمز الدعوة',
  ),
  heldCodeBody: p(
    'ההתחברות הצליחה. לחשבון חדש צריך קוד הזמנה.',
    'You are signed in. A new account needs an invitation code.',
    'تم تسجيل دخولك. يحتاج الحساب الجديد إلى رمز دعوة.',
  ),
  signInAnotherWay: p('התחברות בדרך אחרת', 'Sign in another way', 'تسجيل الدخول بطريقة أخرى'),
  signInCodeNotUsed: p(
    'קוד ההזמנה לא נוצל ונשאר בתוקף.',
    'The invitation code was not used and stays valid.',
    'لم يُستخدم رمز الدعوة وما زال صالحًا.',
  ),
  signUpNotNow: p(
    'אי אפשר היה להשלים כרגע את ההרשמה שלך. אפשר לנסות שוב עוד מעט.',
    'Your sign-up could not be finished just now. Try again a little later.',
    'تعذّر إكمال إنشاء حسابك الآن. حاول مرة أخرى بعد قليل.',
  ),
  signUpCodeKept: p(
    'קוד ההזמנה שלך לא נוצל: אפשר להקליד אותו שוב.',
    'Your invitation code was not used up: you can type it again.',
    'لم يُستهلك رمز الدعوة الخاص بك: يمكنك إدخاله مرة أخرى.',
  ),
  signInIdentityRemovedWay: p(
    'אי אפשר להשתמש יותר בהתחברות הזאת. אפשר להתחבר שוב עם {way}.',
    'This sign-in can no longer be used. Sign in with {way} again.',
    'لم يعد ممكنًا استخدام تسجيل الدخول هذا. سجّل الدخول باستخدام {way} مرة أخرى.',
  ),
  signInTryAgainIn: p(
    'אפשר לנסות שוב בעוד {time}.',
    'You can try again in {time}.',
    'يمكنك المحاولة مرة أخرى بعد {time}.',
  ),
  signInOtherBrowserAccount: p(
    'אם הדפדפן התחבר ל-{way} בתור מישהו אחר, אפשר להתנתק מ-{way} בדפדפן ולנסות שוב.',
    'If your browser signed in to {way} as someone else, sign out of {way} in the browser, then try again.',
    'إذا سجّل متصفحك الدخول إلى {way} باسم شخص آخر، فسجّل الخروج من {way} في المتصفح ثم حاول مرة أخرى.',
  ),
  signInNoAccountHere: p(
    'להתחברות הזאת אין חשבון Vimra. יש להתחבר שוב כמו בזמן ההגדרה של סביבת העבודה הזאת.',
    'This sign-in has no Vimra account. Sign in again the way you did when you set up this workspace.',
    'ليس لتسجيل الدخول هذا حساب Vimra. سجّل الدخول مرة أخرى بالطريقة التي استخدمتها عند إعداد مساحة العمل هذه.',
  ),

  wayBackTitle: p(
    'אין בחשבון מקום לעוד מחשב',
    'Your account has no room for another computer',
    'لا مكان في حسابك لحاسوب آخر',
  ),
  wayBackBody: p(
    'אפשר להסיר מחשב שכבר לא בשימוש, והמחשב הזה יתפוס את מקומו. מה ששמור במחשב ההוא נשאר בו.',
    'Remove a computer that you no longer use, and this one takes its place. What is saved on that computer stays there.',
    'أزل حاسوبًا لم تعد تستخدمه ليحل هذا الحاسوب محله. ما حُفظ على ذلك الحاسوب يبقى عليه.',
  ),
  wayBackRemove: p('הסרה והמשך', 'Remove it and continue', 'إزالته والمتابعة'),
  wayBackNotRemovable: p(
    'היה בשימוש לאחרונה, ולכן אי אפשר להסיר אותו כאן',
    "Used recently, so it can't be removed here",
    'استُخدم مؤخرًا، لذلك لا يمكن إزالته من هنا',
  ),
  wayBackGone: p(
    'המחשב ההוא כבר לא בחשבון. אפשר לבחור אחר.',
    'That computer is no longer on your account. Choose another.',
    'لم يعد ذلك الحاسوب في حسابك. اختر غيره.',
  ),
  wayBackNoneRemovable: p(
    'כל המחשבים שלך היו בשימוש לאחרונה. אפשר להסיר אחד מהם במחשב אחר, תחת "חשבון Vimra שלך".',
    'All your computers were used recently. Remove one from another computer, under "Your Vimra account".',
    'استُخدمت كل حواسيبك مؤخرًا. أزل أحدها باستخدام حاسوب آخر، ضمن "حسابك في Vimra".',
  ),

  confirmTitle: p('זה החשבון שלך?', 'Is this your account?', 'هل هذا حسابك؟'),
  confirmBody: p(
    'התחברת בתור {email}. להשתמש בחשבון הזה לסביבת העבודה במחשב הזה? אי אפשר לשנות את זה אחר כך.',
    "You signed in as {email}. Use this account for this computer's workspace? This cannot be changed later.",
    'سجّلت الدخول باسم {email}. هل تريد استخدام هذا الحساب لمساحة العمل على هذا الحاسوب؟ لا يمكن تغيير ذلك لاحقًا.',
  ),
  confirmBodyWay: p(
    'התחברת עם {way} בתור {email}. להשתמש בחשבון הזה לסביבת העבודה במחשב הזה? אי אפשר לשנות את זה אחר כך.',
    "You signed in with {way} as {email}. Use this account for this computer's workspace? This cannot be changed later.",
    'سجّلت الدخول باستخدام {way} باسم {email}. هل تريد استخدام هذا الحساب لمساحة العمل على هذا الحاسوب؟ لا يمكن تغيير ذلك لاحقًا.',
  ),
  confirmYes: p('כן, זה החשבון שלי', 'Yes, use this account', 'نعم، هذا حسابي'),
  confirmNo: p('לא, חשבון אחר', 'No, another account', 'لا، حساب آخر'),
  confirmTimeLeft: p('הזמן שנותר: {time}', 'Time left: {time}', 'الوقت المتبقي: {time}'),
  workAccountTitle: p(
    'זה חשבון של עבודה או לימודים',
    'This is a work or school account',
    'هذا حساب عمل أو دراسة',
  ),
  workAccountBody: p(
    'הארגון שלך יכול לסגור את החשבון. סביבת העבודה במחשב הזה תמשיך להיפתח עם קוד ה-PIN, אבל אי אפשר יהיה להתחבר שוב.',
    'Your organisation can close this account. The workspace on this computer would still open with your PIN, but you could not sign in again.',
    'يمكن لمؤسستك إغلاق هذا الحساب. ستظل مساحة العمل على هذا الحاسوب تُفتح برمز PIN، لكن لن تتمكن من تسجيل الدخول مرة أخرى.',
  ),
  workAccountContinue: p(
    'המשך עם החשבון הזה',
    'Continue with this account',
    'المتابعة بهذا الحساب',
  ),
  workAccountOther: p('בחירת חשבון אחר', 'Choose another account', 'اختيار حساب آخر'),
} as const;
