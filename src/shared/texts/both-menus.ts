import { p } from './text-record.ts';

/** What the program's own menu and that of the workspace's page both offer. */
export const BOTH_MENUS_TEXTS = {
  menuLockNow: p('נעילה עכשיו', 'Lock now', 'القفل الآن'),
  menuIdleLock: p(
    'נעילה כשהמחשב לא בשימוש',
    'Lock when the computer is not in use',
    'القفل عند عدم استخدام الحاسوب',
  ),
  menuIdleLockNever: p(
    'אף פעם (רק כשהמחשב ננעל)',
    'Never (only when the computer locks)',
    'أبدًا (فقط عند قفل الحاسوب)',
  ),
  menuIdleLockAfter: p('אחרי {minutes} דקות', 'After {minutes} minutes', 'بعد {minutes} دقيقة'),
  menuOpenAtLogin: p(
    'פתיחת Kelvora כשהמחשב נדלק',
    'Open Kelvora when the computer starts',
    'فتح Kelvora عند بدء تشغيل الحاسوب',
  ),
  menuBackUp: p('גיבוי עכשיו…', 'Back up now…', 'النسخ الاحتياطي الآن…'),
  menuRestore: p('שחזור מגיבוי…', 'Restore from a backup…', 'الاستعادة من نسخة احتياطية…'),
  backupMade: p(
    'הגיבוי נוצר ב-{time}.',
    'This backup was made on {time}.',
    'أُنشئت هذه النسخة في {time}.',
  ),
  menuQuit: p('יציאה מ-Kelvora', 'Quit Kelvora', 'إنهاء Kelvora'),
} as const;
