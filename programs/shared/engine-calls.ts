import { Agent, type IncomingMessage, request } from 'node:http';
import { buffer } from 'node:stream/consumers';
import {
  LOCAL_HOP_HEADER,
  LOOPBACK_ADDRESS,
  secretHeaderValue,
} from '../../src/shared/contracts/local-constants.ts';
import { type Fields, isRecord, nullable, parseJson } from '../../src/shared/strict-read.ts';
import {
  isNotesPage,
  MAX_NOTE_LENGTH,
  type Note,
  type NotePlace,
  type NotesPage,
} from './notes.ts';
import { ProgramError } from './program-error.ts';
import type { CalledPeer } from './start-message.ts';

/** Of a whole note, each letter of which may take six bytes in JSON. */
export const MAX_CALL_BYTES = 6 * MAX_NOTE_LENGTH + 1024;

/** Less than the engine keeps a free connection, so that no call meets one that ends right then. */
const SILENT_MS = 30_000;

/** What the backend asks of the engine; each is one POST of a JSON record to "/" and its name. */
export interface Engine {
  /** The record the backend keeps of the workspace's one person, exactly as it last gave it. */
  readPerson(): Promise<Fields | null>;
  writePerson(person: Fields | null): Promise<void>;
  listNotes(after: NotePlace | null): Promise<NotesPage>;
  /** The latest changed of those that have all the words. */
  findNotes(words: string): Promise<NotesPage>;
  /** Adds the note or replaces the one of the same id. */
  writeNote(note: Note): Promise<void>;
  removeNote(id: string): Promise<void>;
}

/** The backend's way to the engine program. A call that fails throws an error with a `code`. */
export function engineOf(peer: CalledPeer): Engine {
  const headers = {
    [LOCAL_HOP_HEADER]: secretHeaderValue(peer.hopSecret),
    'content-type': 'application/json',
  };
  const agent = new Agent({ keepAlive: true, timeout: SILENT_MS });
  const place = { host: LOOPBACK_ADDRESS, port: peer.port, method: 'POST', headers, agent };
  const ask = async (call: keyof Engine, given: Fields = {}): Promise<Fields> => {
    const response = await new Promise<IncomingMessage>((resolve, reject) => {
      const asked = request({ ...place, path: `/${call}` });
      asked.on('timeout', () => asked.destroy(new ProgramError('LOCAL_ENGINE_SILENT')));
      // Heard for as long as the answer lasts: a fault within it must not end the program.
      asked.on('error', reject).on('response', resolve).end(JSON.stringify(given));
    });
    const answer = parseJson(await buffer(response));
    if (!isRecord(answer)) throw new ProgramError('LOCAL_ENGINE_ANSWER_INVALID');
    if (response.statusCode !== 200) throw new ProgramError(String(answer.code));
    return answer;
  };
  return Object.freeze({
    async readPerson() {
      const { person } = await ask('readPerson');
      return nullable(isRecord)(person) ? person : invalid();
    },
    async writePerson(person: Fields | null) {
      await ask('writePerson', { person });
    },
    async listNotes(after: NotePlace | null) {
      const page = await ask('listNotes', { after });
      return isNotesPage(page) ? page : invalid();
    },
    async findNotes(words: string) {
      const page = await ask('findNotes', { words });
      return isNotesPage(page) ? page : invalid();
    },
    async writeNote(note: Note) {
      await ask('writeNote', { note });
    },
    async removeNote(id: string) {
      await ask('removeNote', { id });
    },
  });
}

function invalid(): never {
  throw new ProgramError('LOCAL_ENGINE_ANSWER_INVALID');
}
