import { Readable } from 'node:stream';
import { followedFiles } from '../../../programs/backend/files/kept-files.ts';
import { fileStore } from '../../../programs/shared/files/file-store.ts';
import { dieBefore } from '../../support/die-before.ts';

/** A process of its own, so that it can be killed: brings a file into the workspace, then its name. */
const [folder = '', diesBefore] = process.argv.slice(2);
const files = fileStore(folder, new Uint8Array(32).fill(3));
const keptFiles = followedFiles(files);
const [id, name] = ['30000000-0000-4000-8000-000000000000', 'Song'];
const changes = dieBefore(Number(diesBefore));
await keptFiles.expect(id);
const size = await files.write(id, Readable.from([Buffer.from(name)]));
await keptFiles.keep({ id, name, size, keptAt: new Date(0).toISOString() });
console.log(JSON.stringify({ changes: changes() }));
