import { ACCOUNT_SENTENCES } from './sentences/account.ts';
import { BACKUP_SENTENCES } from './sentences/backups.ts';
import { GENERAL_SENTENCES } from './sentences/general.ts';
import { SECRET_SENTENCES } from './sentences/secrets.ts';
import { START_SENTENCES } from './sentences/start.ts';

/** What failures, refusals and notices say; many codes share one sentence. */
export const S = Object.freeze({
  ...GENERAL_SENTENCES,
  ...SECRET_SENTENCES,
  ...ACCOUNT_SENTENCES,
  ...START_SENTENCES,
  ...BACKUP_SENTENCES,
});
