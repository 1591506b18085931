import { p } from '../text-record.ts';

/** Recordings, and what others see of the screen. */
export const RECORDINGS_TEXTS = {
  record: p('הקלטה', 'Record', 'تسجيل'),
  stopRecording: p('עצירה ושמירה', 'Stop and save', 'إيقاف وحفظ'),
  recordingIsKept: p(
    'מה שנאמר נשמר בקבצים שלך ולא מגיע לשום מקום אחר.',
    'What you say is saved in your files and goes nowhere else.',
    'ما تقوله يُحفظ في ملفاتك ولا يذهب إلى أي مكان آخر.',
  ),
  recordedNow: p('עדיין מוקלט', 'Still recording', 'لا يزال يُسجَّل'),
  noMicrophone: p(
    'אין מיקרופון שאפשר להשתמש בו.',
    'No microphone can be used.',
    'لا يوجد ميكروفون يمكن استخدامه.',
  ),
  recordingNotKept: p(
    'לא הצלחנו לשמור את ההקלטה במלואה.',
    'The recording could not be saved in full.',
    'تعذّر حفظ التسجيل كاملًا.',
  ),
  recordScreen: p('הקלטת המסך', 'Record the screen', 'تسجيل الشاشة'),
  screenRecording: p('הקלטת מסך', 'Screen recording', 'تسجيل شاشة'),
  endVoiceRecording: p('עצירת ההקלטה', 'Stop recording', 'إيقاف التسجيل'),
  endScreenRecording: p('עצירת הקלטת המסך', 'Stop recording the screen', 'إيقاف تسجيل الشاشة'),
  screenIsRecorded: p(
    'מה שבחרת להראות ומה שנאמר מוקלטים עכשיו. שניהם נשמרים בקבצים שלך.',
    'What you chose to show and what you say are being recorded. Both are saved in your files.',
    'يجري تسجيل ما اخترت عرضه وما تقوله، ويُحفظ كلاهما في ملفاتك.',
  ),
  screenAloneIsRecorded: p(
    'מה שבחרת להראות מוקלט עכשיו, בלי קול. ההקלטה נשמרת בקבצים שלך.',
    'What you chose to show is being recorded, without sound. The recording is saved in your files.',
    'يجري تسجيل ما اخترت عرضه من دون صوت، ويُحفظ التسجيل في ملفاتك.',
  ),
  voiceIsGone: p(
    'אין יותר מיקרופון. הקלטת המסך נמשכת בלי קול.',
    'The microphone is gone. The screen is still being recorded, without sound.',
    'لم يعد هناك ميكروفون. يستمر تسجيل الشاشة من دون صوت.',
  ),
  shareScreenQuestion: p('לשתף את המסך?', 'Share your screen?', 'هل تريد مشاركة شاشتك؟'),
  allIsSeen: p(
    'יראו את כל מה שמופיע בו, גם מה שייפתח אחר כך.',
    'Everything on it will be seen, including what is opened later.',
    'سيظهر كل ما عليها، بما في ذلك ما يُفتح لاحقًا.',
  ),
  shareScreen: p('שיתוף', 'Share', 'مشاركة'),
  recordScreenQuestion: p('להתחיל בהקלטה?', 'Start recording?', 'هل تريد بدء التسجيل؟'),
  allIsRecorded: p(
    'כל מה שמופיע בו יוקלט ויישמר בקבצים שלך. ההקלטה נפסקת כש-Kelvora ננעלת, גם אם היא ננעלת מעצמה.',
    'Everything on it will be recorded and saved in your files. The recording ends when Kelvora locks, also by itself.',
    'سيُسجَّل كل ما عليها ويُحفظ في ملفاتك. يتوقف التسجيل عندما يُقفل Kelvora، حتى لو قُفل تلقائيًا.',
  ),
  shareSound: p('כולל הקול של המחשב', "Include this computer's sound", 'مع صوت هذا الحاسوب'),
};
