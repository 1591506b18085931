/** What the build fills in; a run from the sources takes the development values. */
export interface BuildValues {
  readonly version: string;
  /** In UTC and whole seconds, such as `2026-01-31T12:00:00Z`; null in a run from the sources. */
  readonly madeAt: string | null;
  /** Built to be installed: then nothing meant for development is taken. */
  readonly packaged: boolean;
  /** Names all files of the local programs; "" in whatever is none of a release's main program. */
  readonly packageManifestDigest: string;
  readonly localHost: string;
  /** Allows plain HTTP to 127.0.0.1 and a development configuration; false in every release. */
  readonly loopbackHttp: boolean;
  readonly accountServiceOrigin: string | null;
  /** Of the maker and its partner service: browsing to them is never kept back. */
  readonly ownDomains: readonly string[];
  /** Where the maker answers who asks what it keeps about them; null: no card names it. */
  readonly privacyAddress: string | null;
  /** Null: this build never updates itself. */
  readonly updates: UpdateValues | null;
}

/** What a build believes of updates, each as text; read and judged as a whole at every start. */
export interface UpdateValues {
  /** `on`, else this build never updates itself either. */
  readonly selfUpdate: string;
  /** `stable` or `test`. */
  readonly channel: string;
  readonly feedOrigin: string;
  /** A JSON document with the public keys that may sign for the feed. */
  readonly keys: string;
  /** The lowest running number of a manifest that is ever accepted. */
  readonly sequenceFloor: string;
  /** Where a person fetches the program by hand. */
  readonly downloadPage: string;
  /** JSON of who signs the installers for Windows: `commonName`, `organization` and `country`. */
  readonly windowsPublisher: string;
  /** Of a test build whose feed lies on this computer; else empty. */
  readonly testCertificateSha256: string;
}

declare const KELVORA_BUILD: BuildValues | undefined;

const DEVELOPMENT: BuildValues = {
  version: '0.1.0',
  madeAt: null,
  packaged: false,
  packageManifestDigest: '',
  localHost: 'workspace.kelvora.internal',
  loopbackHttp: true,
  accountServiceOrigin: null,
  ownDomains: [],
  privacyAddress: 'privacy@kelvora.example',
  updates: null,
};

export const BUILD_VALUES: BuildValues = Object.freeze(
  typeof KELVORA_BUILD === 'undefined' ? DEVELOPMENT : KELVORA_BUILD,
);

/**
 * What the maker registered to sign people in: its directory, and a client for each way. The hosts
 * are reserved names that nobody can own, until a deployment puts its own registrations here.
 */
export const SIGN_IN_REGISTRATIONS = Object.freeze({
  tenantId: '5d2f7c1e-8a34-4c0b-9e61-3b7f0a9d42c8',
  authorityHost: 'sign-in.kelvora.example',
  issuerDomain: 'sign-in.kelvora.example',
  /** The account service, to which a sign-in at the directory is shown. */
  serviceApplicationId: 'c03b9a5e-1f76-4d28-8b1a-6e5d9f20c7a4',
  emailClientId: '8e41d6b2-07c9-4f3a-a5d8-92c6b1e0f735',
  googleClientId: '2a9c5f80-6b1d-4e72-b3f4-d18e7a06c59b',
  microsoftClientId: 'f6708b3d-c2e5-49a1-8d07-5a4c3e9b12f6',
});

/** The maker's own client at Google, which connects mailboxes there. */
export const GOOGLE_MAIL_CLIENT_ID = '518204937716-mail.apps.googleusercontent.com';
/** Another one, so that a person allows the workspace their files apart from their mail. */
export const GOOGLE_DRIVE_CLIENT_ID = '518204937716-drive.apps.googleusercontent.com';

/**
 * The public list of radio stations: a host that names its mirrors, and the domain under which each
 * of them must lie.
 */
export const RADIO_DIRECTORY = Object.freeze({
  discoveryHost: 'all.api.radio-browser.info',
  domain: 'api.radio-browser.info',
});

/** With what the account service begins the two kinds of secrets that it hands out. */
export const ACCOUNT_TOKEN_PREFIXES = Object.freeze({ session: 'ses_', renewal: 'ren_' });
