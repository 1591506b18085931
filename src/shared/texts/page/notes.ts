import { p } from '../text-record.ts';

/** Notes, and the draft that becomes one. */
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
    'הטקסט הזה ארוך מדי לפתק אחד, ולכן לא הודבק. בטיוטה אין גבול לאורך.',
    'This text is too long for one note, so it was not added. A draft can be as long as you like.',
    'هذا النص أطول من أن تسعه ملاحظة واحدة، لذلك لم يُضف. يمكن أن تكون المسودّة بأي طول.',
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
  draftIsNoNote: p(
    'זה הופך לפתק רק כשמבקשים.',
    'This becomes a note only when you say so.',
    'لا يصبح هذا ملاحظة إلا عندما تطلب ذلك.',
  ),
  keepAsNotes: p('שמירה כ-{count} פתקים', 'Save as {count} notes', 'حفظ في ملاحظات عددها {count}'),
  keepAsNote: p('שמירה כפתק', 'Save as a note', 'حفظ كملاحظة'),
};
