/*
 * Gives the page's window one deeply frozen bridge under two names, and a further one only where
 * the page's origin is that of the local shell.
 */
import { door } from '../platform/bridge/door.ts';
import { deepFreeze } from '../shared/deep-freeze.ts';
import { createPageBridge } from './create-page-bridge.ts';
import { createLocalShellBridge } from './local-shell-bridge.ts';
import { mainSide } from './main-side.ts';

const main = mainSide(door);
const bridge = deepFreeze(createPageBridge(main, door.platform));
door.expose('kelvora', bridge);
door.expose('tovrel', bridge);
const local = createLocalShellBridge(window.origin, main);
if (local) door.expose('kelvoraLocal', deepFreeze(local));
