import type { InterfaceLanguage } from '../../../../shared/interface-language.ts';
import { S } from '../../texts/sentences.ts';
import { updateText } from '../telling/update-texts.ts';

/** Null: this build names no page from which it is installed. */
export function packageDamagedSentence(
  language: InterfaceLanguage,
  downloadPage: string | null,
): string {
  return downloadPage === null
    ? S.appIncomplete[language]
    : updateText('package-damaged', language, { page: downloadPage });
}
