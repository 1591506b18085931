import { expect, it } from 'vitest';
import { isLocalPageUrl, isSignedOutPage } from '../../../src/main/utils/local-page.ts';
import { LOCAL_HOST, LOCAL_ORIGIN } from '../../../src/shared/contracts/local-constants.ts';

it.each([
  [`${LOCAL_ORIGIN}/desktop`, true, false],
  [`${LOCAL_ORIGIN}/SIGN-IN/again?x`, true, true],
  [`${LOCAL_ORIGIN}/login`, true, true],
  [`${LOCAL_ORIGIN}/sign-info`, true, false],
  [`https://me@${LOCAL_HOST}/login`, false, false],
  [`http://${LOCAL_HOST}/login`, false, false],
  [`blob:${LOCAL_ORIGIN}/login`, false, false],
  [`https://${LOCAL_HOST}.example/login`, false, false],
  ['', false, false],
])('judges the address %s', (url, local, signedOut) => {
  expect(isLocalPageUrl(url)).toBe(local);
  expect(isSignedOutPage(url)).toBe(signedOut);
});
