/*
 * Refuses a debugger before it serves any work; the callback ends the process with code 0.
 */
import { refuseDebugger } from '../../src/shared/refuse-debugger.ts';
import { parentPort } from '../shared/parent-port.ts';
import { serveEngineWork } from './work/work-server.ts';

refuseDebugger();
serveEngineWork(parentPort(), () => process.exit(0));
