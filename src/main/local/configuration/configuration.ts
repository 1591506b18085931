import type { InterfaceLanguage } from '../../../shared/interface-language.ts';
import type { AccountSection } from './development-config.ts';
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
