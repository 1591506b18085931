/*
 * Checks the values of a release by bundling the program's own readers in memory and running them
 * on those values, so that build and program judge alike. A value that its reader refuses throws,
 * which ends the checks and hides any later refusal. A missing account service or Google client is
 * only printed, with the setting to look up.
 */
import { readFileSync } from 'node:fs';
import { build as bundle } from 'esbuild';
import { GOOGLE_CLIENTS, NODE_BUNDLE, RELEASE } from './build.mjs';

/** Refuses what the program would, since it would say nowhere what that is, and tells what a release lacks. */
export async function checkReleaseValues() {
  await checkAccountService(RELEASE.accountServiceOrigin);
  if (RELEASE.updates) await checkUpdates(RELEASE.updates);
  await checkGoogleClients();
}

async function checkAccountService(origin) {
  const { isServiceOrigin } = await readerIn('src/shared/service-origin.ts');
  if (origin === null) tell('does not open, for it has no account service', 'ACCOUNT_SERVICE');
  else if (!isServiceOrigin(origin, false))
    throw new Error(`The program would refuse its account service: ${origin}`);
}

async function checkUpdates(values) {
  const { readLocalUpdateBuild } = await readerIn('src/main/local/updates/feed/update-build.ts');
  const { on, code, detail } = readLocalUpdateBuild(values);
  // Asked before `on`, so that a build with updates switched off is reported and not refused.
  if (code === 'off') console.log('This release never updates itself.');
  else if (!on)
    throw new Error(`The program would refuse its update values: ${code} ${detail ?? ''}`);
}

async function checkGoogleClients() {
  const ids = await readerIn('src/shared/build-values.ts');
  const clients = { mailboxes: ids.GOOGLE_MAIL_CLIENT_ID, drives: ids.GOOGLE_DRIVE_CLIENT_ID };
  const { readGoogleClients } = await readerIn(
    'src/main/local/connections/providers/google-clients-file.ts',
  );
  // Without a clients file the map is empty, so both services count as lacking; a falsy answer
  // means that the file was refused.
  const values = GOOGLE_CLIENTS
    ? readGoogleClients(readFileSync(GOOGLE_CLIENTS), new Set(Object.values(clients)))
    : new Map();
  if (!values) throw new Error(`The program would refuse its Google clients: ${GOOGLE_CLIENTS}`);
  const left = Object.keys(clients).filter(name => !values.has(clients[name]));
  // With both missing it says `connects no Google mailboxes and no Google drives`.
  if (left.length > 0) tell(`connects no Google ${left.join(' and no Google ')}`, 'GOOGLE_CLIENTS');
}

function tell(lack, setting) {
  console.log(`This release ${lack}: see KELVORA_${setting} in README.md.`);
}

/** One of the program's own, by which it reads the value itself. */
async function readerIn(file) {
  const options = { entryPoints: [file], sourcemap: false, write: false };
  const { outputFiles } = await bundle({ ...NODE_BUNDLE, ...options });
  // A data URL has no folder, so a relative import left in the bundled text would not resolve.
  return import(`data:text/javascript,${encodeURIComponent(outputFiles[0].text)}`);
}
