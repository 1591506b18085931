import { readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Application } from '../../platform/application.ts';
import { safely } from '../../shared/guarded.ts';

/** What the program's bundle says of itself on macOS. */
export type BundleProperties = ReturnType<typeof bundleProperties>;

const BINARY_LIST = 'bplist00';
const ENTITIES: Readonly<Record<string, string>> = {
  '&amp;': '&',
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&apos;': "'",
};

export function ownBundle({ command }: Pick<Application, 'command'>) {
  return bundleProperties(() => readFileSync(join(dirname(command[0]), '..', 'Info.plist')));
}

/** Read once, when it is first needed; a list that cannot be read then is empty for the whole run. */
export function bundleProperties(read: () => Buffer) {
  let known: { readonly text: string; readonly isBinary: boolean } | null = null;
  function list() {
    if (known === null) {
      const bytes = safely(read, Buffer.alloc(0));
      const isBinary = bytes.toString('latin1', 0, BINARY_LIST.length) === BINARY_LIST;
      known = { text: bytes.toString(isBinary ? 'latin1' : 'utf8'), isBinary };
    }
    return known;
  }
  return Object.freeze({
    /** Whether the key stands there, whatever it says. */
    declares(key: string) {
      const { text, isBinary } = list();
      return isBinary ? text.includes(key) : new RegExp(`<key>\\s*${key}\\s*</key>`).test(text);
    },
    /** Null too for a list that is not written as text. */
    textOf(key: string) {
      const { text, isBinary } = list();
      if (isBinary) return null;
      const found = new RegExp(`<key>\\s*${key}\\s*</key>\\s*<string>([^<]*)</string>`).exec(text);
      return found?.[1]?.replace(/&\w+;/g, entity => ENTITIES[entity] ?? entity) ?? null;
    },
  });
}
