import { chmodSync, lstatSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { safely } from './guarded.ts';

/** Where this person's files lie for a while, among those of all who use the computer. */
export interface OwnTemporaryFolder {
  readonly path: string;
  /** Throws where somebody else has made it, who could read or exchange what comes into it. */
  prepare(): void;
  /** Where earlier runs may have left something; those of older versions had one name for all. */
  left(): readonly string[];
}

/** Under one name for all, whoever needs it first would keep everybody else out. */
export function ownTemporaryFolder(
  temporary: string,
  name: string,
  userId = process.getuid?.(),
): OwnTemporaryFolder {
  const shared = join(temporary, name);
  const path = userId === undefined ? shared : `${shared}-${userId}`;
  return Object.freeze({
    path,
    prepare() {
      mkdirSync(path, { recursive: true, mode: 0o700 });
      if (!isOwnFolder(path, userId)) throw new Error('The folder belongs to somebody else.');
      chmodSync(path, 0o700);
    },
    left: () => [...new Set([path, shared])].filter(folder => isOwnFolder(folder, userId)),
  });
}

/** Never through a link: it may lead anywhere. */
export function isOwnFolder(path: string, userId = process.getuid?.()): boolean {
  const found = safely(() => lstatSync(path), null);
  return found?.isDirectory() === true && (userId === undefined || found.uid === userId);
}
