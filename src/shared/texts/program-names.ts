import type { UiKey } from './window-texts.ts';

const KEYS: Readonly<Record<string, UiKey>> = {
  engine: 'partEngine',
  backend: 'partBackend',
  pages: 'partPages',
};

/** What a sentence calls one of the local programs; any other name is an inner part. */
export function programNameKey(program: string | null | undefined): UiKey {
  return (program && KEYS[program]) || 'partOther';
}
