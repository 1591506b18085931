import { safely } from '../../../../../src/shared/guarded.ts';

/** Whose site it is stands at the end of its name, however much a long one has before that. */
export function bringSiteIntoSight(field: HTMLInputElement): void {
  const host = safely(() => new URL(field.value).host, '');
  const pen = new OffscreenCanvas(1, 1).getContext('2d');
  if (!pen || host === '') return;
  const { font, paddingLeft } = getComputedStyle(field);
  pen.font = font;
  const end = field.value.indexOf(host) + host.length;
  const { width } = pen.measureText(field.value.slice(0, end));
  field.scrollLeft = width + 2 * Number.parseFloat(paddingLeft) - field.clientWidth;
}
