import { expect, it } from 'vitest';
import { nameInText } from '../../../programs/pages/app/files/name-parts.ts';

/** As people read the marks: "<" what goes on from the left, ">" from the right. */
const read = (name: string) =>
  nameInText(name)
    .replace(/\u2066/g, '<')
    .replace(/\u2067/g, '>')
    .replace(/\u2069/g, '|');

it.each([
  ['הקלטה 2027-01-01 05.31.webm', '>הקלטה <2027-01-01 05.31.webm||'],
  ['تسجيل 2027-01-01 05.31 (2).webm', '>تسجيل <2027-01-01 05.31 (2).webm||'],
  ['דוח (סופי).pdf', '>דוח (סופי).<pdf||'],
  ['12 שירים.mp3', '><12| שירים.<mp3||'],
  ['Report דוח 3.pdf', '<<Report| דוח <3.pdf||'],
  ['דוח\u202efdp.exe', '>דוח<fdp.exe||'],
  ['٢٠٢٧ تقرير', '>٢٠٢٧ تقرير|'],
])('%j keeps its dates and its ending together', (name, marked) => {
  expect(read(name)).toBe(marked);
});
