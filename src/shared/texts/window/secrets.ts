import { p } from '../text-record.ts';

/** The recovery key, the PIN and the lock. */
export const SECRET_TEXTS = {
  recoveryKeyTitle: p('מפתח השחזור שלך', 'Your recovery key', 'مفتاح الاسترداد الخاص بك'),
  recoveryKeyBody: p(
    'יש לרשום אותו ולשמור במקום בטוח, לא במחשב הזה. אם קוד ה-PIN יישכח או שהמחשב יאבד את המפתח של סביבת העבודה, רק מפתח השחזור יפתח אותה. הוא מוצג פעם אחת בלבד.',
    'Write it down and keep it somewhere safe, not on this computer. If you forget your PIN or this computer loses its own key, only the recovery key opens your workspace. It is shown only once.',
    'اكتبه واحفظه في مكان آمن، ليس على هذا الحاسوب. إذا نسيت رمز PIN أو فقد الحاسوب مفتاح مساحة العمل، فلن يفتحها إلا مفتاح الاسترداد. يُعرض مرة واحدة فقط.',
  ),
  recoveryKeyOfEarlierBackup: p(
    'אם כבר יש לך גיבוי של Kelvora, יש לשמור גם את המפתח שלו: רק הוא פותח את הגיבוי.',
    'If you already have a Kelvora backup, keep its key too: nothing else opens that backup.',
    'إذا كانت لديك نسخة احتياطية من Kelvora، فاحتفظ بمفتاحها أيضًا: لا يفتحها غيره.',
  ),
  recoveryKeyWritten: p('רשמתי את המפתח', 'I have written it down', 'لقد كتبته'),
  recoveryKeyWaiting: p(
    'המפתח יוצג מיד.',
    'The key will be shown in a moment.',
    'سيُعرض المفتاح بعد لحظة.',
  ),
  macScreenShare: p(
    'המפתח עלול להיראות בשיתוף או בהקלטה של המסך. כדאי להפסיק אותם לפני שממשיכים.',
    'The key can be seen when your screen is shared or recorded. Stop that first.',
    'قد يظهر المفتاح عند مشاركة شاشتك أو تسجيلها. أوقف ذلك أولًا.',
  ),
  recoveryKeyLabel: p('מפתח שחזור', 'Recovery key', 'مفتاح الاسترداد'),

  recoverKeyTitle: p(
    'צריך את מפתח השחזור שלך',
    'Your recovery key is needed',
    'مفتاح الاسترداد مطلوب',
  ),
  recoverKeyBody: p(
    'המחשב הזה לא יכול לפתוח יותר את המפתח של סביבת העבודה. מפתח השחזור שרשמת פותח אותה. שום דבר לא אבד.',
    'This computer can no longer open the key of your workspace. The recovery key that you wrote down opens it. Nothing is lost.',
    'لم يعد هذا الحاسوب قادرًا على فتح مفتاح مساحة عملك. مفتاح الاسترداد الذي كتبته يفتحها. لم يُفقد شيء.',
  ),
  backupKeyBody: p(
    'יש להקליד את מפתח השחזור שהיה בתוקף כשהגיבוי נוצר. אחר כך Kelvora תיפתח שוב עם סביבת העבודה שבגיבוי.',
    'Type the recovery key that was yours when this backup was made. Kelvora then opens again with its workspace.',
    'أدخل مفتاح الاسترداد الذي كان لديك عند إنشاء هذه النسخة الاحتياطية. بعد ذلك يُفتح Kelvora من جديد بمساحة العمل الموجودة فيها.',
  ),
  recoverKeyButton: p('פתיחה עם המפתח', 'Open with the key', 'الفتح بالمفتاح'),

  pinSetupTitle: p('בחירת קוד PIN', 'Choose a PIN', 'اختر رمز PIN'),
  pinSetupBody: p(
    'עם קוד ה-PIN הזה פותחים את Kelvora במחשב הזה. לפחות 6 תווים: ספרות או משפט.',
    'You will open Kelvora on this computer with this PIN. At least 6 characters: digits or a phrase.',
    'ستفتح Kelvora على هذا الحاسوب برمز PIN هذا. 6 أحرف على الأقل: أرقام أو عبارة.',
  ),
  recoveryKeyReplaces: p(
    'אחרי האישור שום מפתח שחזור שנרשם קודם לא יפתח את סביבת העבודה.',
    'Once you confirm this key, none that you wrote down before opens your workspace.',
    'بعد تأكيد هذا المفتاح لن يفتح مساحة عملك أي مفتاح كتبته من قبل.',
  ),
  recoveryKeyOfBackups: p(
    'אם כבר יש גיבויים, במחשב אחר הם נפתחים רק עם הקודם. לכן צריך לגבות מחדש מיד אחרי הרישום.',
    'If you have backups already, they open on another computer only with the earlier key. So make a new one as soon as you have written this key down.',
    'إن كانت لديك نسخ احتياطية، فلا تُفتح على حاسوب آخر إلا بالمفتاح السابق. لذلك أنشئ نسخة احتياطية جديدة فور كتابة هذا المفتاح.',
  ),
  recoveryKeyKeep: p(
    'להישאר עם המפתח הקודם',
    'Stay with the earlier key',
    'البقاء مع المفتاح السابق',
  ),
  recoveryKeyRenewOffer: p('מפתח שחזור חדש…', 'New recovery key…', 'مفتاح استرداد جديد…'),
  recoveryKeyRenewTitle: p('מפתח שחזור חדש', 'New recovery key', 'مفتاح استرداد جديد'),
  recoveryKeyRenewBody: p(
    'אם מפתח השחזור אבד, אפשר לקבל כאן מפתח חדש. הקודם נשאר בתוקף עד שהחדש נרשם.',
    'If you have lost your recovery key, you get a new one here. The earlier one stays good until you have written down the new one.',
    'إذا ضاع مفتاح الاسترداد، يمكنك الحصول هنا على مفتاح جديد. يبقى السابق صالحًا حتى تكتب الجديد.',
  ),
  pinChangeTitle: p('החלפת קוד ה-PIN', 'Change your PIN', 'تغيير رمز PIN'),
  pinNowLabel: p('קוד ה-PIN הנוכחי', 'Your PIN now', 'رمز PIN الحالي'),
  pinNewLabel: p('קוד PIN חדש', 'New PIN', 'رمز PIN الجديد'),
  pinChangeButton: p('החלפת הקוד', 'Change the PIN', 'تغيير الرمز'),
  pinChanged: p('קוד ה-PIN הוחלף.', 'Your PIN was changed.', 'تم تغيير رمز PIN.'),
  pinLabel: p('קוד PIN', 'PIN', 'رمز PIN'),
  pinHadLetters: p(
    'הוקלדו אותיות. כדאי לבדוק אותן ואת שפת המקלדת.',
    'Letters were typed. Check them, and the language of the keyboard.',
    'كُتبت حروف. تحقق منها ومن لغة لوحة المفاتيح.',
  ),
  showPin: p('הצגת קוד ה-PIN', 'Show the PIN', 'إظهار رمز PIN'),
  hidePin: p('הסתרת קוד ה-PIN', 'Hide the PIN', 'إخفاء رمز PIN'),
  pinRepeatLabel: p('אותו קוד PIN שוב', 'The same PIN again', 'رمز PIN نفسه مرة أخرى'),
  pinMismatch: p('שני הקודים לא זהים.', 'The two PINs are not the same.', 'الرمزان غير متطابقين.'),
  pinSetupButton: p('שמירת קוד ה-PIN', 'Save the PIN', 'حفظ رمز PIN'),
  pinSetupProof: p(
    'כדי לבחור קוד PIN חדש, יש להקליד תחילה את מפתח השחזור.',
    'To choose a new PIN, first type your recovery key.',
    'لاختيار رمز PIN جديد، أدخل مفتاح الاسترداد أولًا.',
  ),
  pinSetupProofFirst: p(
    'כדי לבחור קוד PIN, יש להקליד תחילה את מפתח השחזור שהוצג כאן בהתחלה. אם שוחזר כאן גיבוי, יש להקליד במקומו את המפתח שפתח אותו.',
    'To choose a PIN, first type the recovery key that was shown here at the beginning. If a backup was restored here, type the key that opened it instead.',
    'لاختيار رمز PIN، أدخل أولًا مفتاح الاسترداد الذي عُرض هنا في البداية. إذا استُعيدت هنا نسخة احتياطية، فأدخل بدلًا منه المفتاح الذي فتحها.',
  ),
  useRecoveryKey: p(
    'המשך עם מפתח השחזור',
    'Continue with the recovery key',
    'المتابعة بمفتاح الاسترداد',
  ),
  lockedTitle: p('Kelvora נעולה', 'Kelvora is locked', 'Kelvora مقفل'),
  lockedBody: p(
    'סביבת העבודה נפתחת עם קוד ה-PIN שלך.',
    'Your PIN opens your workspace.',
    'يفتح رمز PIN الخاص بك مساحة عملك.',
  ),
  lockedButton: p('פתיחה', 'Open', 'فتح'),
  forgotPin: p('שכחתי את קוד ה-PIN', 'I forgot my PIN', 'نسيت رمز PIN'),
  forgotPinBody: p(
    'מפתח השחזור שרשמת פותח את סביבת העבודה. אחר כך בוחרים קוד PIN חדש.',
    'The recovery key that you wrote down opens your workspace. After that you choose a new PIN.',
    'مفتاح الاسترداد الذي كتبته يفتح مساحة عملك. بعد ذلك تختار رمز PIN جديدًا.',
  ),
  noRecoveryKeyLink: p(
    'גם מפתח השחזור לא אצלי',
    "I don't have my recovery key either",
    'ليس لديّ مفتاح الاسترداد أيضًا',
  ),
  noWayInTitle: p(
    'בלי קוד PIN ובלי מפתח שחזור',
    'Without the PIN and the recovery key',
    'دون رمز PIN ودون مفتاح الاسترداد',
  ),
  noWayInBody: p(
    'בלי אחד מהשניים אף אחד לא יכול לפתוח את סביבת העבודה, גם לא Vimra. כך היא נשארת שלך בלבד.',
    'Without one of the two nobody can open your workspace, not even Vimra. That is what keeps it yours alone.',
    'دون أحدهما لا يمكن لأحد فتح مساحة عملك، ولا حتى Vimra. هذا ما يبقيها لك وحدك.',
  ),
  noWayInStillBody: p(
    'כדאי לחפש את המפתח בין הניירות החשובים ובמנהל הסיסמאות: 32 אותיות אנגליות וספרות. שום דבר לא נמחק, ואפשר לנסות בכל זמן.',
    'Look for the key among your important papers and in your password manager: 32 English letters and digits. Nothing is deleted, and you can try at any time.',
    'ابحث عن المفتاح بين أوراقك المهمة وفي مدير كلمات المرور: 32 من الأحرف الإنجليزية والأرقام. لا يُحذف شيء، ويمكنك المحاولة في أي وقت.',
  ),
  noWayInStartOverBody: p(
    'כדי להתחיל מחדש, Kelvora נסגרת ומראה את התיקייה של סביבת העבודה. אפשר להעביר אותה למקום אחר ולפתוח שוב את Kelvora. כדאי לשמור אותה: אם המפתח יימצא, הוא יפתח אותה.',
    'To start over, Kelvora closes and shows the folder of your workspace. Move it somewhere else and open Kelvora again. Keep it: if the key turns up, it opens it.',
    'للبدء من جديد، يُغلق Kelvora ويعرض مجلد مساحة عملك. انقله إلى مكان آخر وافتح Kelvora مرة أخرى. احتفظ به: إذا وُجد المفتاح فسيفتحه.',
  ),
  keyLostBody: p(
    'המפתח של סביבת העבודה אבד, ושום דבר במחשב הזה לא יכול להחזיר אותו. אם יש לך גיבוי, מפתח השחזור פותח אותו.',
    'The key of your workspace is lost, and nothing on this computer can bring it back. If you have a backup, your recovery key opens it.',
    'فُقد مفتاح مساحة عملك، ولا شيء على هذا الحاسوب يمكنه استعادته. إذا كانت لديك نسخة احتياطية، فإن مفتاح الاسترداد يفتحها.',
  ),
  keyLostStartOverBody: p(
    'כדי להתחיל מחדש או לשחזר מגיבוי, Kelvora נסגרת ומראה את התיקייה של סביבת העבודה. יש להעביר אותה למקום אחר ולפתוח שוב את Kelvora.',
    'To start over or to restore a backup, Kelvora closes and shows the folder of your workspace. Move it somewhere else and open Kelvora again.',
    'للبدء من جديد أو لاستعادة نسخة احتياطية، يُغلق Kelvora ويعرض مجلد مساحة عملك. انقله إلى مكان آخر وافتح Kelvora مرة أخرى.',
  ),
  noWayInFoundKey: p('מצאתי את מפתח השחזור', 'I found my recovery key', 'وجدت مفتاح الاسترداد'),
  noWayInShowFolder: p(
    'סגירת Kelvora והצגת התיקייה',
    'Close Kelvora and show the folder',
    'إغلاق Kelvora وعرض المجلد',
  ),
  pinUnreadableTitle: p('צריך לבחור קוד PIN חדש', 'A new PIN is needed', 'يلزم رمز PIN جديد'),
  pinUnreadableBody: p(
    'המחשב הזה לא יכול לקרוא יותר את קוד ה-PIN שלך. יש להקליד את מפתח השחזור, ואז לבחור קוד PIN חדש.',
    'This computer can no longer read your PIN. Type your recovery key, then choose a new PIN.',
    'لم يعد هذا الحاسوب قادرًا على قراءة رمز PIN الخاص بك. أدخل مفتاح الاسترداد، ثم اختر رمز PIN جديدًا.',
  ),
} as const;
