import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { createWindowHost, windowHostCommand } from '../../../platform/window-host.ts';
import { REMOVAL_FINISH_SWITCH } from '../removal/removal-switches.ts';

/** Everything that is shipped lies around the main program's own file. */
export const resources = dirname(fileURLToPath(import.meta.url));

/** Takes longest of all to get ready, so it begins before the rest of the program is loaded. */
export const windowHost = createWindowHost({
  command: windowHostCommand(join(resources, 'window-host')),
});
// Finishing a removal shows nothing.
if (!process.argv.includes(REMOVAL_FINISH_SWITCH)) windowHost.prepare();
