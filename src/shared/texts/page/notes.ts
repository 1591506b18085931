import { p } from '../text-record.ts';

export const NOTES_TEXTS = {
  notes: p('פתקים', 'Notes', 'الملاحظات'),
  since: p(
    'שלך במחשב הזה מאז {date}',
    'Yours on this computer since {date}',
    'لك على هذا الحاسوب منذ {date}',
  ),
  newNote: p('פתק חדש', 'New note', 'ملاحظة جديدة'),
  note: p('פתק', 'Note', 'ملاحظة'),
  writeHere: p('אפשר לכתוב כאן…', 'Write something…', 'اكتب شيئًا…'),
  full: p(
    'הפתק הזה מלא. אפשר להמשיך בפתק חדש.',
    'This note is full. Write on in a new one.',
    'هذه الملاحظة ممتلئة. تابع في ملاحظة جديدة.',
  ),
  tooLongForNote: p(
    'הטקסט הזה ארוך מדי לפתק אחד, ולכן לא הודבק. אפשר לחלק אותו לכמה פתקים.',
    'This text is too long for one note, so it was not added. You can split it into several notes.',
    'هذا النص أطول من أن تسعه ملاحظة واحدة، لذلك لم يُضف. يمكن تقسيمه على عدة ملاحظات.',
  ),
  nothing: p(
    'עדיין אין כאן כלום. מה שנכתב כאן נשאר במחשב הזה, מוצפן.',
    'Nothing here yet. What you write stays on this computer, encrypted.',
    'لا شيء هنا بعد. ما تكتبه يبقى على هذا الحاسوب مشفّرًا.',
  ),
  deleteNote: p('מחיקת הפתק', 'Delete this note', 'حذف هذه الملاحظة'),
  deleted: p('הפתק נמחק.', 'The note was deleted.', 'حُذفت الملاحظة.'),
  undo: p('ביטול', 'Undo', 'تراجع'),
  connecting: p('מתחברים…', 'Connecting…', 'جارٍ الاتصال…'),
};
