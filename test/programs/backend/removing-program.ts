import { followedFiles } from '../../../programs/backend/files/kept-files.ts';
import { fileStore } from '../../../programs/shared/files/file-store.ts';
import { dieBefore } from '../../support/die-before.ts';

/** A process of its own, so that it can be killed: removes all files of the workspace but the oldest. */
const [folder = '', diesBefore] = process.argv.slice(2);
const keptFiles = followedFiles(fileStore(folder, new Uint8Array(32).fill(3)));
const newest = (await keptFiles.all()).slice(0, -1);
const changes = dieBefore(Number(diesBefore));
await keptFiles.remove(newest.map(({ id }) => id));
console.log(JSON.stringify({ changes: changes() }));
