import { pathToFileURL } from 'node:url';
import type { Host } from './host.ts';

/** Hands things to other programs of the computer. */
export interface Outside {
  /** Resolves at the hand-over, rejects when no program takes the address. */
  openAddress(url: string): Promise<void>;
  /** Opens it in its program: "" at the hand-over, else why not. */
  openFile(path: string): Promise<string>;
  /** Rejects when no program shows it. */
  showInFolder(path: string): Promise<void>;
}

export function createOutside(host: Host): Outside {
  async function openAddress(url: string) {
    if (!(await host.call('outside.open', { url }))) {
      throw new Error('No program of this computer opens the address.');
    }
  }

  return Object.freeze({
    openAddress,
    openFile: (path: string) =>
      openAddress(pathToFileURL(path).href).then(
        () => '',
        () => 'No program of this computer opens the file.',
      ),
    async showInFolder(path: string) {
      if (!(await host.call('outside.show-in-folder', { path }))) {
        throw new Error('No program of this computer shows the folder.');
      }
    },
  });
}
