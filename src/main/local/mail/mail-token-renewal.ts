/*
 * Makes the keeper of mailbox access tokens by handing the shared token keeper a set of rules for
 * mail. The rules say which codes are used, which providers are offered, whether granted scopes
 * cover an ask, and how a renewal is requested. The settings feed these rules, and of them only
 * the timing goes on to the keeper itself.
 */
import { googleScope } from '../connections/account-facts.ts';
import { renewalRequestOf } from '../connections/tokens/renewal-request.ts';
import {
  createTokenKeeper,
  type GrantRules,
  type TokenKeeper,
  type TokenKeeperPorts,
} from '../connections/tokens/token-keeper.ts';
import type { MailAskMembers } from './mail-channel-messages.ts';
import {
  grantedPurposes,
  LOCAL_MAIL_SCOPES,
  type MailRefusalCode,
} from './mail-channel-protocol.ts';
import type { MailSettings } from './mail-provider-settings.ts';
import type { MailRecord } from './mail-record.ts';

export type MailTokenAsk = MailAskMembers['access-token'];
export type MailTokenKeeper = TokenKeeper<MailRecord, MailTokenAsk, MailRefusalCode>;

/**
 * Timing comes with the settings, so the ports leave it out.
 */
export interface MailTokenKeeperPorts extends Omit<TokenKeeperPorts<MailRecord>, 'timing'> {
  readonly settings: Pick<MailSettings, 'microsoft' | 'google' | 'timing'>;
}

export function createMailTokenKeeper({
  settings,
  ...ports
}: MailTokenKeeperPorts): MailTokenKeeper {
  const { google, timing } = settings;
  const rules: GrantRules<MailRecord, MailTokenAsk, MailRefusalCode> = {
    codes: CODES,
    lostScopes: 'mail-scopes-missing',
    identityScopes: IDENTITY_SCOPES,
    codeOfEnd: () => CODES.reconnect,
    // A mailbox at Microsoft stays in use where no new one could be connected.
    isOffered: provider => provider === 'microsoft' || google.offered,
    // An ask without a purpose, or no ask at all, is judged as one for 'mail'.
    covers: (provider, scopes, ask) => grantedPurposes(provider, scopes)[ask?.purpose ?? 'mail'],

    // Passes the provider's full requested list, not just the scopes that the record holds.
    renewalRequest: record =>
      renewalRequestOf(record, LOCAL_MAIL_SCOPES[record.provider].requested, settings),
  };
  return createTokenKeeper(rules, { ...ports, timing });
}

const CODES = Object.freeze({
  notReady: 'LOCAL_MAIL_NOT_READY',
  notConnected: 'LOCAL_MAIL_NOT_CONNECTED',
  reconnect: 'LOCAL_MAIL_RECONNECT_REQUIRED',
  scopesMissing: 'LOCAL_MAIL_SCOPES_MISSING',
  unavailable: 'LOCAL_MAIL_PROVIDER_UNAVAILABLE',
  failed: 'LOCAL_MAIL_FAILED',
} as const);

const IDENTITY_SCOPES: readonly string[] = Object.freeze([
  'openid',
  'profile',
  'email',
  'offline_access',
  googleScope('userinfo.email'),
]);
