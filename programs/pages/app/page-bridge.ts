import type { PageBridge } from '../../../src/shared/contracts/page-bridge/page-bridge.ts';

declare global {
  var kelvora: PageBridge | undefined;
}

/** The way to the program around the page; undefined in a browser. */
export const bridge = globalThis.kelvora;
