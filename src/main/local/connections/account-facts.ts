/*
 * Builds Google API scope addresses and checks the form of account addresses and display names.
 */
import { text } from '../../../shared/strict-read.ts';

export const googleScope = (name: string) => `https://www.googleapis.com/auth/${name}`;

export const isAddressShaped = text(320, {
  least: 3,
  pattern: /^[^\s@<>()[\]\\,;:"]+@[^\s@<>()[\]\\,;:"]+$/,
});

export const isVisibleName = text(256, { pattern: /\S/ });
