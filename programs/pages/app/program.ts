import type { LocalShellBridge } from '../../../src/shared/contracts/page-bridge/local-shell-bridge.ts';
import type { PageBridge } from '../../../src/shared/contracts/page-bridge/page-bridge.ts';

/** What the program gives the pages in its windows; a page that stands elsewhere has neither. */
export const { kelvora, kelvoraLocal } = window as {
  readonly kelvora?: PageBridge;
  readonly kelvoraLocal?: LocalShellBridge;
};
