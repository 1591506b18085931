/*
 * Hands the engine's program to the shared runner for local programs.
 */
import { runLocalProgram } from '../shared/local-program.ts';
import { engineProgram } from './engine-program.ts';

runLocalProgram(engineProgram);
