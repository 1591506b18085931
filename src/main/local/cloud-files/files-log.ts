/*
 * Builds the log function for drives and open documents from two fixed lists: events, and codes
 * joined from shared connection codes, refusal codes and reasons.
 */
import { CONNECTION_CODES, CONNECTION_EVENTS } from '../connections/connection-words.ts';
import { eventVocabulary } from '../log/event-vocabulary.ts';
import { LOCAL_FILES_REFUSAL_CODES } from './files-channel-protocol.ts';

/**
 * A new reason has to be added here to join the vocabulary.
 */
const FILES_LOG_REASONS = Object.freeze([
  'personal-account',
  'picker-return-unavailable',
  'about-refused',
  'scope-not-drive-file',
  'files-scopes-missing',
  'picked-ids-refused',
  'picked-over-limit',
  'not-connected',
  'no-working-copies',
  'pick',
] as const);

/** The one road of the drives and open documents to the log. */
export const safeFilesLog = eventVocabulary(
  [...CONNECTION_EVENTS, 'working-copy-refused'],
  [...CONNECTION_CODES, ...LOCAL_FILES_REFUSAL_CODES, ...FILES_LOG_REASONS],
);
export type FilesLog = ReturnType<typeof safeFilesLog>;
