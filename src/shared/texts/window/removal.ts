import { p } from '../text-record.ts';

/** Deleting the account at the service, and removing the workspace from this computer. */
export const REMOVAL_TEXTS = {
  deleteTitle: p('מחיקת חשבון Vimra שלך', 'Delete your Vimra account', 'حذف حسابك في Vimra'),
  deleteGoesTitle: p('מה נמחק', 'What goes', 'ما الذي يُحذف'),
  deleteGoes: p(
    'החשבון, השם והכתובת שלך בשירות של Vimra, והרישום של כל המחשבים שלך.',
    "Your account, your name and address at Vimra's service, and the registration of all your computers.",
    'حسابك واسمك وعنوانك لدى خدمة Vimra، وتسجيل كل حواسيبك.',
  ),
  deleteKeptTitle: p('מה נשמר לזמן מה', 'What is kept for a while', 'ما الذي يُحتفظ به لفترة'),
  deleteKept: p(
    'מה שהחוק דורש לשמור, כמו רישומי תשלומים, ורק לזמן שהוא דורש.',
    'What the law requires to be kept, such as records of payments, and only as long as it requires.',
    'ما يوجب القانون الاحتفاظ به، مثل سجلات المدفوعات، وللمدة التي يوجبها فقط.',
  ),
  deleteStaysTitle: p('מה נשאר אצלך', 'What stays yours', 'ما الذي يبقى لك'),
  deleteStays: p(
    'סביבות העבודה במחשבים שלך. הן ממשיכות להיפתח עם קוד ה-PIN, אבל אי אפשר יהיה לחבר אותן שוב לחשבון Vimra.',
    'The workspaces on your computers. They still open with your PIN, but can never be connected to a Vimra account again.',
    'مساحات العمل على حواسيبك. تظل تُفتح برمز PIN، لكن لا يمكن ربطها بحساب Vimra مرة أخرى.',
  ),
  deleteUnderstand: p('הבנתי מה נמחק', 'I understand what goes', 'أفهم ما الذي سيُحذف'),
  deleteButton: p('מחיקת החשבון', 'Delete the account', 'حذف الحساب'),
  deleteSuspendedBody: p(
    'גם חשבון מושעה אפשר לבקש למחוק, עם קוד ה-PIN ומפתח השחזור.',
    'You can ask for a suspended account to be deleted too, with your PIN and your recovery key.',
    'يمكنك طلب حذف الحساب الموقوف أيضًا، برمز PIN ومفتاح الاسترداد.',
  ),
  deletionRequestedTitle: p(
    'חשבון Vimra שלך יימחק ב-{date}',
    'Your Vimra account will be deleted on {date}',
    'سيُحذف حسابك في Vimra في {date}',
  ),
  deletionRequestedBody: p(
    'עד אז אפשר להתחרט, מכל אחד מהמחשבים שלך.',
    'Until then you can change your mind, from any of your computers.',
    'حتى ذلك الحين يمكنك التراجع من أي من حواسيبك.',
  ),
  deletionRequestedElsewhereBody: p(
    'הבקשה נשלחה מהמחשב {name}. אם לא ביקשת את זה, יש לבחור "להשאיר את החשבון ולהסיר את {name}". עד אז אפשר לעשות את זה מכל אחד מהמחשבים שלך.',
    'This was asked from {name}. If you did not ask for this, choose Keep my account and remove {name}. Until then you can do this from any of your computers.',
    'طُلب ذلك من الحاسوب {name}. إن لم تطلبه أنت، فاختر "الاحتفاظ بحسابي وإزالة {name}". حتى ذلك الحين يمكنك القيام بذلك من أي من حواسيبك.',
  ),
  deletionWaitingBody: p(
    'עד אז, אפשר להשאיר אותו מכל אחד מהמחשבים שלך.',
    'Until then, any of your computers can keep it.',
    'حتى ذلك الحين، يمكن لأي من حواسيبك الاحتفاظ به.',
  ),
  deletionWaitingSuspendedBody: p(
    'כל עוד החשבון שלך מושעה, אי אפשר להשאיר אותו מאף מחשב. כדי להשאיר אותו, יש לבקש מהתמיכה לסיים את ההשעיה, להתחבר שוב ולבחור "להשאיר את החשבון".',
    'While your account is suspended, no computer can keep it. To keep it, ask support to end the suspension, then sign in again and choose Keep my account.',
    'ما دام حسابك موقوفًا، لا يمكن لأي حاسوب الاحتفاظ به. للاحتفاظ به، اطلب من الدعم إنهاء الإيقاف، ثم سجّل الدخول مرة أخرى واختر "الاحتفاظ بحسابي".',
  ),
  deletionKeep: p('להשאיר את החשבון', 'Keep my account', 'الاحتفاظ بحسابي'),
  deletionKeepAndRemove: p(
    'להשאיר את החשבון ולהסיר את {name}',
    'Keep my account and remove {name}',
    'الاحتفاظ بحسابي وإزالة {name}',
  ),
  deletionCancelledBody: p(
    'המחיקה של חשבון Vimra שלך בוטלה. החשבון נשאר.',
    'Deleting your Vimra account was cancelled. Your account stays.',
    'أُلغي حذف حسابك في Vimra. حسابك باقٍ.',
  ),
  removeWhileWaitingBody: p(
    'חשבון Vimra שלך עדיין יימחק ב-{date}. כדי להשאיר אותו, יש לבחור "להשאיר את החשבון".',
    'Your Vimra account will still be deleted on {date}. To keep it, choose Keep my account.',
    'سيُحذف حسابك في Vimra في {date} كما كان مقررًا. للاحتفاظ به، اختر "الاحتفاظ بحسابي".',
  ),
  removeAfterSignInBody: p(
    'כדי להסיר מחשב בלי לבטל את המחיקה ב-{date}, יש להתחבר שוב במחשב הזה ואז להסיר אותו.',
    'To remove a computer without cancelling the deletion on {date}, sign in again on this computer, then remove it.',
    'لإزالة حاسوب دون إلغاء الحذف في {date}، سجّل الدخول مرة أخرى على هذا الحاسوب ثم أزله.',
  ),
  removalFrozen: p(
    'החשבון שלך ממתין למחיקה, והמחשב הזה לא התחבר מאז הבקשה, ולכן הוא לא יכול להסיר עכשיו את {name}. שום דבר לא שונה. כדי להסיר את {name}, יש לבחור "להשאיר את החשבון ולהסיר את {name}".',
    'Your account is waiting to be deleted, and this computer has not signed in since that was asked, so it cannot remove {name} now. Nothing was changed. To remove {name}, choose Keep my account and remove {name}.',
    'حسابك بانتظار الحذف، ولم يسجّل هذا الحاسوب الدخول منذ طلب ذلك، لذلك لا يمكنه إزالة {name} الآن. لم يتغير شيء. لإزالة {name}، اختر "الاحتفاظ بحسابي وإزالة {name}".',
  ),
  computersRemovalRefused: p(
    '{name} התחבר לחשבון שלך אחרי המחשב הזה, ולכן המחשב הזה לא יכול להסיר אותו. אפשר להתחבר שוב במחשב הזה ולנסות שוב.',
    '{name} signed in to your account more recently than this computer, so this computer cannot remove it. Sign in again on this computer, then try again.',
    'سجّل {name} الدخول إلى حسابك بعد هذا الحاسوب، لذلك لا يمكن لهذا الحاسوب إزالته. سجّل الدخول مرة أخرى على هذا الحاسوب ثم حاول مرة أخرى.',
  ),
  keepKeptNotRemoved: p(
    'החשבון שלך נשאר. {name} לא הוסר.',
    'Your account is kept. {name} was not removed.',
    'تم الاحتفاظ بحسابك. لم تتم إزالة {name}.',
  ),
  keepRemoveNeedsSignIn: p(
    'כדי להסיר את {name} צריך להתחבר מחדש בדפדפן.',
    'Removing {name} needs a new sign-in in your browser.',
    'تحتاج إزالة {name} إلى تسجيل دخول جديد في متصفحك.',
  ),
  keepRemoveThisComputerLimit: p(
    'המחשב הזה כבר הסיר היום את כל המחשבים שמותר לו. אפשר לנסות שוב אחרי {time}, או להסיר את {name} במחשב אחר שלך.',
    'This computer has removed as many computers as it may today. Try again after {time}, or remove {name} from another of your computers.',
    'أزال هذا الحاسوب اليوم كل ما يُسمح له بإزالته من حواسيب. حاول مرة أخرى بعد {time}، أو أزل {name} باستخدام حاسوب آخر من حواسيبك.',
  ),
  keepRemoveGone: p(
    '{name} כבר לא אחד מהמחשבים שלך.',
    '{name} is no longer one of your computers.',
    'لم يعد {name} من حواسيبك.',
  ),

  removeWorkspaceOffer: p(
    'הסרת סביבת העבודה מהמחשב הזה…',
    'Remove my workspace from this computer…',
    'إزالة مساحة عملي من هذا الحاسوب…',
  ),
  removeWorkspaceTitle: p(
    'הסרת סביבת העבודה מהמחשב הזה',
    'Remove your workspace from this computer',
    'إزالة مساحة عملك من هذا الحاسوب',
  ),
  removeWorkspaceBody: p(
    'כל מה שבסביבת העבודה יימחק מהמחשב הזה: הפתקים, הקבצים, חיבורי הדואר והמפתחות שלה. אי אפשר לבטל את זה. החשבון שלך והגיבויים שלך נשארים: עם מפתח השחזור, גיבוי מחזיר את סביבת העבודה, כאן או במחשב אחר.',
    'Everything in your workspace is deleted from this computer: its notes, files, mail connections and keys. This cannot be undone. Your account and your backups stay: with your recovery key, a backup brings your workspace back, here or on another computer.',
    'يُحذف كل ما في مساحة عملك من هذا الحاسوب: ملاحظاتها وملفاتها واتصالات بريدها ومفاتيحها. لا يمكن التراجع عن ذلك. يبقى حسابك ونسخك الاحتياطية كما هي: بمفتاح الاسترداد تعيد النسخة الاحتياطية مساحة عملك، هنا أو على حاسوب آخر.',
  ),
  removeWorkspaceBackupFirst: p(
    'שמירת גיבוי לפני ההסרה',
    'Save a backup first',
    'حفظ نسخة احتياطية أولًا',
  ),
  removeWorkspaceButton: p('הסרת סביבת העבודה', 'Remove the workspace', 'إزالة مساحة العمل'),
  removeWorkspaceTypeWord: p(
    'כדי לאשר, יש להקליד את המילה "{word}".',
    'Type {word} to confirm.',
    'اكتب كلمة "{word}" للتأكيد.',
  ),
  removeWorkspaceWord: p('מחיקה', 'delete', 'حذف'),
  removeWorkspaceNeverOpened: p(
    'סביבת העבודה הזאת עדיין לא נפתחה אף פעם, ואין בה שום דבר שלך.',
    'This workspace was never opened, and holds nothing of yours.',
    'لم تُفتح مساحة العمل هذه قط، ولا تحتوي على شيء يخصك.',
  ),
  removeWorkspaceKeychain: p(
    'גם המפתח של Kelvora בצרור המפתחות של ה-Mac יימחק.',
    "Kelvora's key in the keychain of this Mac is deleted too.",
    'يُحذف أيضًا مفتاح Kelvora من سلسلة المفاتيح على جهاز Mac هذا.',
  ),
  removingWorkspace: p('סביבת העבודה מוסרת…', 'Removing your workspace…', 'تتم إزالة مساحة عملك…'),
  removalUnfinishedBody: p(
    'ההסרה של סביבת העבודה התחילה ולא הושלמה. חלק ממנה כבר נמחק.',
    'Removing your workspace began and was not finished. A part of it is already deleted.',
    'بدأت إزالة مساحة عملك ولم تكتمل. حُذف جزء منها بالفعل.',
  ),
  removalUnfinishedLost: p(
    'מה שנותר כבר לא ניתן לפתיחה. אחרי השלמת ההסרה אפשר להתחיל מחדש.',
    'What is left can no longer be opened. Once it is removed, you can start anew.',
    'لم يعد من الممكن فتح ما تبقى. بعد إكمال الإزالة يمكنك البدء من جديد.',
  ),
  removalUnfinishedFinish: p('השלמת ההסרה', 'Finish removing it', 'إكمال الإزالة'),
  removalUnfinishedKeep: p('להשאיר את מה שנותר', 'Keep what is left', 'الاحتفاظ بما تبقى'),
} as const;
