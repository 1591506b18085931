import { westernDigits } from './western-digits.ts';

/** One PIN, whichever keyboard it is typed on: the Hebrew one has quotation marks of its own. */
export function plainPin(typed: string): string {
  return westernDigits(typed.normalize('NFKC')).replaceAll('״', '"').replaceAll('׳', "'");
}
