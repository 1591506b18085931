import { dieBefore } from '../../../support/die-before.ts';
import { followingComputer } from './following-computer.ts';

/** A process of its own, so that it can be killed: takes an update into the folder it is given. */
const [folder = '', diesBefore] = process.argv.slice(2);
const { publish, update } = await followingComputer(folder);
publish();
const changes = dieBefore(Number(diesBefore));
console.log(JSON.stringify({ outcome: await update(), changes: changes() }));
process.exit();
