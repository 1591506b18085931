import { pathToFileURL } from 'node:url';
import type { Host } from './host.ts';

/** Hands things to other programs of the computer. */
export interface Outside {
  /** Resolves at the hand-over, rejects when no program takes the address. */
  openAddress(url: string): Promise<void>;
  /**
   * Opens it in its program: "" at the hand-over, else why no program has it open. Rejects when
   * that is not known.
   */
  openFile(path: string): Promise<string>;
  /** Rejects when no program shows it. */
  showInFolder(path: string): Promise<void>;
}

export function createOutside(host: Host): Outside {
  const open = (url: string) => host.call('outside.open', { url });

  return Object.freeze({
    async openAddress(url: string) {
      if (!(await open(url))) throw new Error('No program of this computer opens the address.');
    },
    openFile: async (path: string) =>
      (await open(pathToFileURL(path).href)) ? '' : 'No program of this computer opens the file.',
    async showInFolder(path: string) {
      if (!(await host.call('outside.show-in-folder', { path }))) {
        throw new Error('No program of this computer shows the folder.');
      }
    },
  });
}
