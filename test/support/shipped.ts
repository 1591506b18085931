import { resolve } from 'node:path';
import { packagedConfig } from '../../src/main/local/configuration/packaged-config.ts';

/** Inside the project, so that the programs find their packages. */
export const SHIPPED = resolve(import.meta.dirname, '../../build/test');

/** Where everything lies that is shipped beside the application. */
export const SHIPPED_LAYOUT = packagedConfig({
  resourcesPath: SHIPPED,
  accountServiceOrigin: 'https://account.test',
}).layout;
