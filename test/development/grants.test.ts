/*
 * Adds fifty grants at once, then opens the same file anew to see that none was lost.
 */
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { openGrants } from '../../development/providers/grants.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';

const person = {
  subject: 'a',
  way: 'microsoft-personal',
  email: 'a@example.org',
  name: 'A',
} as const;

it('of grants that change at the same moment each is there again in the next run', async () => {
  const file = join(await temporaryFolder(), 'grants.json');
  const grants = await openGrants(file);
  // No add waits for another, so writes that replaced each other's result would show as tokens the
  // later run cannot find.
  const tokens = await Promise.all(
    Array.from({ length: 50 }, () => grants.add({ provider: 'microsoft', person, scope: '' })),
  );
  const later = await openGrants(file);
  expect(tokens.filter(token => !later.of(token))).toEqual([]);
});
