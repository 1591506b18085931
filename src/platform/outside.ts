/** Hands things to other programs of the computer. */
export interface Outside {
  /** Resolves at the hand-over, rejects when no program takes the address. */
  openAddress(url: string): Promise<void>;
  showInFolder(path: string): void;
}
