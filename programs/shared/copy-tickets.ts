import {
  COPY_TO_THIS_COMPUTER_LIMITS,
  isCopyTicket,
} from '../../src/shared/contracts/copy-to-this-computer.ts';
import { type Guarded, isUuid, listOf, record, whole } from '../../src/shared/strict-read.ts';

/** What a page asks the backend for before a copy, and gets. */
export const areCopiedFiles = listOf(isUuid, COPY_TO_THIS_COMPUTER_LIMITS.itemsMax);

const isTicket = record({ ticket: isCopyTicket, size: whole(0) });
export type CopyTicket = Guarded<typeof isTicket>;
export const areCopyTickets = listOf(isTicket);
