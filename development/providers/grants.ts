import { randomBytes } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { writeFileAtomic } from '../../src/shared/atomic-file.ts';
import type { ConnectionProvider } from '../../src/shared/contracts/connection-providers.ts';
import { serialQueue } from '../../src/shared/queues.ts';
import { isRecord, parseJson } from '../../src/shared/strict-read.ts';
import type { Person } from '../sign-in-tokens.ts';

/** What a person allowed a program, for as long as nobody takes it back. */
export interface Grant {
  readonly provider: ConnectionProvider;
  readonly person: Person;
  readonly scope: string;
  /** The refresh token that ends once this grant's own is used. */
  readonly replaces?: string;
}

interface Grants {
  /** A refresh token for the grant. */
  add(grant: Grant): Promise<string>;
  of(refreshToken: string): Grant | undefined;
  /** Whether there was one. */
  remove(refreshToken: string): Promise<boolean>;
  /** As when the person ends them on the provider's own pages. */
  clear(): Promise<void>;
}

const FORMAT = 'kelvora-development-grants/1';

/** Mailboxes and drives stay connected from run to run; without a file, all are forgotten with the run. */
export async function openGrants(file?: string): Promise<Grants> {
  const stored = file === undefined ? null : parseJson(await readFile(file).catch(() => ''));
  const known = isRecord(stored) && stored.format === FORMAT;
  const grants = new Map(known ? (stored.grants as [string, Grant][]) : []);

  /** A mailbox and a drive renew theirs at the same moment, and the newest state has to be the last. */
  const saving = serialQueue();
  const save = () =>
    saving.run(async () => {
      const content = { format: FORMAT, grants: [...grants] };
      if (file !== undefined) await writeFileAtomic(file, JSON.stringify(content, null, 2));
    });

  return Object.freeze({
    async add(grant: Grant) {
      const refreshToken = randomBytes(48).toString('base64url');
      grants.set(refreshToken, grant);
      await save();
      return refreshToken;
    },
    of: (refreshToken: string) => grants.get(refreshToken),
    async remove(refreshToken: string) {
      const removed = grants.delete(refreshToken);
      await save();
      return removed;
    },
    async clear() {
      grants.clear();
      await save();
    },
  });
}
