/** 1 where one goes on to the right there. */
export function onwards(element: HTMLElement): 1 | -1 {
  return getComputedStyle(element).direction === 'rtl' ? -1 : 1;
}
