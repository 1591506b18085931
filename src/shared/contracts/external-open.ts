export const EXTERNAL_OPEN_PROTOCOL = 'external-open-v1';

/** Where an address went that a page wanted opened. */
export interface ExternalOpenReceipt {
  readonly protocol: typeof EXTERNAL_OPEN_PROTOCOL;
  readonly opened: true;
  /** To the computer, or into a panel of the workspace when it is an address of its own. */
  readonly destination: 'external' | 'panel';
}
