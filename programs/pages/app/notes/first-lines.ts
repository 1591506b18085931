import { withWholeNumbers } from '../typing/whole-numbers.ts';

/** By which the person knows a note. Many begin with the same one, such as a customer's name. */
export const firstLines = (text: string): readonly string[] =>
  text
    .trim()
    .split(/\s*\n\s*/, 2)
    .map(line => withWholeNumbers(line.replace(/^(.{40}\S{0,20}).+/u, '$1…')));
