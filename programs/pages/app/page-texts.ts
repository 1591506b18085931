import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts';

const EN = {
  notes: 'Notes',
  since: 'Yours on this computer since {date}',
  newNote: 'New note',
  note: 'Note',
  writeHere: 'Write something…',
  full: 'This note is full. Write on in a new one.',
  nothing: 'Nothing here yet. What you write stays on this computer, encrypted.',
  deleteNote: 'Delete this note',
  deleted: 'The note was deleted.',
  undo: 'Undo',
  connecting: 'Connecting…',
  keeping: 'Saving…',
  kept: 'Saved',
  notKept: 'Not saved yet, trying again…',
  sessionEnded: 'Your session has ended',
  locking: 'The workspace is being locked. Open it again with your PIN.',
};

export type PageTexts = Readonly<typeof EN>;

const HE: PageTexts = {
  notes: 'פתקים',
  since: 'שלך במחשב הזה מאז {date}',
  newNote: 'פתק חדש',
  note: 'פתק',
  writeHere: 'אפשר לכתוב כאן…',
  full: 'הפתק הזה מלא. אפשר להמשיך בפתק חדש.',
  nothing: 'אין כאן עדיין דבר. מה שנכתב נשאר במחשב הזה, מוצפן.',
  deleteNote: 'מחיקת הפתק',
  deleted: 'הפתק נמחק.',
  undo: 'ביטול',
  connecting: 'מתחברים…',
  keeping: 'שומרים…',
  kept: 'נשמר',
  notKept: 'עדיין לא נשמר, מנסים שוב…',
  sessionEnded: 'החיבור הסתיים',
  locking: 'סביבת העבודה ננעלת. אפשר לפתוח אותה שוב בקוד ה-PIN.',
};

const AR: PageTexts = {
  notes: 'الملاحظات',
  since: 'لك على هذا الحاسوب منذ {date}',
  newNote: 'ملاحظة جديدة',
  note: 'ملاحظة',
  writeHere: 'اكتب شيئًا…',
  full: 'هذه الملاحظة ممتلئة. تابع في ملاحظة جديدة.',
  nothing: 'لا شيء هنا بعد. ما تكتبه يبقى على هذا الحاسوب مشفّرًا.',
  deleteNote: 'حذف هذه الملاحظة',
  deleted: 'حُذفت الملاحظة.',
  undo: 'تراجع',
  connecting: 'جارٍ الاتصال…',
  keeping: 'جارٍ الحفظ…',
  kept: 'محفوظ',
  notKept: 'لم يُحفظ بعد، تجري المحاولة مرة أخرى…',
  sessionEnded: 'انتهت جلستك',
  locking: 'يجري قفل مساحة العمل. افتحها من جديد برمز PIN.',
};

export const PAGE_TEXTS: Readonly<Record<InterfaceLanguage, PageTexts>> = {
  en: EN,
  he: HE,
  ar: AR,
};
