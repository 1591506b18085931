/*
 * Builds a complete set of application options that touch neither disk nor network on their own,
 * so a test names just the options it cares about. The spread of `changes` comes last and is
 * shallow: a test that passes `settings` or `config` replaces that whole object, not single fields
 * inside it. Callbacks for events and logs do nothing, while the launcher and the engine loader
 * fail on use, so that a test reaching them by accident breaks instead of passing quietly.
 */
import type { ApplicationOptions } from '../../../../src/main/local/application/application-options.ts';
import { createLocalFront } from '../../../../src/main/local/front/local-front.ts';
import { LOCAL_DEFAULT_ROUTES } from '../../../../src/main/local/front/prepare-local-shell.ts';
import { memoryKeyStore } from '../../../support/memory-key-store.ts';
import { memorySession } from '../../../support/memory-session.ts';
import { playedAccount } from '../../../support/played-account.ts';
import { SHIPPED_LAYOUT } from '../../../support/shipped.ts';
import { transportTo } from '../../../support/transport-to.ts';

/** A computer on which nothing happens by itself; a test changes what it is about. */
export function applicationOptions(changes: Partial<ApplicationOptions> = {}): ApplicationOptions {
  // Made once per call and handed out by `createAccountClient` below, so clients asked for twice
  // from the same options are one object with one state.
  const account = playedAccount();
  return {
    config: {
      development: true,
      layout: SHIPPED_LAYOUT,
      profile: null,
      account: { serviceOrigin: 'https://account.test' },
      allowLoopbackHttp: true,
      language: 'en',
    },
    settings: {
      shellLanguage: () => 'en',
      workspaceLanguage: () => 'en',
      recordShellLanguage: async () => {},
      recordWorkspaceLanguage: async () => {},
    },
    profile: { userData: '/nowhere/Kelvora/vimra-local' },
    prepared: { front: createLocalFront({ routes: LOCAL_DEFAULT_ROUTES }) },
    platform: process.platform,
    appVersion: '1.0.0',
    preferredLanguages: ['en'],
    countryCode: 'IL',
    hasSingleInstanceLock: () => true,
    localSession: memorySession().session,
    defaultSession: memorySession().session,
    keyStore: memoryKeyStore(),
    transportTo,
    baseLauncher: {
      kind: 'none',
      // This throws straight into the caller, whereas `loadEngine` below is async and so gives
      // back a rejected promise.
      launch() {
        throw new Error('No program is started here.');
      },
    },
    loadEngine: async () => {
      throw new Error('No engine is loaded here.');
    },
    parentEnvironment: {},
    openExternal: async () => {},
    network: { isOnline: () => true },
    power: { onSuspend: () => () => {}, onResume: () => () => {} },
    lockSignals: { onSuspend: () => () => {}, onLockScreen: () => () => {}, idleSeconds: () => 0 },
    channels: { handle: () => () => {} },
    partFactories: [],
    quit: () => {},
    restart: () => {},
    log: () => {},
    processOutput: () => {},
    factories: { createAccountClient: () => account },
    ...changes,
  };
}
