/*
 * Checks that sign-in addresses of a directory's own exist for a work directory id, and for
 * nothing else that is tried here.
 */
import { expect, test } from 'vitest';
import { workDirectoryAddresses } from '../../../../../src/main/local/connections/providers/provider-addresses.ts';
import { MICROSOFT_PERSONAL_DIRECTORY_ID } from '../../../../../src/shared/contracts/connection-providers.ts';

test('only a work account is asked for at a directory of its own', () => {
  const directory = '4be1c7d2-93f5-4a60-8e2b-7d0c5a9f1e38';
  const at = (id: string | null) =>
    workDirectoryAddresses({ loginOrigin: 'https://sign-in.example' }, id)?.authorizeUrl;
  expect(at(directory)).toBe(`https://sign-in.example/${directory}/oauth2/v2.0/authorize`);
  // An id in capitals is refused, not lowered, so callers must pass it in lower case.
  for (const other of [null, MICROSOFT_PERSONAL_DIRECTORY_ID, directory.toUpperCase()])
    expect(at(other)).toBeUndefined();
});
