import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';

/** Everything that is shipped lies around the main program's own file. */
export const RESOURCES = dirname(fileURLToPath(import.meta.url));
