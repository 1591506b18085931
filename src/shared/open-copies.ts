/** How many documents can lie open for other programs at once. */
export const WATCH_LIST_MAX_ENTRIES = 100;

/** What an editor keeps beside a document as long as it is open. */
export function isHolderLockName(name: string): boolean {
  return name.startsWith('~$') || (name.startsWith('.~lock.') && name.endsWith('#'));
}

/** What lies beside a document only while it is being saved. */
export function isSaveInProgressName(name: string): boolean {
  return /\.tmp$|^[0-9a-f]{8}$/i.test(name) || /^\.kelvora-writing-[a-z2-7]{16}$/.test(name);
}
