import type { InterfaceLanguage } from '../../../../shared/interface-language.ts';
import { S } from '../../texts/sentences.ts';
import { fill, p } from '../../texts/text-record.ts';

const PACKAGE_DAMAGED = p(
  'הקבצים של Kelvora במחשב הזה פגומים. התקן את Kelvora שוב מ-{page}. העבודה שלך במחשב הזה נשארת כמו שהיא.',
  "Kelvora's files on this computer are damaged. Install Kelvora again from {page}. Your work on this computer stays as it is.",
  'ملفات Kelvora على هذا الحاسوب تالفة. ثبّت Kelvora مرة أخرى من {page}. يبقى عملك على هذا الحاسوب كما هو.',
);

/** Null: this build names no page from which it is installed. */
export function packageDamagedSentence(
  language: InterfaceLanguage,
  downloadPage: string | null,
): string {
  return downloadPage === null
    ? S.appIncomplete[language]
    : fill(PACKAGE_DAMAGED[language], { page: downloadPage });
}
