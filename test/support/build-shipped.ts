import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { buildShipped } from '../../scripts/shipped.mjs';
import { SHIPPED } from './shipped.ts';

/** Builds the local programs once for all tests that start them. */
export default async function setup() {
  await rm(SHIPPED, { recursive: true, force: true });
  await buildShipped(join(SHIPPED, 'local'));
}
