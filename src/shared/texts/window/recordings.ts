import { p } from '../text-record.ts';

/** Notices, and a recording that runs while the workspace is closed or locked. */
export const RECORDING_TEXTS = {
  noticeTitle: p('הודעה', 'A message', 'رسالة'),
  removeOldComputer: p('הסרת הרישום הישן', 'Remove the old registration', 'إزالة التسجيل القديم'),
  recordingNoticeTitle: p('לגבי ההקלטה שלך', 'About your recording', 'بخصوص تسجيلك'),
  recordingSaved: p(
    'ההקלטה שהייתה פעילה כש-Kelvora ננעלה נמצאת בקבצים שלך.',
    'The recording that was running when Kelvora locked is in your files.',
    'التسجيل الذي كان جاريًا عندما قُفل Kelvora موجود في ملفاتك.',
  ),
  recordingMaybeNotSaved: p(
    'ייתכן שהקלטה לא נשמרה כש-Kelvora ננעלה.',
    'A recording may not have been saved when Kelvora locked.',
    'ربما لم يُحفظ تسجيل عندما قُفل Kelvora.',
  ),
  recordingNotSaved: p(
    'הייתה הקלטה פעילה כש-Kelvora ננעלה, ואי אפשר היה לשמור אותה.',
    'A recording was running when Kelvora locked, and could not be saved.',
    'كان هناك تسجيل جارٍ عندما قُفل Kelvora، وتعذّر حفظه.',
  ),
  recordingLostAtStop: p(
    'הייתה הקלטה פעילה מאחורי הנעילה כש-Kelvora נעצרה. ייתכן שלא נשמרה.',
    'A recording was running behind the lock when Kelvora stopped. It may not have been saved.',
    'كان هناك تسجيل جارٍ خلف القفل عندما توقف Kelvora. ربما لم يُحفظ.',
  ),

  recordingCloseMessage: p(
    'יש הקלטה פעילה. סגירת החלון עוצרת אותה ונועלת את Kelvora.',
    'A recording is running. Closing the window stops it and locks Kelvora.',
    'هناك تسجيل جارٍ. إغلاق النافذة يوقفه ويقفل Kelvora.',
  ),
  recordingQuitMessage: p(
    'יש הקלטה פעילה. סגירת Kelvora עוצרת אותה.',
    'A recording is running. Closing Kelvora stops it.',
    'هناك تسجيل جارٍ. إغلاق Kelvora يوقفه.',
  ),
  recordingSignOutMessage: p(
    'יש הקלטה פעילה. הניתוק נועל את Kelvora ועוצר אותה.',
    'A recording is running. Disconnecting locks Kelvora and stops it.',
    'هناك تسجيل جارٍ. قطع الاتصال يقفل Kelvora ويوقف التسجيل.',
  ),
  recordingBackupMessage: p(
    'יש הקלטה פעילה. הגיבוי עוצר אותה.',
    'A recording is running. The backup stops it.',
    'هناك تسجيل جارٍ. النسخ الاحتياطي يوقفه.',
  ),
  recordingRestoreMessage: p(
    'יש הקלטה פעילה. השחזור עוצר אותה.',
    'A recording is running. The restore stops it.',
    'هناك تسجيل جارٍ. الاستعادة توقفه.',
  ),
  recordingReloadMessage: p(
    'יש הקלטה פעילה. טעינת סביבת העבודה מחדש עוצרת אותה.',
    'A recording is running. Loading your workspace again stops it.',
    'هناك تسجيل جارٍ. إعادة تحميل مساحة عملك توقفه.',
  ),
  keepRecording: p('להמשיך להקליט', 'Keep recording', 'متابعة التسجيل'),
  stopAndClose: p('עצירה וסגירה', 'Stop and close', 'إيقاف وإغلاق'),
  stopAndCloseKelvora: p('עצירה וסגירת Kelvora', 'Stop and close Kelvora', 'إيقاف وإغلاق Kelvora'),
  stopAndBackUp: p('עצירה וגיבוי', 'Stop and back up', 'إيقاف ونسخ احتياطي'),
  stopAndRestore: p('עצירה ושחזור', 'Stop and restore', 'إيقاف واستعادة'),
  stopAndReload: p('עצירה וטעינה', 'Stop and load again', 'إيقاف وإعادة التحميل'),
  stopAndSignOut: p('עצירה וניתוק', 'Stop and disconnect', 'إيقاف وقطع الاتصال'),

  coverLine: p(
    'הקלטה פעילה מאחורי הנעילה.',
    'A recording is running behind the lock.',
    'هناك تسجيل جارٍ خلف القفل.',
  ),
  coverBound: p(
    'החלונות שלך נשארים פתוחים מאחורי הנעילה. לכל המאוחר בשעה {time}, Kelvora עוצרת את ההקלטה, שומרת אותה וסוגרת אותם.',
    'Your windows stay open behind the lock. By {time} at the latest, Kelvora stops the recording, saves it and closes them.',
    'تبقى نوافذك مفتوحة خلف القفل. بحلول {time} على أبعد تقدير، يوقف Kelvora التسجيل ويحفظه ويغلقها.',
  ),
  coverStopAndLock: p('עצירת ההקלטה ונעילה', 'Stop the recording and lock', 'إيقاف التسجيل والقفل'),
  coverSaving: p(
    'ההקלטה נשמרת, ואז Kelvora ננעלת.',
    'The recording is being saved, then Kelvora locks.',
    'يتم حفظ التسجيل، ثم يُقفل Kelvora.',
  ),
  coverForgotPinBody: p(
    'כדי להשתמש במפתח השחזור, צריך תחילה לעצור את ההקלטה ולנעול.',
    'To use your recovery key, first stop the recording and lock.',
    'لاستخدام مفتاح الاسترداد، أوقف التسجيل وأقفل أولًا.',
  ),
  coverStopSaveLock: p('עצירה, שמירה ונעילה', 'Stop, save and lock', 'إيقاف وحفظ وقفل'),
  coverNoticeTitle: p('Kelvora ננעלה', 'Kelvora locked', 'قُفل Kelvora'),
  coverNoticeBody: p(
    'הקלטה פעילה מאחורי הנעילה. לכל המאוחר בשעה {time} היא נעצרת ונשמרת.',
    'A recording is running behind the lock. By {time} at the latest it is stopped and saved.',
    'هناك تسجيل جارٍ خلف القفل. بحلول {time} على أبعد تقدير يُوقَف ويُحفظ.',
  ),
  coverTrayTooltip: p(
    'Kelvora נעולה, הקלטה פעילה',
    'Kelvora is locked, a recording is running',
    'Kelvora مقفل، وهناك تسجيل جارٍ',
  ),
  coverTrayLine: p(
    'הקלטה פעילה מאחורי הנעילה, לכל המאוחר עד {time}',
    'A recording is running behind the lock, until {time} at the latest',
    'هناك تسجيل جارٍ خلف القفل، حتى {time} على أبعد تقدير',
  ),
} as const;
