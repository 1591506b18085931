import { withoutDirectionMarks } from '../../../../src/shared/direction-marks.ts';
import { FIELD } from '../typing/lines-side.ts';

export const isTable = (name: string) => /\.[ct]sv$/i.test(name);

const SEPARATORS = ['\t', ';', ','];

const END = '\u2069';
/** 350 and 63 with a comma between them alone would read 63,350 from the left. */
const GAP = '\u2002';

/** Else the numbers of a table run into each other in a line with Hebrew or Arabic. */
export function withFieldsApart(text: string): string {
  const [first = ''] = text.split('\n', 1);
  const separator = SEPARATORS.find(sign => first.includes(sign)) ?? ',';
  const field = `"(?:[^"\n]|"")*"(?=${separator}|\r?$)|[^${separator}\r\n]+`;
  const fields = new RegExp(`(?<=^|${separator})(?:${field})`, 'gm');
  const apart = text.replace(fields, `${FIELD}$&${END}`);
  if (separator === '\t') return apart;
  // Where it is copied to, a quotation mark has to stand at the field's beginning.
  return apart.replace(new RegExp(`${END}${separator}(?!${FIELD}")`, 'g'), `$&${GAP}`);
}

/** Each by itself: for many marks in one text the engine takes minutes. */
export const tableRows = (text: string) =>
  text.split('\n').map((row, at) => <div key={at}>{`${row}\n`}</div>);

/** Another program would take no number that has a mark beside it. */
export function copyPlainly(event: ClipboardEvent) {
  event.preventDefault();
  const chosen = String(getSelection()).replaceAll(GAP, ' ');
  event.clipboardData?.setData('text/plain', withoutDirectionMarks(chosen));
}
