import { p } from '../text-record.ts';

/** Radio stations, and why one is not heard. */
export const RADIO_TEXTS = {
  radio: p('רדיו', 'Radio', 'الراديو'),
  findStation: p('תחנה, מדינה או סגנון', 'Station, country or style', 'محطة أو بلد أو نوع موسيقى'),
  searching: p('מחפשים…', 'Searching…', 'جارٍ البحث…'),
  noStations: p('לא נמצאו תחנות.', 'No stations were found.', 'لم يُعثر على أي محطة.'),
  tuning: p('מתחברים לתחנה…', 'Tuning in…', 'جارٍ الاتصال بالمحطة…'),
  playing: p('שידור חי', 'Live', 'بثّ مباشر'),
  stopped: p('ההשמעה נעצרה', 'Stopped', 'توقّف التشغيل'),
  play: p('השמעה', 'Play', 'تشغيل'),
  offline: p('אין חיבור לאינטרנט.', 'There is no internet connection.', 'لا يوجد اتصال بالإنترنت.'),
  noStationList: p(
    'אי אפשר להגיע כרגע לרשימת התחנות.',
    'The list of stations cannot be reached right now.',
    'يتعذّر الوصول إلى قائمة المحطات الآن.',
  ),
  noRadio: p(
    'אי אפשר להשתמש ברדיו כרגע.',
    'The radio cannot be used right now.',
    'لا يمكن استخدام الراديو الآن.',
  ),
  stationGone: p(
    'התחנה הזו כבר לא קיימת.',
    'This station no longer exists.',
    'لم تعد هذه المحطة موجودة.',
  ),
  stationSilent: p(
    'אי אפשר להגיע לתחנה הזו כרגע.',
    'This station cannot be reached right now.',
    'يتعذّر الوصول إلى هذه المحطة الآن.',
  ),
  stationUnplayable: p(
    'אי אפשר להשמיע כאן את השידור של התחנה הזו.',
    "This station's broadcast cannot be played here.",
    'لا يمكن تشغيل بثّ هذه المحطة هنا.',
  ),
  stationInsecure: p(
    'השידור של התחנה הזו לא מאובטח, ולכן אי אפשר להשמיע אותו.',
    'This station does not broadcast securely, so it cannot be played.',
    'بثّ هذه المحطة غير آمن، لذلك لا يمكن تشغيله.',
  ),
  stationBlocked: p(
    'התחנה הזו נחסמה כדי להגן עליך.',
    'This station was blocked to protect you.',
    'حُجبت هذه المحطة لحمايتك.',
  ),
  broadcastBroken: p('השידור נקטע.', 'The broadcast was interrupted.', 'انقطع البثّ.'),
};

/** The styles that most stations name, by their tags in the directory. */
export const STYLE_TEXTS = {
  news: p('חדשות', 'news', 'أخبار'),
  talk: p('אקטואליה', 'talk', 'حوارات'),
  sports: p('ספורט', 'sports', 'رياضة'),
  pop: p('פופ', 'pop', 'بوب'),
  rock: p('רוק', 'rock', 'روك'),
  jazz: p('ג׳אז', 'jazz', 'جاز'),
  blues: p('בלוז', 'blues', 'بلوز'),
  classical: p('קלאסית', 'classical', 'كلاسيكية'),
  electronic: p('אלקטרונית', 'electronic', 'إلكترونية'),
  culture: p('תרבות', 'culture', 'ثقافة'),
  quran: p('קוראן', 'quran', 'قرآن'),
};
