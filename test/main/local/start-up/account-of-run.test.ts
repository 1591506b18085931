/*
 * Checks that environment variables change the account settings of a development run only; the
 * same variables leave an installed program with its configured account.
 */
import { expect, it } from 'vitest';
import { accountOfRun } from '../../../../src/main/local/start-up/account-of-run.ts';

it('lets the environment lead a development run to another service, and no installed program', () => {
  const account = { serviceOrigin: 'https://account.example.org' };
  const environment = {
    KELVORA_MICROSOFT_ORIGIN: 'http://127.0.0.1:4000',
    KELVORA_REGISTER_AS: 'windows',
  };
  expect(accountOfRun({ development: false, account }, environment)).toEqual({ account });
  expect(accountOfRun({ development: true, account }, environment)).toEqual({
    account: { ...account, doorM: { loginOrigin: environment.KELVORA_MICROSOFT_ORIGIN } },
    registerAs: 'windows',
  });
  // An unknown platform name is dropped, not passed on: "linux" leaves registerAs undefined, while
  // "windows" above is taken over.
  const unknown = { KELVORA_REGISTER_AS: 'linux' };
  expect(accountOfRun({ development: true, account }, unknown).registerAs).toBeUndefined();
});
