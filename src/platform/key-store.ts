/** Seals small secrets so that only this user on this computer can open them. */
export interface KeyStore {
  /** A short fixed word for what keeps the key. */
  readonly kind: string;
  /** `weak`: it would keep them unprotected. May change during the run. */
  status(): KeyStoreStatus;
  seal(text: string): Uint8Array;
  open(sealed: Uint8Array): string;
}

export type KeyStoreStatus = 'available' | 'weak' | 'unavailable';
