/*
 * Holds the sentences for the page that the browser shows when it comes back from a sign-in or a
 * connection. Two frozen lists name the purposes and the outcomes, and the types are derived from
 * them. The table is keyed by both, so a lookup goes purpose first, then outcome, then language.
 */
import { p, type TextRecord } from './text-record.ts';

/** What the browser came back for. */
export const RETURN_PURPOSES = Object.freeze(['sign-in', 'connection'] as const);
/**
 * Becomes 'sign-in' | 'connection'. Without `as const` on the list it would widen to string, and
 * the table below would no longer demand an entry for each purpose.
 */
export type ReturnPurpose = (typeof RETURN_PURPOSES)[number];

/** "again": the application opens the browser once more by itself. */
export const RETURN_PAGE_KINDS = Object.freeze([
  'accepted',
  'unfinished',
  'again',
  'refused',
] as const);
/**
 * Taken from the list in the same way, so a kind added there fails to compile until both purposes
 * have a sentence for it.
 */
export type ReturnPageKind = (typeof RETURN_PAGE_KINDS)[number];

/**
 * One record for both purposes, since the words name neither; a change here shows after a sign-in
 * and after a connection.
 */
const accepted = p(
  'אפשר לסגור את הלשונית הזאת ולחזור ל-Kelvora.',
  'You can close this tab and return to Kelvora.',
  'يمكنك إغلاق علامة التبويب هذه والعودة إلى Kelvora.',
);

/**
 * The nested Record types require all 2 × 4 = 8 combinations, filled by seven different texts
 * because `accepted` is used twice.
 */
export const RETURN_SENTENCES: Readonly<
  Record<ReturnPurpose, Readonly<Record<ReturnPageKind, TextRecord>>>
> = Object.freeze({
  'sign-in': {
    accepted,
    unfinished: p(
      'ההתחברות לא הסתיימה. אפשר לחזור ל-Kelvora ולנסות שוב.',
      'The sign-in did not finish. Go back to Kelvora to try again.',
      'لم يكتمل تسجيل الدخول. يمكنك العودة إلى Kelvora والمحاولة مرة أخرى.',
    ),
    again: p(
      'רגע אחד: Kelvora מתחילה את ההתחברות מחדש. אפשר לסגור את הלשונית הזאת.',
      'One moment: Kelvora is opening the sign-in again. You can close this tab.',
      'لحظة واحدة: يفتح Kelvora تسجيل الدخول من جديد. يمكنك إغلاق علامة التبويب هذه.',
    ),
    refused: p(
      'הדף הזה כבר לא ממתין להתחברות. אפשר לחזור ל-Kelvora ולנסות שוב.',
      'This page is no longer waiting for a sign-in. Go back to Kelvora and try again.',
      'لم تعد هذه الصفحة تنتظر تسجيل الدخول. يمكنك العودة إلى Kelvora والمحاولة مرة أخرى.',
    ),
  },
  connection: {
    accepted,
    unfinished: p(
      'החיבור לא הסתיים. אפשר לחזור ל-Kelvora ולנסות שוב.',
      'The connection did not finish. Go back to Kelvora to try again.',
      'لم يكتمل الاتصال. يمكنك العودة إلى Kelvora والمحاولة مرة أخرى.',
    ),
    again: p(
      'רגע אחד: Kelvora מתחילה את החיבור מחדש. אפשר לסגור את הלשונית הזאת.',
      'One moment: Kelvora is starting the connection again. You can close this tab.',
      'لحظة واحدة: يبدأ Kelvora الاتصال من جديد. يمكنك إغلاق علامة التبويب هذه.',
    ),
    refused: p(
      'הדף הזה כבר לא ממתין לחיבור. אפשר לחזור ל-Kelvora ולנסות שוב.',
      'This page is no longer waiting for a connection. Go back to Kelvora and try again.',
      'لم تعد هذه الصفحة تنتظر الاتصال. يمكنك العودة إلى Kelvora والمحاولة مرة أخرى.',
    ),
  },
});
