import { p } from '../text-record.ts';

/** The PIN, the computer's key store, and the vault with its recovery key. */
export const SECRET_SENTENCES = {
  pinTooShort: p(
    'קוד ה-PIN קצר מדי: לפחות 6 תווים.',
    'The PIN is too short: at least 6 characters.',
    'رمز PIN قصير جدًا: 6 أحرف على الأقل.',
  ),
  pinTooLong: p(
    'קוד ה-PIN ארוך מדי: לכל היותר 64 תווים.',
    'The PIN is too long: at most 64 characters.',
    'رمز PIN طويل جدًا: 64 حرفًا على الأكثر.',
  ),
  pinCharacters: p(
    'יש בקוד ה-PIN תו שאי אפשר להשתמש בו, או רווח בהתחלה או בסוף.',
    "The PIN has a character that can't be used, or a space at its start or end.",
    'في رمز PIN حرف لا يمكن استخدامه، أو مسافة في أوله أو آخره.',
  ),
  pinTooSimple: p(
    'קל מדי לנחש את קוד ה-PIN הזה (תו אחד שחוזר, רצף כמו 123456, או תבנית קצרה שחוזרת). יש לבחור קוד אחר.',
    'This PIN is too easy to guess (one character again and again, a run like 123456, or a short pattern repeated). Choose another.',
    'من السهل تخمين رمز PIN هذا (حرف واحد متكرر، أو تسلسل مثل 123456، أو نمط قصير متكرر). اختر رمزًا آخر.',
  ),
  pinWrong: p('קוד ה-PIN שגוי.', 'The PIN is wrong.', 'رمز PIN غير صحيح.'),
  pinWait: p(
    'יותר מדי ניסיונות שגויים. אפשר לנסות שוב בעוד {time}.',
    'Too many wrong PINs. You can try again in {time}.',
    'محاولات خاطئة كثيرة. يمكنك المحاولة مرة أخرى بعد {time}.',
  ),
  pinNotSet: p(
    'עדיין לא נבחר קוד PIN במחשב הזה.',
    'No PIN was chosen on this computer yet.',
    'لم يُختر رمز PIN على هذا الحاسوب بعد.',
  ),
  pinNotChanged: p(
    'קוד ה-PIN לא הוחלף, כי Kelvora ננעלה לפני כן.',
    'Your PIN was not changed, since Kelvora locked first.',
    'لم يتغيّر رمز PIN، لأن Kelvora قُفل قبل ذلك.',
  ),
  recoveryKeyNotReplaced: p(
    'מפתח השחזור לא הוחלף, כי Kelvora נסגרה לפני שאישרת את החדש. רק הקודם בתוקף.',
    'Your recovery key was not replaced, since Kelvora closed before you confirmed the new one. Only the earlier one works.',
    'لم يتغيّر مفتاح الاسترداد، لأن Kelvora أُغلق قبل أن تؤكد الجديد. المفتاح السابق وحده صالح.',
  ),
  pinBusy: p(
    'קוד PIN אחר עדיין נבדק. אפשר לנסות שוב עוד רגע.',
    'Another PIN is still being checked. Try again in a moment.',
    'ما زال رمز PIN آخر قيد الفحص. حاول مرة أخرى بعد لحظات.',
  ),
  pinStorage: p(
    'Kelvora לא הצליחה לכתוב בתיקייה שלה במחשב הזה, ובלי זה אי אפשר לבדוק או לשמור קוד PIN. צריך לבדוק את ההרשאות של התיקייה ושיש מקום פנוי בכונן, ואז לנסות שוב.',
    'Kelvora could not write in its folder on this computer, and without that no PIN can be checked or saved. Check the permissions of the folder and that the drive has free space, then try again.',
    'لم يتمكن Kelvora من الكتابة في مجلده على هذا الحاسوب، ودون ذلك لا يمكن فحص رمز PIN أو حفظه. تحقق من أذونات المجلد ومن وجود مساحة فارغة على القرص، ثم حاول مرة أخرى.',
  ),

  keystoreUnavailable: p(
    'מאגר המפתחות המוגן של המחשב לא זמין כרגע, ולכן Kelvora לא פותחת את סביבת העבודה. שום דבר לא שונה. יש להיכנס למחשב כרגיל ולנסות שוב.',
    "This computer's protected key store is not available right now, so Kelvora does not open your workspace. Nothing was changed. Sign in to the computer normally and try again.",
    'مخزن المفاتيح المحمي في هذا الحاسوب غير متاح الآن، لذلك لا يفتح Kelvora مساحة عملك. لم يتغير شيء. سجّل الدخول إلى الحاسوب كالمعتاد وحاول مرة أخرى.',
  ),
  keystoreWeak: p(
    'מאגר המפתחות של המחשב הזה לא מוגן מספיק, ולכן Kelvora לא שומרת בו את המפתחות שלך. שום דבר לא שונה.',
    'The key store of this computer is not protected well enough, so Kelvora does not keep your keys in it. Nothing was changed.',
    'مخزن المفاتيح في هذا الحاسوب غير محمي بما يكفي، لذلك لا يحفظ Kelvora مفاتيحك فيه. لم يتغير شيء.',
  ),
  keystoreSelfCheck: p(
    'מאגר המפתחות של המחשב לא החזיר את מה שנשמר בו, ולכן Kelvora לא סומכת עליו. שום דבר לא שונה. אפשר להפעיל את המחשב מחדש ולנסות שוב.',
    'The key store of this computer did not give back what was put into it, so Kelvora does not rely on it. Nothing was changed. Restart the computer and try again.',
    'لم يُعد مخزن المفاتيح في هذا الحاسوب ما وُضع فيه، لذلك لا يعتمد عليه Kelvora. لم يتغير شيء. أعد تشغيل الحاسوب وحاول مرة أخرى.',
  ),

  keyDamaged: p(
    'המפתח של סביבת העבודה במחשב הזה ניזוק. שום דבר לא שונה. אפשר לפתוח אותה עם מפתח השחזור.',
    'The key of your workspace on this computer is damaged. Nothing was changed. Your recovery key opens the workspace.',
    'مفتاح مساحة عملك على هذا الحاسوب تالف. لم يتغير شيء. يمكنك فتحها بمفتاح الاسترداد.',
  ),
  keyUnopenable: p(
    'המחשב הזה לא יכול יותר לפתוח את המפתח של סביבת העבודה, למשל אחרי איפוס הסיסמה למחשב. שום דבר לא שונה. אפשר לפתוח אותה עם מפתח השחזור.',
    'This computer can no longer open the key of your workspace, for example after its password was reset. Nothing was changed. Your recovery key opens the workspace.',
    'لم يعد هذا الحاسوب قادرًا على فتح مفتاح مساحة عملك، مثلًا بعد إعادة تعيين كلمة مروره. لم يتغير شيء. يمكنك فتحها بمفتاح الاسترداد.',
  ),
  keyMissing: p(
    'המפתח של סביבת העבודה חסר במחשב הזה. שום דבר לא שונה. אפשר לפתוח אותה עם מפתח השחזור.',
    'The key of your workspace is missing on this computer. Nothing was changed. Your recovery key opens the workspace.',
    'مفتاح مساحة عملك مفقود من هذا الحاسوب. لم يتغير شيء. يمكنك فتحها بمفتاح الاسترداد.',
  ),
  keyMismatch: p(
    'המפתח במחשב הזה שייך לסביבת עבודה אחרת. שום דבר לא שונה. אפשר לפתוח את שלך עם מפתח השחזור.',
    'The key on this computer belongs to another workspace. Nothing was changed. Your recovery key opens yours.',
    'المفتاح الموجود على هذا الحاسوب تابع لمساحة عمل أخرى. لم يتغير شيء. يمكنك فتح مساحتك بمفتاح الاسترداد.',
  ),

  recoveryMalformed: p(
    'זה לא מפתח שחזור. במפתח שחזור יש 32 אותיות אנגליות וספרות, בדרך כלל ב-8 קבוצות של 4.',
    'This is not a recovery key. A recovery key has 32 English letters and digits, usually in 8 groups of 4.',
    'هذا ليس مفتاح استرداد. يتكون مفتاح الاسترداد من 32 من الأحرف الإنجليزية والأرقام، عادةً في 8 مجموعات من 4.',
  ),
  recoveryMistyped: p(
    'יש טעות הקלדה במפתח השחזור. כדאי להשוות אותו למה שנרשם ולנסות שוב.',
    'The recovery key has a typing mistake. Compare it with what you wrote down and try again.',
    'في مفتاح الاسترداد خطأ مطبعي. قارنه بما كتبته وحاول مرة أخرى.',
  ),
  recoveryWrong: p(
    'זה לא מפתח השחזור שצריך כאן.',
    'This is not the recovery key that is needed here.',
    'ليس هذا مفتاح الاسترداد المطلوب هنا.',
  ),
  recoverySuperseded: p(
    'מפתח שחזור חדש יותר החליף את המפתח הזה. יש לרשום את המפתח שמוצג עכשיו.',
    'A newer recovery key has taken the place of this one. Write down the one shown now.',
    'حلّ مفتاح استرداد أحدث محل هذا المفتاح. اكتب المفتاح المعروض الآن.',
  ),
  recoveryRecordDamaged: p(
    'רשומת השחזור של סביבת העבודה ניזוקה, ולכן מפתח השחזור לא יכול לפתוח אותה כאן. שום דבר לא שונה. אפשר לשחזר מגיבוי או לפנות לתמיכה.',
    'The recovery record of your workspace is damaged, so the recovery key cannot open it here. Nothing was changed. Restore from a backup or contact support.',
    'سجل استرداد مساحة عملك تالف، لذلك لا يمكن لمفتاح الاسترداد فتحها هنا. لم يتغير شيء. استعد من نسخة احتياطية أو تواصل مع الدعم.',
  ),
  recoveryForeign: p(
    'רשומת השחזור במחשב הזה שייכת לסביבת עבודה אחרת. שום דבר לא שונה.',
    'The recovery record on this computer belongs to another workspace. Nothing was changed.',
    'سجل الاسترداد على هذا الحاسوب تابع لمساحة عمل أخرى. لم يتغير شيء.',
  ),
  recoveryNewer: p(
    'רשומת השחזור נוצרה בגרסה חדשה יותר של Kelvora. יש לעדכן את Kelvora ולנסות שוב. שום דבר לא שונה.',
    'The recovery record was made by a newer version of Kelvora. Update Kelvora and try again. Nothing was changed.',
    'أُنشئ سجل الاسترداد بإصدار أحدث من Kelvora. حدّث Kelvora وحاول مرة أخرى. لم يتغير شيء.',
  ),
  recoveryNone: p(
    'לסביבת העבודה הזאת אין עדיין מפתח שחזור.',
    'This workspace has no recovery key yet.',
    'ليس لمساحة العمل هذه مفتاح استرداد بعد.',
  ),
  recoveryNotNeeded: p(
    'המפתח של סביבת העבודה תקין, ואין צורך במפתח השחזור. אפשר לפתוח שוב את Kelvora.',
    'The key of your workspace is in order, so the recovery key is not needed. Open Kelvora again.',
    'مفتاح مساحة عملك سليم، ولا حاجة إلى مفتاح الاسترداد. افتح Kelvora مرة أخرى.',
  ),
  adoptionRefused: p(
    'רשומת השחזור מהגיבוי לא מתאימה למחשב הזה, ולכן לא הוחלפה. שום דבר לא שונה.',
    'The recovery record of the backup does not fit this computer, so it was not taken over. Nothing was changed.',
    'سجل الاسترداد في النسخة الاحتياطية لا يناسب هذا الحاسوب، لذلك لم يُعتمد. لم يتغير شيء.',
  ),
} as const;
