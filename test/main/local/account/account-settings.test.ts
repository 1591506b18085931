import { expect, test } from 'vitest';
import { resolveAccountSettings } from '../../../../src/main/local/account/account-settings.ts';

test.each([
  ['https://accounts.example', false, true],
  ['https://accounts.example/', true, false],
  ['https://Accounts.example', true, false],
  ['https://accounts.example:443', true, false],
  ['https://me@accounts.example', true, false],
  ['http://127.0.0.1:4711', true, true],
  ['http://127.0.0.1:4711', false, false],
  ['http://localhost:4711', true, false],
  ['http://accounts.example', true, false],
  ['accounts.example', true, false],
  ['', true, false],
])('the service %j (loopback HTTP: %s) is taken: %s', (serviceOrigin, allowLoopbackHttp, taken) => {
  const resolve = () => resolveAccountSettings({ serviceOrigin }, { allowLoopbackHttp });
  if (taken) expect(resolve()).toEqual({ serviceOrigin });
  else expect(resolve).toThrow('"serviceOrigin"');
});
