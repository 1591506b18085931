import { p } from '../text-record.ts';

/** The window, its desk, and rooms that stand elsewhere. */
export const DESK_TEXTS = {
  rooms: p('מה לפתוח', 'What to open', 'ما الذي تريد فتحه'),
  emptyDesk: p(
    'אפשר לפתוח משהו בסרגל שלמעלה.',
    'Open something in the bar above.',
    'افتح شيئًا من الشريط في الأعلى.',
  ),
  browser: p('דפדפן', 'Browser', 'المتصفح'),
  files: p('קבצים', 'Files', 'الملفات'),
  recording: p('הקלטה', 'Recording', 'التسجيل'),
  fillDesk: p('הגדלה', 'Make this larger', 'تكبير'),
  smaller: p('הקטנה', 'Make this smaller', 'تصغير الحجم'),
  arrange: p('סידור החלון', 'Arrange the window', 'ترتيب النافذة'),
  leftHalf: p('החצי השמאלי של המסך', 'Left half of the screen', 'النصف الأيسر من الشاشة'),
  rightHalf: p('החצי הימני של המסך', 'Right half of the screen', 'النصف الأيمن من الشاشة'),
  fillDisplay: p('כל המסך', 'Whole screen', 'الشاشة كلها'),
  allDisplays: p('על פני כל המסכים', 'Across all screens', 'عبر كل الشاشات'),
  minimize: p('מזעור', 'Minimize', 'تصغير'),
  fullScreen: p('מסך מלא', 'Full screen', 'ملء الشاشة'),
  leaveFullScreen: p('יציאה ממסך מלא', 'Leave full screen', 'إنهاء ملء الشاشة'),
  closeWorkspace: p('סגירת החלון', 'Close window', 'إغلاق النافذة'),
  elsewhere: p('הצגה במקום אחר', 'Show elsewhere', 'العرض في مكان آخر'),
  ownWindow: p('בחלון נפרד', 'In a window of its own', 'في نافذة مستقلة'),
  smallWindow: p(
    'בחלון קטן מעל כל החלונות',
    'Small, above all windows',
    'في نافذة صغيرة فوق كل النوافذ',
  ),
  aboveAll: p('מעל כל החלונות', 'Above all windows', 'فوق كل النوافذ'),
  displayRow: p(
    'על פני שורת המסכים {count}',
    'Across row {count} of the screens',
    'عبر صف الشاشات {count}',
  ),
  presentOn: p('הצגה לקהל על {screen}', 'Present on {screen}', 'العرض أمام الحضور على {screen}'),
  printsElsewhere: p(
    'אפשר להדפיס רק בחלון הראשי.',
    'Printing works in the main window only.',
    'الطباعة ممكنة في النافذة الرئيسية فقط.',
  ),
  putBack: p('החזרה למקום', 'Put back', 'إعادة إلى المكان'),
  endPresentation: p('סיום ההצגה', 'End presentation', 'إنهاء العرض'),
};
