import { join } from 'node:path';
import { createWindowHost, windowHostPrograms } from '../../../platform/window-host.ts';
import { RESOURCES } from '../build/resources.ts';
import { REMOVAL_FINISH_SWITCH } from '../removal/removal-switches.ts';

/** Takes longest of all to get ready, so it begins before the rest of the program is loaded. */
export const windowHost = createWindowHost(windowHostPrograms(join(RESOURCES, 'window-host')));
// Finishing a removal shows nothing.
if (!process.argv.includes(REMOVAL_FINISH_SWITCH)) windowHost.prepare();
