/*
 * Reads a development configuration from the file named on the command line and turns it into a
 * frozen `LocalConfiguration`. The switch is judged first, then the file is read, parsed and
 * checked setting by setting, each value passing a guard before it is used. Each refusal is a
 * `LocalApplicationError` whose detail names the place. The account section is checked as a whole,
 * and only when that fails is it searched for the setting to name.
 */
import { deepFreeze } from '../../../shared/deep-freeze.ts';
import { INTERFACE_LANGUAGES } from '../../../shared/interface-language.ts';
import { recordOf } from '../../../shared/record-of.ts';
import {
  type Fields,
  type Guard,
  isAnything,
  isBoolean,
  listOf,
  oneOf,
  type Read,
  readRecord,
} from '../../../shared/strict-read.ts';
import { LocalApplicationError } from './application-error.ts';
import { LAYOUT_PARTS, type LocalConfiguration } from './configuration.ts';
import { readPath, readSetting, readSettings, shortText } from './configuration-reading.ts';

const DEVELOPMENT_CONFIG_OPTION = '--kelvora-local-dev-config=';
const DEVELOPMENT_CONFIG_FORMAT = 'kelvora-local-dev-config/1';

interface DevelopmentConfigInput {
  readonly argv: readonly string[];
  readonly developmentBuild: boolean;
  readonly packaged: boolean;
  readonly readFile: (path: string) => string;
}

/** The configuration that a developer's switch names; null without the switch. */
export function readDevelopmentConfig({
  argv,
  developmentBuild,
  packaged,
  readFile,
}: DevelopmentConfigInput): LocalConfiguration | null {
  // The prefix includes the equals sign, so a switch whose path follows as a separate argument
  // does not match and counts as not given.
  const [given, ...more] = argv.filter(argument => argument.startsWith(DEVELOPMENT_CONFIG_OPTION));
  if (given === undefined) return null;
  // Refused rather than ignored: whoever gave the switch would work in the wrong profile.
  if (!developmentBuild || packaged)
    throw new LocalApplicationError('LOCAL_APP_DEV_CONFIG_REFUSED');
  // Two switches are refused even when they name the same file, so neither silently wins.
  if (more.length > 0) throw new LocalApplicationError('LOCAL_APP_CONFIG_INVALID', 'option');
  // The rest of the argument must be an absolute path: `--kelvora-local-dev-config=/tmp/dev.json`
  // gives `/tmp/dev.json`, while `dev.json` alone is refused as `option`.
  const path = readPath(given.slice(DEVELOPMENT_CONFIG_OPTION.length), 'option');
  return parseDevelopmentConfig(readWhole(path, readFile));
}

/**
 * Whatever stops the reading, be it a missing file or a lack of permission, ends in the same
 * error.
 */
function readWhole(path: string, readFile: (path: string) => string): string {
  try {
    return readFile(path);
  } catch {
    throw new LocalApplicationError('LOCAL_APP_PART_MISSING', 'config');
  }
}

/** The first setting of a wrong form refuses the whole file and is named by the error. */
export function parseDevelopmentConfig(json: string): LocalConfiguration {
  // All six members are required and no others may appear, so a file that forces no language must
  // still say `"language": null`.
  const config = readSettings(parsed(json), 'config', [
    'format',
    'profile',
    'layout',
    'account',
    'allowLoopbackHttp',
    'language',
  ]);
  readSetting(config.format, oneOf([DEVELOPMENT_CONFIG_FORMAT]), 'format');
  const profile = readSettings(config.profile, 'profile', ['userData', 'logs']);
  const parts = readSettings(config.layout, 'layout', LAYOUT_PARTS);
  return deepFreeze({
    development: true,
    layout: recordOf(LAYOUT_PARTS, part => readPath(parts[part], `layout.${part}`)),
    allowLoopbackHttp: readSetting(config.allowLoopbackHttp, isBoolean, 'allowLoopbackHttp'),
    profile: {
      userData: readPath(profile.userData, 'profile.userData'),
      logs: readPath(profile.logs, 'profile.logs'),
    },
    account: readAccountSection(config.account),
    language: readSetting(config.language, oneOf([...INTERFACE_LANGUAGES, null]), 'language'),
  });
}

function parsed(json: string): unknown {
  try {
    return JSON.parse(json);
  } catch {
    // The parser's own error is dropped, since its message can quote the file's text.
    throw new LocalApplicationError('LOCAL_APP_CONFIG_INVALID', 'json');
  }
}

const isScope = shortText(200);
const areScopes = listOf(isScope, 10);

const ACCOUNT_ORIGIN = { serviceOrigin: shortText() };
const ACCOUNT_REST = {
  authority: shortText(),
  authorityHost: shortText(),
  tenantId: shortText(),
  platformIssuer: shortText(),
  clientId: shortText(),
  // An empty list is refused; to get the default, the member has to be left out.
  scopes: (value: unknown): value is readonly string[] => areScopes(value) && value.length > 0,
  returnAddressHost: oneOf(['localhost', '127.0.0.1']),
  prompt: oneOf(['select_account', 'login']),
};

/** How the account service is reached; all but the origin has a default in the account settings. */
export type AccountSection = Read<typeof ACCOUNT_ORIGIN, typeof ACCOUNT_REST>;

function readAccountSection(value: unknown): AccountSection {
  // Unknown members and a missing `serviceOrigin` are refused here by name, which leaves only
  // wrong forms for the check that follows.
  const given = readSettings(value, 'account', ['serviceOrigin'], Object.keys(ACCOUNT_REST));
  const section = readRecord(given, ACCOUNT_ORIGIN, ACCOUNT_REST);
  if (section) return section;
  throw new LocalApplicationError('LOCAL_APP_CONFIG_INVALID', wrongAccountSetting(given));
}

/**
 * Runs only after `readRecord` has refused the section, which does not say why. It tries the
 * guards again one by one, origin first, and skips members that were not given, as they may be
 * absent.
 */
function wrongAccountSetting(given: Fields): string {
  const forms = Object.entries<Guard<unknown>>({ ...ACCOUNT_ORIGIN, ...ACCOUNT_REST });
  const wrong = forms.find(
    ([name, isRight]) => Object.hasOwn(given, name) && !isRight(given[name]),
  );
  const setting = `account.${wrong?.[0]}`;
  const { scopes } = given;
  // Only a list of acceptable length is searched for its bad entry: `["mail", 5]` is named
  // `account.scopes.1`. Anything else, and an empty list, is named as `account.scopes`.
  if (setting !== 'account.scopes' || !listOf(isAnything, 10)(scopes)) return setting;
  const scope = scopes.findIndex(entry => !isScope(entry));
  return scope < 0 ? setting : `${setting}.${scope}`;
}
