import { SIGN_IN_REGISTRATIONS } from '../../../shared/build-values.ts';
import type { Ranges } from '../configuration/checked-settings.ts';

/** A way through the directory to somebody else's accounts. */
export type DoorFWay = 'google' | 'apple';

const { tenantId, authorityHost, issuerDomain, serviceApplicationId, ...clients } =
  SIGN_IN_REGISTRATIONS;

/** The maker's sign-in directory, as the build pins it. */
export const VIMRA_ACCOUNT_DIRECTORY = Object.freeze({
  tenantId,
  authorityHost,
  authority: `https://${authorityHost}/${tenantId}`,
  platformIssuer: `https://${tenantId}.${issuerDomain}/${tenantId}/v2.0`,
  clientId: clients.emailClientId,
  serviceScope: `api://${serviceApplicationId}/session.start`,
});

export const DEFAULT_SCOPES: readonly string[] = Object.freeze([
  'openid',
  'profile',
  VIMRA_ACCOUNT_DIRECTORY.serviceScope,
]);

export const DOOR_F_CLIENT_IDS = Object.freeze({ google: clients.googleClientId, apple: '' });
const DOOR_F_OFFERED = Object.freeze({ google: true, apple: false });
export const DOOR_F_DOMAIN_HINT: Readonly<Record<DoorFWay, string | null>> = Object.freeze({
  google: null,
  apple: null,
});
/** Else a browser signed in as somebody else would sign this person in silently. */
export const DOOR_F_PROMPT = 'login' as const;

const DOOR_M_OFFERED = true;
export const MICROSOFT_MAIL_CLIENT_ID = clients.microsoftClientId;

const MICROSOFT_HOST = 'login.microsoftonline.com';

export const MICROSOFT_SIGN_IN = Object.freeze({
  loginOrigin: `https://${MICROSOFT_HOST}`,
  authorityHost: MICROSOFT_HOST,
  authoritySegment: 'common',
  issuerTemplate: `https://${MICROSOFT_HOST}/{tenantid}/v2.0`,
  /** Nothing that lets anybody ask again later: a sign-in needs no refresh token. */
  scopes: Object.freeze(['openid', 'profile', 'email'] as const),
});

/** An empty client turns its way off. */
export function doorFDefaultClientId(way: DoorFWay): string {
  return DOOR_F_OFFERED[way] ? DOOR_F_CLIENT_IDS[way] : '';
}

export function doorMDefaultClientId(): string {
  return DOOR_M_OFFERED ? MICROSOFT_MAIL_CLIENT_ID : '';
}

/** Milliseconds, but for the last two. */
export const DEFAULT_TIMING = Object.freeze({
  signInTimeoutMs: 600_000,
  requestTimeoutMs: 20_000,
  backoffBaseMs: 5_000,
  backoffCapMs: 300_000,
  resumeSpreadMs: 3_000,
  startSpreadMs: 30_000,
  offlineRecheckMs: 30_000,
  statementsPerMinute: 20,
  statementsInFlight: 4,
});

type TimingName = keyof typeof DEFAULT_TIMING;
export type AccountTiming = Readonly<Record<TimingName, number>>;

export const TIMING_RANGES: Ranges<TimingName> = Object.freeze({
  signInTimeoutMs: [5_000, 1_800_000],
  requestTimeoutMs: [1_000, 120_000],
  backoffBaseMs: [100, 600_000],
  backoffCapMs: [100, 86_400_000],
  resumeSpreadMs: [0, 3_600_000],
  startSpreadMs: [0, 3_600_000],
  offlineRecheckMs: [100, 3_600_000],
  statementsPerMinute: [1, 600],
  statementsInFlight: [1, 64],
});
