/*
 * Runs one command of the feed's publisher: the command and its folder come as arguments, the
 * passphrase from the environment. The work is awaited at the top level, so an error thrown by the
 * publisher ends the process with a failure.
 */
import { createFeedFolder, openPublisher } from './publisher.ts';

const USAGE = `npm run feed -- new FOLDER ORIGIN   makes the keys of a feed, and the values for builds that follow it
npm run feed -- publish FOLDER      signs what its edition.json offers now: due every month
npm run feed -- renew FOLDER        says anew that this is current: due every day
KELVORA_FEED_PASSPHRASE opens the keys.`;

const [command, folder, origin] = process.argv.slice(2);
const passphrase = process.env.KELVORA_FEED_PASSPHRASE;

// Every command needs both, so this comes first. `new` without an origin matches no branch and
// ends at the usage too.
if (!folder || !passphrase) fail();
else if (command === 'new' && origin) {
  await createFeedFolder(folder, passphrase, origin);
  console.log('Fill in "downloadPage" and "windowsPublisher" in its build-values.json.');
} else if (command === 'publish') {
  const isWhole = await (await openPublisher(folder, passphrase)).publish();
  if (!isWhole) console.log('No program hears of it before "renew" where the freshness keys lie.');
} else if (command === 'renew') await (await openPublisher(folder, passphrase)).renew();
else fail();

function fail() {
  console.error(USAGE);
  process.exitCode = 1;
}
