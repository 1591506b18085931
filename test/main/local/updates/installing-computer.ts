import { installPendingAtStart } from '../../../../src/main/local/updates/installing/install-at-start.ts';
import { parseVersion } from '../../../../src/main/local/updates/signed/version.ts';
import { startWindowsInstaller } from '../../../../src/main/local/updates/windows/windows-installer.ts';
import { programs } from '../../../../src/platform/programs.ts';
import { dieBefore } from '../../../support/die-before.ts';

/** A process of its own, so that it can be killed: a start that finds an update in its folder. */
const [folder = '', diesBefore] = process.argv.slice(2);
// As the program's windows do, while the person is shown what happens.
setInterval(() => {}, 1000);
const changes = dieBefore(Number(diesBefore));
const outcome = await installPendingAtStart({
  folder,
  installed: parseVersion('1.0.0', 'installed'),
  channel: 'stable',
  hidden: false,
  busy: () => [],
  checkSignature: async () => {},
  startInstaller: path => startWindowsInstaller(path, programs.startDetached, 'at-start'),
  tell: async () => true,
  showInstalling: () => {},
  log: () => {},
});
console.log(JSON.stringify({ outcome, changes: changes() }));
process.exit();
