/*
 * Holds the wording for writing, deleting and bringing back notes, each entry in Hebrew, English
 * and Arabic, in that order. Names in braces such as {count} are places for values and must be
 * spelled alike in all three languages.
 */
import { p } from '../text-record.ts';

/**
 * Keys share one namespace with the page's other lists, and this one is spread after the general
 * texts, so a `cancel` added here would replace theirs. `undo` has the same Hebrew word as that
 * `cancel` but differs in English and Arabic, so the two cannot be merged. The three days in
 * `deleteNoteQuestion` are written out, unlike {count}, and change only by editing each language.
 */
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
    'אין כאן מקום לכל הטקסט הזה, ולכן הוא לא נוסף. בפתק אחד יש מקום ל-{count} תווים.',
    'There is no room here for all of this text, so it was not added. A note holds {count} characters.',
    'لا مكان هنا لكل هذا النص، لذلك لم يُضف. تتسع الملاحظة الواحدة لـ {count} حرف.',
  ),
  nothing: p(
    'עדיין אין כאן כלום. מה שנכתב כאן נשאר במחשב הזה, מוצפן.',
    'Nothing here yet. What you write stays on this computer, encrypted.',
    'لا شيء هنا بعد. ما تكتبه يبقى على هذا الحاسوب مشفّرًا.',
  ),
  deleteNote: p('מחיקת הפתק', 'Delete this note', 'حذف هذه الملاحظة'),
  deleteNoteQuestion: p(
    'למחוק את הפתק "{name}"? אפשר לבטל את זה במשך שלושה ימים.',
    'Delete the note “{name}”? You can undo that for three days.',
    'هل تريد حذف الملاحظة "{name}"؟ يمكنك التراجع عن ذلك خلال ثلاثة أيام.',
  ),
  deleted: p('הפתק נמחק.', 'The note was deleted.', 'حُذفت الملاحظة.'),
  undo: p('ביטול', 'Undo', 'تراجع'),
  restoreNote: p('החזרת פתק שנמחק', 'Bring back a deleted note', 'إرجاع ملاحظة محذوفة'),
  connecting: p('מתחברים…', 'Connecting…', 'جارٍ الاتصال…'),
};
