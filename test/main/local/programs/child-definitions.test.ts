/*
 * Checks what a local program is started with: its environment, its paths, its secrets and its
 * folder. The platform is passed in as a value, so the rules of Windows, macOS and Linux are
 * tested on any machine. Nothing is launched; the tests look at the returned definitions and at
 * the errors thrown while building them.
 */
import { describe, expect, it } from 'vitest';
import {
  localChildDefinitions,
  localPageServerDefinition,
} from '../../../../src/main/local/programs/child-definitions.ts';
import { buildChildEnvironment } from '../../../../src/main/local/programs/child-environment.ts';

describe('what a program inherits', () => {
  it.each([
    ['win32' as const, { Path: 'a', TEMP: 'b' }],
    ['darwin' as const, { PATH: 'c', HOME: 'd' }],
  ])('on %s', (platform, inherited) => {
    // What is inherited depends on the platform and on the spelling of the name. On darwin PATH
    // passes while Path and TEMP fall away; on win32 HOME does. NODE_OPTIONS passes on neither.
    const parent = { Path: 'a', TEMP: 'b', HOME: 'd', NODE_OPTIONS: '--x', LANG: undefined };
    const given = platform === 'win32' ? parent : { ...parent, PATH: 'c' };
    expect(buildChildEnvironment(given, platform)).toEqual(inherited);
  });

  it('may be added to, but not by what changes how it runs', () => {
    // An added value wins over the inherited one of the same name.
    const { PATH } = buildChildEnvironment({ PATH: 'a' }, 'linux', { PATH: 'b' });
    expect(PATH).toBe('b');
    // A proxy variable is refused by name, even in small letters, whereas LANG is refused just for
    // its value, a number.
    expect(() => buildChildEnvironment({}, 'linux', { https_proxy: 'x' })).toThrow(
      'A local process may not be given https_proxy.',
    );
    expect(() => buildChildEnvironment({}, 'linux', { LANG: 1 })).toThrow(
      'Environment value of LANG must be text.',
    );
  });
});

describe('the definitions', () => {
  const paths = {
    engineEntry: '/app/engine.js',
    backendEntry: '/app/backend.js',
    engineRoot: '/p/engine',
    templateDir: '/app/template',
    fileStorageRoot: '/p/files',
    backendWorkingDirectory: '/p/backend',
    workingCopyRoot: '/p/wc',
  };
  const options = {
    installationKey: new Uint8Array(32).fill(5),
    paths,
    locale: {
      language: 'he',
      timezone: 'Asia/Jerusalem',
      currency: 'ILS',
      country: 'IL',
      displayName: 'x',
    },
    parentEnvironment: { HOME: '/home/x', SECRET: 'x' },
    platform: 'linux',
  } as const;

  it('give every launch fresh keys', () => {
    const [engine] = localChildDefinitions(options);
    const first = engine.startPayload({ peers: {} }).secrets ?? {};
    const second = engine.startPayload({ peers: {} }).secrets ?? {};
    expect(Object.keys(first)).toEqual(['database', 'backup']);
    expect(first).toEqual(second);
    // The keys are equal but must not share memory. The supervisor overwrites a payload with zeros
    // once it is handed over, so a shared array would give the next launch an empty key.
    first.database?.fill(0);
    expect(second.database?.some(byte => byte !== 0)).toBe(true);
  });

  it('refuse paths that are not absolute on the given system, and a key that is none', () => {
    // The key is too short in all three cases, so a path error shows that paths are checked first.
    // Only with good paths does the key's own error appear.
    const withPath = (path: object) => () =>
      localChildDefinitions({
        ...options,
        installationKey: new Uint8Array(3),
        paths: { ...paths, ...path },
      });
    expect(withPath({ templateDir: 'template' })).toThrow('The local process path templateDir');
    // This path is absolute, but the tab in it is enough to refuse it.
    expect(withPath({ workingCopyRoot: '/p/\twc' })).toThrow(
      'The local process path workingCopyRoot',
    );
    expect(withPath({})).toThrow('The installation key must be exactly 32 bytes.');
  });

  it('start the page server in its own folder, by the rules of the given system', () => {
    const pages = localPageServerDefinition({
      ...options,
      platform: 'win32',
      paths: { pageServerEntry: 'C:\\app\\local\\pages.js', pagesAppDirectory: 'C:\\app\\pages' },
      timing: { stopGraceMs: 5 },
    });
    expect(pages).toMatchObject({ readyTimeoutMs: 120_000, stopGraceMs: 5 });
    // The folder is that of the entry file, split by Windows rules. Only the stop grace was given,
    // so the ready timeout keeps its default.
    expect(pages.launch.cwd).toBe('C:\\app\\local');
  });
});
