/*
 * Starts the window host, then the debugger check, then the main module.
 */
import './start-up/early-window-host.ts';
import { refuseDebugger } from '../../shared/refuse-debugger.ts';

refuseDebugger();
// A static import would be evaluated before the check above.
await import('./local-main.ts');
