/** What the build fills in; a run from the sources takes the development values. */
export interface BuildValues {
  readonly localHost: string;
  /** Allows plain HTTP to 127.0.0.1 and a development configuration; false in every release. */
  readonly loopbackHttp: boolean;
}

declare const KELVORA_BUILD: BuildValues | undefined;

const DEVELOPMENT: BuildValues = {
  localHost: 'workspace.kelvora.internal',
  loopbackHttp: true,
};

export const BUILD_VALUES: BuildValues = Object.freeze(
  typeof KELVORA_BUILD === 'undefined' ? DEVELOPMENT : KELVORA_BUILD,
);
