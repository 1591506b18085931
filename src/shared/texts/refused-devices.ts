import { p } from './text-record.ts';

/** What the computer itself keeps from the program: said by its boxes and by the workspace's page. */
export const REFUSED_DEVICES_TEXTS = {
  microphoneRefused: p(
    'המחשב הזה לא מאפשר ל-Kelvora להשתמש במיקרופון. אפשר להתיר זאת בהגדרות שלו ולנסות שוב.',
    'This computer does not let Kelvora use the microphone. Allow it in its settings, then try again.',
    'لا يسمح هذا الحاسوب لـ Kelvora باستخدام الميكروفون. اسمح بذلك في إعداداته ثم حاول مرة أخرى.',
  ),
  screenRefused: p(
    'המחשב הזה לא מאפשר ל-Kelvora לראות את המסך. אפשר להתיר זאת בהגדרות שלו, ואז לפתוח את Kelvora מחדש.',
    'This computer does not let Kelvora see the screen. Allow it in its settings, then start Kelvora again.',
    'لا يسمح هذا الحاسوب لـ Kelvora برؤية الشاشة. اسمح بذلك في إعداداته ثم افتح Kelvora من جديد.',
  ),
  openComputerSettings: p('פתיחת ההגדרות', 'Open the settings', 'فتح الإعدادات'),
} as const;
