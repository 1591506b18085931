import { p } from '../text-record.ts';

/** The terms of use and the privacy notice, here and among the account screens. */
export const DOCUMENT_TEXTS = {
  termsTitle: p('לפני שמתחילים', 'Before you begin', 'قبل أن تبدأ'),
  termsBody: p(
    'אלה תנאי השימוש והודעת הפרטיות של Kelvora. כדאי לקרוא אותם.',
    'These are the terms of use and the privacy notice of Kelvora. Please read them.',
    'هذه شروط الاستخدام وإشعار الخصوصية الخاصان بـ Kelvora. يُرجى قراءتهما.',
  ),
  readDocument: p('קריאה', 'Read', 'قراءة'),
  documentVersion: p('גרסה {version}', 'Version {version}', 'الإصدار {version}'),
  termsAdult: p('גילי {age} ומעלה', 'I am {age} or older', 'عمري {age} عامًا أو أكثر'),
  termsAccept: p(
    'קראתי את תנאי השימוש ואת הודעת הפרטיות, והתנאים מקובלים עליי',
    'I have read the terms of use and the privacy notice, and I agree to the terms',
    'قرأت شروط الاستخدام وإشعار الخصوصية، وأوافق على الشروط',
  ),
  termsConfirmLead: p(
    'כדי להמשיך, יש לאשר:',
    'To go on, please confirm:',
    'للمتابعة، يُرجى التأكيد:',
  ),
  termsAgree: p('אישור והמשך', 'Agree and continue', 'الموافقة والمتابعة'),
  termsDecline: p('לא מקובל עליי', "I don't agree", 'لا أوافق'),
  termsDeclinedBody: p(
    'בלי האישור אי אפשר להשתמש ב-Kelvora. שום דבר שלך לא נשמר במחשב הזה. אפשר לקרוא שוב, או לסגור את Kelvora.',
    "Without your agreement Kelvora can't be used. Nothing of yours was saved on this computer. You can read again, or close Kelvora.",
    'لا يمكن استخدام Kelvora دون موافقتك. لم يُحفظ شيء يخصك على هذا الحاسوب. يمكنك القراءة مرة أخرى أو إغلاق Kelvora.',
  ),
  readAgain: p('קריאה חוזרת', 'Read again', 'القراءة مرة أخرى'),
  termsChangedTitle: p(
    'תנאי השימוש והודעת הפרטיות השתנו',
    'The terms of use and the privacy notice have changed',
    'تغيّرت شروط الاستخدام وإشعار الخصوصية',
  ),
  termsOfUseChangedTitle: p(
    'תנאי השימוש השתנו',
    'The terms of use have changed',
    'تغيّرت شروط الاستخدام',
  ),
  privacyChangedTitle: p(
    'הודעת הפרטיות השתנתה',
    'The privacy notice has changed',
    'تغيّر إشعار الخصوصية',
  ),
  documentsChangedTitle: p('המסמכים השתנו', 'The documents have changed', 'تغيّرت المستندات'),
  termsChangedBody: p(
    'אפשר לקרוא מה חדש ולאשר. בלי אישור סביבת העבודה ממשיכה להיפתח, ונשאל שוב בפעם הבאה.',
    'Read what is new and agree to it. If you do not, your workspace still opens, and we ask again another time.',
    'اقرأ الجديد ووافق عليه. إن لم توافق، تظل مساحة عملك تُفتح، وسنسألك مرة أخرى لاحقًا.',
  ),
  openLinkTitle: p(
    'לפתוח את הכתובת הזאת בדפדפן?',
    'Open this address in your browser?',
    'هل تريد فتح هذا العنوان في المتصفح؟',
  ),
  openLinkButton: p('פתיחה בדפדפן', 'Open in the browser', 'الفتح في المتصفح'),
  documentArabicMissing: p(
    'המסמך הזה עדיין לא קיים בערבית, ולכן הוא מוצג באנגלית.',
    'This document does not exist in Arabic yet, so it is shown in English.',
    'هذا المستند غير متوفر بالعربية بعد، لذلك يُعرض بالإنجليزية.',
  ),
  termsOfUse: p('תנאי השימוש', 'Terms of use', 'شروط الاستخدام'),
  privacyNotice: p('הודעת הפרטיות', 'Privacy notice', 'إشعار الخصوصية'),
} as const;
