import type { ConnectionStore } from '../connections/connection-store.ts';
import type { MailRecord } from './mail-record.ts';

export type MailConnectionStore = ConnectionStore<MailRecord>;
