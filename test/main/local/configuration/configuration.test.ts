/*
 * Checks the two ways to a configuration: a JSON file named by a switch in a development run, and
 * the resources folder of an installed application. Failures are compared as a pair of code and
 * detail, where the detail names the wrong member by its path. The cases are mostly variations on
 * one valid configuration, GIVEN, so that a refusal can be traced to what was changed.
 */
import { describe, expect, it } from 'vitest';
import { LAYOUT_PARTS } from '../../../../src/main/local/configuration/configuration.ts';
import {
  parseDevelopmentConfig,
  readDevelopmentConfig,
} from '../../../../src/main/local/configuration/development-config.ts';
import { packagedConfig } from '../../../../src/main/local/configuration/packaged-config.ts';
import { recordOf } from '../../../../src/shared/record-of.ts';

/**
 * Valid as it stands. The layout is built from LAYOUT_PARTS, so a part added there gets a path
 * here too.
 */
const GIVEN = {
  format: 'kelvora-local-dev-config/1',
  profile: { userData: '/home/x/profile', logs: '/home/x/logs' },
  layout: recordOf(LAYOUT_PARTS, part => `/work/${part}`),
  account: { serviceOrigin: 'http://127.0.0.1:9000', scopes: ['openid'], prompt: 'login' },
  allowLoopbackHttp: true,
  language: null,
};

/**
 * Null means that nothing was thrown. A run that is expected to succeed is therefore checked for
 * that alone, not for its result.
 */
const refusal = (run: () => unknown) => {
  try {
    run();
  } catch (error) {
    const { code, detail } = error as { code: string; detail: string | null };
    return [code, detail];
  }
  return null;
};

describe('a development configuration', () => {
  it('is taken whole, with its paths normalised, and frozen', () => {
    // The path /work/x/../template must come out as /work/template. The format is dropped from the
    // result, and development is added.
    const layout = { ...GIVEN.layout, templateDir: '/work/x/../template' };
    const config = parseDevelopmentConfig(JSON.stringify({ ...GIVEN, layout }));
    const { format: _, ...settings } = GIVEN;
    expect(config).toEqual({
      ...settings,
      development: true,
      layout: { ...layout, templateDir: '/work/template' },
    });
    expect(Object.isFrozen(config.account.scopes)).toBe(true);
  });

  // Taking a member out differs from setting it to null: language may be null, as in GIVEN, but it
  // may not be absent.
  const { language: _, ...withoutLanguage } = GIVEN;
  const { engineEntry: __, ...layoutWithoutEngine } = GIVEN.layout;
  const account = (more: object) => ({ ...GIVEN, account: { ...GIVEN.account, ...more } });
  const templateDir = (path: string) => ({
    ...GIVEN,
    layout: { ...GIVEN.layout, templateDir: path },
  });
  // Rows with two faults fix the order of the checks: a wrong format is named before an empty
  // layout, a wrong profile before the layout, and allowLoopbackHttp before the paths of the
  // profile. Scopes are counted from zero, so account.scopes.3 is the fourth. The limits are
  // passed by one: 11 scopes, a scope of 201 characters, a path of 1025.
  it.each<[string, unknown]>([
    ['config', []],
    ['config.comment', { ...GIVEN, comment: '' }],
    ['config.language', withoutLanguage],
    ['format', { ...GIVEN, format: 'kelvora-local-dev-config/2', layout: {} }],
    ['profile', { ...GIVEN, profile: null, layout: {} }],
    ['profile.logs', { ...GIVEN, profile: { userData: '/x' } }],
    ['profile.logs', { ...GIVEN, profile: { userData: '/x', logs: 'x' } }],
    ['layout.engineEntry', { ...GIVEN, layout: layoutWithoutEngine }],
    ['layout.templateDir', templateDir('work/template')],
    ['layout.templateDir', templateDir(`/${'x'.repeat(1024)}`)],
    ['layout.templateDir', templateDir('/work/\x7f')],
    ['allowLoopbackHttp', { ...GIVEN, allowLoopbackHttp: 1, profile: { userData: '', logs: '' } }],
    ['account.serviceOrigin', account({ serviceOrigin: '' })],
    ['account.secret', account({ secret: 'x' })],
    ['account.scopes', account({ scopes: [] })],
    ['account.scopes', account({ scopes: Array(11).fill('x') })],
    ['account.scopes.3', account({ scopes: ['a', 'b', 'c', 'd'.repeat(201)] })],
    ['account.returnAddressHost', account({ returnAddressHost: '::1' })],
    ['account.prompt', account({ prompt: 'consent' })],
    ['language', { ...GIVEN, language: 'fr' }],
  ])('names %s when that is wrong', (detail, config) => {
    expect(refusal(() => parseDevelopmentConfig(JSON.stringify(config)))).toEqual([
      'LOCAL_APP_CONFIG_INVALID',
      detail,
    ]);
  });

  const option = '--kelvora-local-dev-config=';
  // In a release build or a packaged run the switch itself is refused, with its own code and no
  // detail, so nobody can steer an installed application with a file.
  it.each([
    ['no switch', ['x'], {}, null],
    [
      'a release build',
      [`${option}/a`],
      { developmentBuild: false },
      ['LOCAL_APP_DEV_CONFIG_REFUSED', null],
    ],
    ['a packaged run', [`${option}/a`], { packaged: true }, ['LOCAL_APP_DEV_CONFIG_REFUSED', null]],
    ['two switches', [`${option}/a`, `${option}/a`], {}, ['LOCAL_APP_CONFIG_INVALID', 'option']],
    ['a relative path', [`${option}a`], {}, ['LOCAL_APP_CONFIG_INVALID', 'option']],
    ['a missing file', [`${option}/none`], {}, ['LOCAL_APP_PART_MISSING', 'config']],
    ['a file that is no JSON', [`${option}/a`], {}, ['LOCAL_APP_CONFIG_INVALID', 'json']],
  ])('of a run with %s', (_, argv, given, expected) => {
    // The path /none plays a missing file; other paths yield a lone brace, which is no complete
    // JSON. The two faults must be told apart, as a missing part and as an invalid configuration.
    const readFile = (path: string) => {
      if (path === '/none') throw new Error('ENOENT');
      return '{';
    };
    const run = () =>
      readDevelopmentConfig({ argv, developmentBuild: true, packaged: false, readFile, ...given });
    expect(refusal(run)).toEqual(expected);
  });
});

describe('the configuration of an installed application', () => {
  const packaged = (accountServiceOrigin: string, resourcesPath = '/opt/kelvora/resources') =>
    packagedConfig({ resourcesPath, accountServiceOrigin });

  it('follows from the resources folder', () => {
    const config = packaged('https://account.example');
    expect(config).toMatchObject({ development: false, profile: null, allowLoopbackHttp: false });
    // Each path of the layout must lie under local in the resources folder, whatever parts there
    // are.
    for (const path of Object.values(config.layout)) {
      expect(path).toMatch(/^\/opt\/kelvora\/resources\/local\//);
    }
  });

  it('needs an account service', () => {
    // An address that was not set has its own code. One that is set but malformed, here by a line
    // break, is reported under the same name as in a development file.
    expect(refusal(() => packaged(''))).toEqual(['LOCAL_APP_ACCOUNT_SERVICE_UNSET', null]);
    expect(refusal(() => packaged('a\n'))).toEqual([
      'LOCAL_APP_CONFIG_INVALID',
      'account.serviceOrigin',
    ]);
  });
});
