/*
 * Supplies the drive-specific rules by which the general token keeper renews and judges tokens.
 * The keeper does the work; the rules choose refusal codes, turn away answers that are too wide,
 * and say which scopes a renewal asks for.
 */
import { renewalRequestOf } from '../connections/tokens/renewal-request.ts';
import {
  createTokenKeeper,
  type GrantRules,
  type TokenAsk,
  type TokenKeeper,
  type TokenKeeperPorts,
} from '../connections/tokens/token-keeper.ts';
import { ORGANISATION_REFUSALS } from './drive-connect.ts';
import {
  driveScopeVerdict,
  type FilesRefusalCode,
  filesGrantsOf,
  LOCAL_FILES_SCOPES,
} from './files-channel-protocol.ts';
import type { FilesSettings } from './files-provider-settings.ts';
import { type FilesRecord, possibleScopes } from './files-record.ts';

export type FilesTokenKeeper = TokenKeeper<FilesRecord, TokenAsk, FilesRefusalCode>;

/**
 * Timing is left out of the ports because it comes from settings, so the two cannot disagree.
 */
export interface FilesTokenKeeperPorts extends Omit<TokenKeeperPorts<FilesRecord>, 'timing'> {
  readonly settings: Pick<FilesSettings, 'microsoft' | 'google' | 'timing'>;
}

export function createFilesTokenKeeper({
  settings,
  ...ports
}: FilesTokenKeeperPorts): FilesTokenKeeper {
  const rules: GrantRules<FilesRecord, TokenAsk, FilesRefusalCode> = {
    codes: CODES,
    lostScopes: 'files-scopes-missing',
    identityScopes: IDENTITY_SCOPES,
    // An error listed in ORGANISATION_REFUSALS keeps the code it has there; any other asks for a
    // reconnect.
    codeOfEnd: error =>
      error === null ? CODES.scopesMissing : (ORGANISATION_REFUSALS[error] ?? CODES.reconnect),
    // A token that opens more than the picked files is let go.
    refuseAnswer: (provider, { scope }) =>
      provider === 'google' && scope !== null && driveScopeVerdict(scope) !== 'exact'
        ? 'scope-not-drive-file'
        : null,
    isOffered: provider => settings[provider].offered,
    // One grant is enough: with Files.ReadWrite but no Files.Read.All, a Microsoft drive still has
    // own and stays covered.
    covers: (provider, scopes) => filesGrantsOf(provider, scopes).length > 0,
    renewalRequest(record) {
      const { requested } = LOCAL_FILES_SCOPES[record.provider];
      // For a personal directory Files.Read.All drops out, leaving five of the six Microsoft
      // scopes.
      return renewalRequestOf(record, possibleScopes(record.directoryId, requested), settings);
    },
  };
  return createTokenKeeper(rules, { ...ports, timing: settings.timing });
}

const CODES = Object.freeze({
  notReady: 'LOCAL_FILES_NOT_READY',
  notConnected: 'LOCAL_FILES_NOT_CONNECTED',
  reconnect: 'LOCAL_FILES_RECONNECT_REQUIRED',
  scopesMissing: 'LOCAL_FILES_SCOPES_MISSING',
  unavailable: 'LOCAL_FILES_PROVIDER_UNAVAILABLE',
  failed: 'LOCAL_FILES_FAILED',
} as const);

const IDENTITY_SCOPES = Object.freeze(['openid', 'profile', 'email', 'offline_access']);
