/*
 * Checks where `nameInText` puts the invisible marks that keep a file name readable when it mixes
 * writing directions. `read` turns the marks into visible signs, so an expected value shows the
 * nesting.
 */
import { expect, it } from 'vitest';
import { nameInText } from '../../../programs/pages/app/files/name-parts.ts';

/** As people read the marks: "<" what goes on from the left, ">" from the right. */
const read = (name: string) =>
  nameInText(name)
    .replace(/\u2066/g, '<')
    .replace(/\u2067/g, '>')
    .replace(/\u2069/g, '|')
    // No line ends there.
    .replace(/-\u2060/g, '-');

// The first letter sets the outer direction, so `12 שירים.mp3` runs from the right although it
// begins with a number. In the first row the date and time share one inner part, as apart they
// would change places.
it.each([
  ['הקלטה 2027-01-01 05.31.webm', '>הקלטה <2027-01-01 05.31|.<webm||'],
  ['تسجيل 2027-01-01 05.31 (2).webm', '>تسجيل <2027-01-01 05.31| (<2|).<webm||'],
  ['محضر الجلسة 3 2026.txt', '>محضر الجلسة <3| <2026|.<txt||'],
  ['نسخة #2 100%.webm', '>نسخة <#2| <100%|.<webm||'],
  ['מבצע +3 $50 500₪.pdf', '>מבצע <+3| <$50| <500₪|.<pdf||'],
  ['אלף+3.txt', '>אלף+<3|.<txt||'],
  ['תמונה (1).jpg', '>תמונה (<1|).<jpg||'],
  ['סיכום 50%.txt', '>סיכום <50%|.<txt||'],
  ['דוח (סופי).pdf', '>דוח (סופי).<pdf||'],
  ['12 שירים.mp3', '><12| שירים.<mp3||'],
  ['Report דוח 3.pdf', '<<Report| דוח <3.pdf||'],
  ['דוח\u202efdp.exe', '>דוח<fdp.exe||'],
  ['מצגת Q3.pptx', '>מצגת <Q3.pptx||'],
  ['חוזה EN-HE (v2).pdf', '>חוזה <EN-HE (v2).pdf||'],
  ['מצגת Q3 (2).pptx', '>מצגת <Q3 (2).pptx||'],
  ['٢٠٢٧ تقرير', '>٢٠٢٧ تقرير|'],
])('%j is read in the order of its words, each number from the left', (name, marked) => {
  expect(read(name)).toBe(marked);
});
