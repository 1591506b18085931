/*
 * Hands the page server to the shared runner when loaded.
 */
import { runLocalProgram } from '../shared/local-program.ts';
import { pageServer } from './page-server.ts';

runLocalProgram(pageServer);
