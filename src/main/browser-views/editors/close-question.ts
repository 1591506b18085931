import type { MessageBoxOptions } from '../../../platform/dialogs.ts';
import type { InterfaceLanguage } from '../../../shared/interface-language.ts';
import { p } from '../../local/texts/text-record.ts';

/** The answer that closes the document; any other keeps it. */
export const CLOSE_DOCUMENT = 1;

/** Before a document closes: nobody but Word knows whether all of it has been saved. */
export function wordEditorCloseCopy(language: InterfaceLanguage): MessageBoxOptions {
  return {
    type: 'question',
    title: TITLE[language],
    message: MESSAGE[language],
    detail: DETAIL[language],
    buttons: [KEEP[language], CLOSE[language]],
    defaultId: 0,
    cancelId: 0,
  };
}

const TITLE = p('סגירת מסמך Word', 'Close Word document', 'إغلاق مستند Word');
const MESSAGE = p('לסגור את מסמך Word?', 'Close this Word document?', 'هل تريد إغلاق مستند Word؟');
const DETAIL = p(
  'ודאו שב־Word מוצג שהשינויים נשמרו. וימרה אינו יכול לאשר שכל השינויים הסתנכרנו לענן. אם Word מונע את הסגירה, המסמך יישאר פתוח.',
  'Check that Word shows your changes are saved. Vimra cannot confirm that every change has synced to the cloud. If Word prevents closing, the document will remain open.',
  'تأكد من أن Word يعرض أن التغييرات محفوظة. لا يستطيع Vimra تأكيد مزامنة جميع التغييرات إلى السحابة. إذا منع Word الإغلاق، فسيبقى المستند مفتوحًا.',
);
const KEEP = p('המשך עריכה', 'Keep editing', 'متابعة التحرير');
const CLOSE = p('סגור מסמך', 'Close document', 'إغلاق المستند');
