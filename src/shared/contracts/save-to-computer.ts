import type { Outcome } from '../coded-error.ts';

/**
 * A page saves a document where the person chooses. The bytes cross in slices, each answered before
 * the next, so that neither side holds the document twice and no other message waits for long.
 */
export const SAVE_TO_COMPUTER_PROTOCOL = 'save-to-computer-v1';
export const SAVE_TO_COMPUTER_MAX_BYTES = 200 * 1024 * 1024;
export const SAVE_TO_COMPUTER_CHUNK_BYTES = 4 * 1024 * 1024;
export const SAVE_TO_COMPUTER_FAILURE_CODES = Object.freeze([
  'cancelled',
  'write_failed',
  'too_large',
  'invalid_name',
  'busy',
  'in_use',
  'location_refused',
  'disk_full',
  'invalid_chosen_name',
] as const);
export type SaveToComputerFailure = (typeof SAVE_TO_COMPUTER_FAILURE_CODES)[number];

/** What can be saved this way, by its extension. */
export const SAVE_TO_COMPUTER_FILE_TYPES = Object.freeze({
  pdf: { mimeType: 'application/pdf', filterName: 'PDF' },
  docx: {
    mimeType: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
    filterName: 'DOCX',
  },
  vimra: { mimeType: 'application/vnd.kelvora.document+json', filterName: 'Vimra' },
});
export type SaveToComputerType = keyof typeof SAVE_TO_COMPUTER_FILE_TYPES;

/** With the absolute path of the saved file. */
export type SaveToComputerResult = Outcome<{ readonly path: string }, SaveToComputerFailure>;

export const OPEN_SAVED_TO_COMPUTER_PROTOCOL = 'open-saved-to-computer-v1';
export const OPEN_SAVED_TO_COMPUTER_EXTENSIONS = Object.freeze(['.docx', '.pdf']);
