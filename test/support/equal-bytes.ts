import { expect } from 'vitest';

/** Compared piece by piece, as every other list is, some hundred thousand bytes take seconds. */
expect.addEqualityTesters([
  (one, other) => {
    const areBytes = one instanceof Uint8Array && other instanceof Uint8Array;
    const areOfOneKind = areBytes && one.constructor === other.constructor;
    return areOfOneKind ? Buffer.compare(one, other) === 0 : undefined;
  },
]);
