import { build } from '../../scripts/build.mjs';
import { SHIPPED } from './shipped.ts';

/** Builds the program once for all tests that start a part of it. */
export default () => build({ folder: SHIPPED });
