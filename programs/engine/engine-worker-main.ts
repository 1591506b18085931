import { parentPort } from '../shared/parent-port.ts';
import { serveEngineWork } from './work/work-server.ts';

serveEngineWork(parentPort(), () => process.exit(0));
