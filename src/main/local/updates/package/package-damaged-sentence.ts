import type { InterfaceLanguage } from '../../../../shared/interface-language.ts';
import { S } from '../../../../shared/texts/sentences.ts';
import { updateText } from '../../../../shared/texts/update-texts.ts';

/** Null: this build names no page from which it is installed. */
export function packageDamagedSentence(
  language: InterfaceLanguage,
  downloadPage: string | null,
): string {
  return downloadPage === null
    ? S.appIncomplete[language]
    : updateText('package-damaged', language, { page: downloadPage });
}
