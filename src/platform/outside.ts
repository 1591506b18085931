import { pathToFileURL } from 'node:url';
import type { Host } from './host.ts';

/** Hands things to other programs of the computer. */
export type Outside = ReturnType<typeof createOutside>;

export function createOutside(host: Host) {
  const open = (url: string) => host.call('outside.open', { url });

  return Object.freeze({
    /** Resolves at the hand-over, rejects when no program takes the address. */
    async openAddress(url: string) {
      if (!(await open(url))) throw new Error('No program of this computer opens the address.');
    },
    /**
     * Opens it in its program: "" at the hand-over, else why no program has it open. Rejects when that is not
     * known.
     */
    openFile: async (path: string): Promise<string> =>
      (await open(pathToFileURL(path).href)) ? '' : 'No program of this computer opens the file.',
    /** Rejects when no program shows it. */
    async showInFolder(path: string) {
      if (!(await host.call('outside.show-in-folder', { path }))) {
        throw new Error('No program of this computer shows the folder.');
      }
    },
  });
}
