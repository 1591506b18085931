import { inject } from 'vitest';
import { packagedConfig } from '../../src/main/local/configuration/packaged-config.ts';

/** The program as it is shipped, built for this run of the tests. */
export const SHIPPED = inject('shipped');

/** Where everything lies that is shipped beside the application. */
export const SHIPPED_LAYOUT = packagedConfig({
  resourcesPath: SHIPPED,
  accountServiceOrigin: 'https://account.test',
}).layout;
