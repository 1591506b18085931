/*
 * Hands the backend's description to the shared runner, which starts it.
 */
import { runLocalProgram } from '../shared/local-program.ts';
import { backendProgram } from './backend-program.ts';

runLocalProgram(backendProgram);
