/** What the build fills in; a run from the sources takes the development values. */
export interface BuildValues {
  readonly version: string;
  /** Built to be installed: then nothing meant for development is taken. */
  readonly packaged: boolean;
  readonly localHost: string;
  /** Allows plain HTTP to 127.0.0.1 and a development configuration; false in every release. */
  readonly loopbackHttp: boolean;
  readonly accountServiceOrigin: string | null;
  /** With what the account service begins the two kinds of secrets that it hands out. */
  readonly accountTokenPrefixes: { readonly session: string; readonly renewal: string };
  /** Of the maker and its partner service: browsing to them is never kept back. */
  readonly ownDomains: readonly string[];
}

declare const KELVORA_BUILD: BuildValues | undefined;

const DEVELOPMENT: BuildValues = {
  version: '0.1.0',
  packaged: false,
  localHost: 'workspace.kelvora.internal',
  loopbackHttp: true,
  accountServiceOrigin: null,
  accountTokenPrefixes: { session: 'ses_', renewal: 'ren_' },
  ownDomains: [],
};

export const BUILD_VALUES: BuildValues = Object.freeze(
  typeof KELVORA_BUILD === 'undefined' ? DEVELOPMENT : KELVORA_BUILD,
);
