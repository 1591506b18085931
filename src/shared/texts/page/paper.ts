import { p } from '../text-record.ts';

/** Paper: what is printed, made a PDF or scanned. */
export const PAPER_TEXTS = {
  copyWithLook: p('העתקה עם העיצוב', 'Copy with formatting', 'نسخ مع التنسيق'),
  textCopied: p('הועתק.', 'Copied.', 'تم النسخ.'),
  pdfToFiles: p('שמירה כ-PDF בקבצים שלך', 'Save as PDF in your files', 'حفظ كملف PDF في ملفاتك'),
  pdfToComputer: p(
    'שמירה כ-PDF במחשב הזה…',
    'Save as PDF on this computer…',
    'حفظ كملف PDF على هذا الحاسوب…',
  ),
  makingPdf: p('מכינים את ה-PDF…', 'Making the PDF…', 'جارٍ إعداد ملف PDF…'),
  pdfTooLate: p(
    'זה נמשך זמן רב מדי, ולכן הופסק.',
    'This took too long, so it was stopped.',
    'استغرق ذلك وقتًا طويلًا، فأُوقف.',
  ),
  scan: p('סורק', 'Scanner', 'الماسح الضوئي'),
  lookingForScanners: p('מחפשים סורקים…', 'Looking for scanners…', 'جارٍ البحث عن ماسحات ضوئية…'),
  noScanners: p(
    'לא נמצא סורק. האם הוא דולק?',
    'No scanner was found. Is it switched on?',
    'لم يُعثر على ماسح ضوئي. هل هو قيد التشغيل؟',
  ),
  noScanningProgram: p(
    'כדי לסרוק צריך במחשב הזה את התוכנה החינמית NAPS2.',
    'To scan, you need the free program NAPS2 on this computer.',
    'للمسح الضوئي تحتاج إلى البرنامج المجاني NAPS2 على هذا الحاسوب.',
  ),
  noScanningHere: p(
    'ב-Linux אי אפשר לסרוק מתוך Kelvora.',
    'Kelvora cannot scan on Linux.',
    'لا يمكن المسح الضوئي من Kelvora على Linux.',
  ),
  whereSearched: p('איפה Kelvora חיפשה', 'Where Kelvora looked', 'أين بحث Kelvora'),
  getScanningProgram: p('הורדת NAPS2…', 'Get NAPS2…', 'الحصول على NAPS2…'),
  paperPlace: p('הנייר', 'Paper', 'الورق'),
  onGlass: p('על הזכוכית', 'On the glass', 'على الزجاج'),
  inFeeder: p('במזין', 'In the feeder', 'في وحدة التغذية'),
  bothSides: p('במזין, משני הצדדים', 'In the feeder, both sides', 'في وحدة التغذية، على الوجهين'),
  footOfSheet: p(
    'בדף A4 שני הסנטימטרים התחתונים אינם נסרקים.',
    'Of an A4 sheet the lowest 2 cm are not scanned.',
    'في ورقة A4 لا يُمسح السنتيمتران الأخيران في الأسفل.',
  ),
  colours: p('צבעים', 'Colours', 'الألوان'),
  colour: p('צבעוני', 'Colour', 'ملوّن'),
  grey: p('גווני אפור', 'Grey', 'تدرّج رمادي'),
  blackAndWhite: p('שחור-לבן', 'Black and white', 'أبيض وأسود'),
  resolution: p('רזולוציה', 'Resolution', 'الدقة'),
  dotsPerInch: p('{count} נקודות לאינץ׳', '{count} dots per inch', '{count} نقطة في البوصة'),
  scanNow: p('סריקה', 'Scan', 'مسح ضوئي'),
  scanning: p('סורקים…', 'Scanning…', 'جارٍ المسح…'),
  scannerSays: p(
    'הודעת הסורק: {words}',
    'The scanner says: {words}',
    'رسالة الماسح الضوئي: {words}',
  ),
  scanTooLate: p(
    'הסריקה נמשכה זמן רב מדי, ולכן הופסקה.',
    'The scan took too long, so it was stopped.',
    'استغرق المسح وقتًا طويلًا، فأُوقف.',
  ),
  nothingScanned: p(
    'לא נסרק דבר. יש נייר בסורק?',
    'Nothing was scanned. Is there paper in the scanner?',
    'لم يُمسح شيء. هل يوجد ورق في الماسح الضوئي؟',
  ),
  scanTooLarge: p(
    'הסריקה הזאת גדולה מדי. אפשר לבחור רזולוציה נמוכה יותר.',
    'This scan is too large. Choose a lower resolution.',
    'هذا المسح كبير جدًا. اختر دقة أقل.',
  ),
  scannerNotUsable: p(
    'אי אפשר להשתמש כאן בסורק הזה.',
    'This scanner cannot be used here.',
    'لا يمكن استخدام هذا الماسح الضوئي هنا.',
  ),
};
