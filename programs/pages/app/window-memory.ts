import { safely } from '../../../src/shared/guarded.ts';
import { type Guard, parseJson } from '../../../src/shared/strict-read.ts';

/**
 * What a window still knows when its page is loaded anew. Without room for it there, as beside
 * very long notes, only the page itself does.
 */
export function windowMemory<Value>(
  storage: Pick<Storage, 'getItem' | 'setItem'>,
  name: string,
  isKnown: Guard<Value>,
) {
  return Object.freeze({
    read(): Value | null {
      const stored = parseJson(storage.getItem(name) ?? '');
      return isKnown(stored) ? stored : null;
    },
    write(value: Value) {
      safely(() => storage.setItem(name, JSON.stringify(value)), undefined);
    },
  });
}
