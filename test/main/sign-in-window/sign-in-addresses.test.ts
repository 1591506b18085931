import { expect, it } from 'vitest';
import {
  classifySignInWindowNavigation,
  describeSignInAddress,
  signInPopupOpensInBrowser,
  signInWindowTitle,
  startsInteractiveSignIn,
} from '../../../src/main/sign-in-window/sign-in-addresses.ts';
import { LOCAL_HOST, LOCAL_ORIGIN } from '../../../src/shared/contracts/local-constants.ts';

const APP = LOCAL_ORIGIN;
const MICROSOFT = 'https://login.microsoftonline.com';

it.each([
  [`${APP}/api/auth/login`, true],
  [`${APP}/api/auth/login?silent=0`, true],
  [`${APP}/api/auth/login?silent=1&silent=0`, false],
  [`${APP}/api/auth/login/`, false],
  [`${APP}/desktop`, false],
  [`${MICROSOFT}/common`, false],
  [`https://name:word@${LOCAL_HOST}/api/auth/login`, false],
  ['/api/auth/login', false],
])('%s begins a sign-in: %s', (address, begins) => {
  expect(startsInteractiveSignIn(address)).toBe(begins);
});

it.each([
  [`${APP}/api/auth/callback?code=1`, 'continue'],
  [`${APP}/desktop`, 'finish'],
  ['https://bank.example/login', 'continue'],
  ['https://bank.example:444/login', 'refuse'],
  ['http://bank.example/login', 'refuse'],
  ['http://localhost:4000/', 'refuse'],
  ['ms-word:ofe|u|https://a.example/', 'refuse'],
  [`${APP}/desktop\\`, 'refuse'],
  [`blob:${APP}/desktop`, 'refuse'],
  [`${APP}/${'a'.repeat(16_384)}`, 'refuse'],
])('a sign-in that goes to %.80s: %s', (address, how) => {
  expect(classifySignInWindowNavigation(address)).toBe(how);
});

it.each([
  ['https://help.example/a', true, 'Sign in — help.example', 'https://help.example'],
  [`${APP}/desktop`, false, `Sign in — ${LOCAL_HOST}`, APP],
  ['http://help.example:81/a', false, 'Sign in — help.example:81', 'http://help.example:81'],
  [
    'https://login.microsoftonline.com.your.account.evil.example/',
    true,
    'Sign in — \u200e…ne.com.your.account.evil.example',
    'https://login.microsoftonline.com.your.account.evil.example',
  ],
  ['mailto:dana@help.example', false, 'Sign in', 'a mailto: address'],
  ['https://help.example/?a=\\', false, 'Sign in — help.example', 'an unreadable address'],
])('%s: opens in the browser %s, is named %s and logged as %s', (address, opens, title, logged) => {
  expect(signInPopupOpensInBrowser(address)).toBe(opens);
  expect(signInWindowTitle('Sign in', address)).toBe(title);
  expect(describeSignInAddress(address)).toBe(logged);
});
