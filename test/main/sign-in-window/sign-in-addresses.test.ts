import { expect, it } from 'vitest';
import {
  classifySignInWindowNavigation,
  describeSignInAddress,
  signInPopupOpensInBrowser,
  signInWindowTitle,
  startsInteractiveSignIn,
} from '../../../src/main/sign-in-window/sign-in-addresses.ts';

const APP = 'https://workspace.test';
const DEVELOPMENT = 'http://localhost:3000';
const MICROSOFT = 'https://login.microsoftonline.com';

it.each([
  [`${APP}/api/auth/login`, true],
  [`${APP}/api/auth/login?silent=0`, true],
  [`${APP}/api/auth/login?silent=1&silent=0`, false],
  [`${APP}/api/auth/login/`, false],
  [`${APP}/desktop`, false],
  [`${MICROSOFT}/common`, false],
  [`https://name:word@workspace.test/api/auth/login`, false],
  ['/api/auth/login', false],
])('%s begins a sign-in: %s', (address, begins) => {
  expect(startsInteractiveSignIn(address, APP)).toBe(begins);
});

it.each([
  [`${APP}/api/auth/callback?code=1`, APP, 'continue'],
  [`${APP}/desktop`, APP, 'finish'],
  ['https://bank.example/login', APP, 'continue'],
  ['https://bank.example:444/login', APP, 'refuse'],
  ['http://bank.example/login', APP, 'refuse'],
  ['http://localhost:4000/', APP, 'refuse'],
  ['http://127.0.0.1:4000/', DEVELOPMENT, 'continue'],
  ['http://bank.example/', DEVELOPMENT, 'refuse'],
  ['ms-word:ofe|u|https://a.example/', APP, 'refuse'],
  [`${APP}/desktop\\`, APP, 'refuse'],
  [`blob:${APP}/desktop`, APP, 'refuse'],
  [`${APP}/${'a'.repeat(16_384)}`, APP, 'refuse'],
  [`${APP}/desktop`, 'file:///app', 'refuse'],
])('the sign-in that goes to %.80s for %s: %s', (address, app, how) => {
  expect(classifySignInWindowNavigation(address, app)).toBe(how);
});

it.each([
  ['https://help.example/a', true, 'Sign in — help.example', 'https://help.example'],
  [`${APP}/desktop`, false, 'Sign in — workspace.test', APP],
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
  expect(signInPopupOpensInBrowser(address, APP)).toBe(opens);
  expect(signInWindowTitle('Sign in', address)).toBe(title);
  expect(describeSignInAddress(address)).toBe(logged);
});
