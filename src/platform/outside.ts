import type { Host } from './host.ts';

/** Hands things to other programs of the computer. */
export interface Outside {
  /** Resolves at the hand-over, rejects when no program takes the address. */
  openAddress(url: string): Promise<void>;
  showInFolder(path: string): void;
}

export function createOutside(host: Host): Outside {
  return Object.freeze({
    async openAddress(url: string) {
      if (!(await host.call('outside.open', { url }))) {
        throw new Error('No program of this computer opens the address.');
      }
    },
    showInFolder: (path: string) => host.tell('outside.show-in-folder', { path }),
  });
}
