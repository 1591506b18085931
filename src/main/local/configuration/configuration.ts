import type { InterfaceLanguage } from '../../../shared/interface-language.ts';
import type { LocalProfile } from './folders.ts';

/** Where the files shipped beside the application lie. */
export const LAYOUT_PARTS = Object.freeze([
  'engineEntry',
  'backendEntry',
  'pageServerEntry',
  'pagesAppDirectory',
  'templateDir',
  'engineModule',
  'migrationsRoot',
  'windowsDirectory',
  'windowBridgeScript',
] as const);

type LocalLayout = Readonly<Record<(typeof LAYOUT_PARTS)[number], string>>;

/** How the account service is reached; all but the origin has a default in the account settings. */
export type AccountSection = Readonly<{
  serviceOrigin: string;
  authority?: string;
  authorityHost?: string;
  tenantId?: string;
  platformIssuer?: string;
  clientId?: string;
  scopes?: readonly string[];
  returnAddressHost?: 'localhost' | '127.0.0.1';
  prompt?: 'select_account' | 'login';
}>;

export type LocalConfiguration = Readonly<{
  development: boolean;
  layout: LocalLayout;
  /** Null in an installed application, whose profile follows from its identity. */
  profile: LocalProfile | null;
  account: AccountSection;
  allowLoopbackHttp: boolean;
  /** Forces the shell's language. */
  language: InterfaceLanguage | null;
}>;
