import { LOCAL_HOST } from '../../contracts/local-constants.ts';
import { p } from '../text-record.ts';

/** Why the program or the workspace did not start. */
export const START_SENTENCES = {
  addressConflict: p(
    'הגדרה אחרת במחשב הזה תופסת את הכתובת המקומית של Kelvora, ולכן סביבת העבודה לא נפתחה. שום דבר לא שונה. אפשר לפנות למי שמנהל את המחשב.',
    "Another setting of this computer takes Kelvora's local address, so your workspace was not opened. Nothing was changed. Ask whoever manages the computer.",
    'يستخدم إعداد آخر في هذا الحاسوب العنوان المحلي لـ Kelvora، لذلك لم تُفتح مساحة عملك. لم يتغير شيء. اسأل من يدير الحاسوب.',
  ),
  proxy: p(
    `הגדרות ה-proxy של המחשב הזה היו שולחות את הכתובת המקומית של Kelvora לשרת proxy, ולכן סביבת העבודה לא נפתחה. אפשר לבקש ממי שמנהל את המחשב לתת ל-Kelvora להגיע ישירות אל ${LOCAL_HOST}.`,
    `This computer's proxy settings would send Kelvora's local address to a proxy server, so your workspace was not opened. Ask whoever manages the computer to let Kelvora reach ${LOCAL_HOST} directly.`,
    `إعدادات الوكيل (proxy) في هذا الحاسوب كانت سترسل العنوان المحلي لـ Kelvora إلى خادم وكيل، لذلك لم تُفتح مساحة عملك. اطلب ممن يدير الحاسوب السماح لـ Kelvora بالوصول مباشرة إلى ${LOCAL_HOST}.`,
  ),
  secondCopy: p(
    'Kelvora כבר פתוחה במחשב הזה.',
    'Kelvora is already open on this computer.',
    'Kelvora مفتوح بالفعل على هذا الحاسوب.',
  ),
  diskWithoutLocks: p(
    'הכונן שבו נשמרת סביבת העבודה לא מאפשר לתוכנות לנעול קבצים, כמו חלק מכונני הרשת. בלי זה היא עלולה להיפתח פעמיים ולהינזק, ולכן לא נפתחה. אפשר לפנות למי שמנהל את המחשב.',
    'The drive that keeps your workspace does not let programs lock files, like some network drives. Without that it could be opened twice and damaged, so it was not opened. Ask whoever manages the computer.',
    'القرص الذي تُحفظ فيه مساحة عملك لا يسمح للبرامج بقفل الملفات، مثل بعض أقراص الشبكة. دون ذلك قد تُفتح مرتين وتتلف، لذلك لم تُفتح. اسأل من يدير الحاسوب.',
  ),
  closing: p('Kelvora נסגרת.', 'Kelvora is closing.', 'يتم إغلاق Kelvora.'),

  appIncomplete: p(
    'העותק הזה של Kelvora חסר או ניזוק. יש להתקין אותו שוב.',
    'This copy of Kelvora is incomplete or damaged. Install it again.',
    'هذه النسخة من Kelvora ناقصة أو تالفة. ثبّتها مرة أخرى.',
  ),
  appNoAccountService: p(
    'העותק הזה של Kelvora נבנה בלי הכתובת של שירות החשבונות של Vimra.',
    'This copy of Kelvora was built without the address of the Vimra account service.',
    'بُنيت هذه النسخة من Kelvora دون عنوان خدمة حسابات Vimra.',
  ),
  partNeverReady: p(
    'חלק של Kelvora ({part}) לא עלה בזמן.',
    'A part of Kelvora ({part}) did not start in time.',
    'لم يبدأ جزء من Kelvora ({part}) في الوقت المناسب.',
  ),
  partCrashed: p(
    'חלק של Kelvora ({part}) נעצר שוב ושוב. אפשר לנסות שוב. אם זה קורה שוב, יש להתקין את Kelvora מחדש מהאתר: מה ששמרת נשאר במחשב הזה.',
    'A part of Kelvora ({part}) stopped again and again. Try again. If it happens again, install Kelvora again from the website: what you saved stays on this computer.',
    'توقف جزء من Kelvora ({part}) مرارًا. حاول مرة أخرى. إذا تكرر ذلك، فثبّت Kelvora من جديد من الموقع: ما حفظته يبقى على هذا الحاسوب.',
  ),
  partLaunchFailed: p(
    'אי אפשר היה להפעיל חלק של Kelvora ({part}). ייתכן שההתקנה לא שלמה.',
    'A part of Kelvora ({part}) could not be started. The installation may be incomplete.',
    'تعذّر تشغيل جزء من Kelvora ({part}). قد يكون التثبيت غير مكتمل.',
  ),
  partFatal: p(
    'חלק של Kelvora ({part}) דיווח על בעיה שהפעלה מחדש לא תפתור.',
    'A part of Kelvora ({part}) reported a problem that a restart cannot fix.',
    'أبلغ جزء من Kelvora ({part}) عن مشكلة لا تحلها إعادة التشغيل.',
  ),

  engineNewer: p(
    'סביבת העבודה נשמרה בגרסה חדשה יותר של Kelvora. יש לעדכן את Kelvora כדי לפתוח אותה. שום דבר לא שונה.',
    'Your workspace was saved by a newer version of Kelvora. Update Kelvora to open it. Nothing was changed.',
    'حُفظت مساحة عملك بإصدار أحدث من Kelvora. حدّث Kelvora لفتحها. لم يتغير شيء.',
  ),
  engineDiverged: p(
    'מסד הנתונים של סביבת העבודה לא מתאים לגרסה הזאת של Kelvora. שום דבר לא שונה. אפשר לפנות לתמיכה.',
    'The database of your workspace does not fit this version of Kelvora. Nothing was changed. Contact support.',
    'قاعدة بيانات مساحة عملك لا تناسب هذا الإصدار من Kelvora. لم يتغير شيء. تواصل مع الدعم.',
  ),
  upgradeFailed: p(
    'עדכון סביבת העבודה לא הצליח. היא נשארה כפי שהייתה. אפשר לנסות שוב.',
    'Your workspace could not be updated. It is as it was. Try again.',
    'تعذّر تحديث مساحة عملك. بقيت كما كانت. حاول مرة أخرى.',
  ),
  upgradeNoSpace: p(
    'אין מספיק מקום פנוי לעדכון סביבת העבודה: לפני העדכון נשמר עותק של כולה. יש לפנות מקום ולהפעיל שוב את Kelvora. שום דבר לא שונה.',
    'There is not enough free space to update your workspace: a copy of the whole workspace is saved before the update. Free up space and start Kelvora again. Nothing was changed.',
    'لا توجد مساحة فارغة كافية لتحديث مساحة عملك: تُحفظ نسخة منها كلها قبل التحديث. أفرغ مساحة وشغّل Kelvora مرة أخرى. لم يتغير شيء.',
  ),
  upgradeNoSpaceNumbers: p(
    'כדי לעדכן את סביבת העבודה בבטחה, Kelvora צריך {needed} של מקום פנוי בכונן הזה: לפני העדכון נשמר עותק של כל סביבת העבודה. כרגע פנויים {free}. פנה לפחות {missing} והפעל שוב את Kelvora. שום דבר לא שונה.',
    'Kelvora needs {needed} of free space on this drive to update your workspace safely: before the update it saves a copy of the whole workspace. {free} is free now. Free up at least {missing} and start Kelvora again. Nothing was changed.',
    'يحتاج Kelvora إلى {needed} من المساحة الفارغة على هذا القرص لتحديث مساحة عملك بأمان: قبل التحديث تُحفظ نسخة من مساحة العمل كلها. المتاح الآن {free}. أفرغ {missing} على الأقل وشغّل Kelvora مرة أخرى. لم يتغير شيء.',
  ),
  upgradeBackupUnverified: p(
    'העותק שנשמר לפני העדכון לא עבר את הבדיקה, ולכן סביבת העבודה לא עודכנה. היא נשארה כפי שהייתה. אפשר לנסות שוב.',
    'The copy saved before the update did not pass its check, so your workspace was not updated. It is as it was. Try again.',
    'لم تجتز النسخة المحفوظة قبل التحديث الفحص، لذلك لم تُحدَّث مساحة عملك. بقيت كما كانت. حاول مرة أخرى.',
  ),
  restoreUndone: p(
    'שחזור נקטע באמצע ואי אפשר היה להשלים אותו. סביבת העבודה חזרה למצבה הקודם.',
    'A restore was interrupted and could not be finished. Your workspace is as it was before it.',
    'انقطعت عملية استعادة ولم يمكن إتمامها. عادت مساحة عملك كما كانت قبلها.',
  ),
  diskFull: p(
    'הכונן שבו נמצאת סביבת העבודה מלא. יש לפנות בו מקום ולנסות שוב.',
    'The drive that holds your workspace is full. Free up space on it and try again.',
    'القرص الذي توجد عليه مساحة عملك ممتلئ. أفرغ مساحة عليه وحاول مرة أخرى.',
  ),
  folderRefused: p(
    'Kelvora לא הצליחה לקרוא או לשנות קבצים בתיקייה של סביבת העבודה. צריך לבדוק את ההרשאות של התיקייה ושהכונן לא מוגן מפני כתיבה, ואז לפתוח שוב את Kelvora.',
    'Kelvora could not read or change files in the folder of your workspace. Check the permissions of the folder and that its drive is not write-protected, then open Kelvora again.',
    'لم يتمكن Kelvora من قراءة ملفات في مجلد مساحة عملك أو تغييرها. تحقق من أذونات المجلد ومن أن القرص غير محمي من الكتابة، ثم افتح Kelvora من جديد.',
  ),
  engineOther: p(
    'אי אפשר היה לפתוח את מסד הנתונים של סביבת העבודה.',
    'The database of your workspace could not be opened.',
    'تعذّر فتح قاعدة بيانات مساحة عملك.',
  ),
} as const;
