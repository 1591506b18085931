/*
 * Tests that plain HTTP is allowed only when the build flag permits it and the program isn't
 * packaged.
 */
import { afterEach, expect, it, vi } from 'vitest';

afterEach(() => vi.unstubAllGlobals());

it.each([
  ['a development run', { loopbackHttp: true, packaged: false }, true],
  ['an installed program', { loopbackHttp: true, packaged: true }, false],
  ['a release', { loopbackHttp: false, packaged: false }, false],
])('in %s plain HTTP goes at most to this computer', async (_, build, allowed) => {
  vi.stubGlobal('KELVORA_BUILD', build);
  // Drops the cached module, so that the import below evaluates it again under the flags of this
  // row.
  vi.resetModules();
  const { plainHttpAllowed } = await import('../../src/shared/service-origin.ts');
  expect(['127.0.0.1', 'localhost', '[::1]'].map(plainHttpAllowed)).toEqual([
    allowed,
    false,
    false,
  ]);
});
