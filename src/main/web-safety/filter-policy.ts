import { deepFreeze } from '../../shared/deep-freeze.ts';
import { sha256Hex } from '../../shared/sha256.ts';
import { between, type Fields, isRecord, oneOf, stringOf } from '../../shared/strict-read.ts';
import {
  normalizePaymentSecurityPolicy,
  PAYMENT_POLICY_DEFAULTS,
  type PaymentSecurityPolicy,
} from './browser-security.ts';
import { domainPattern } from './domain-list.ts';

const VALID_POLICIES = ['strict', 'moderate', 'permissive'] as const;
type Strictness = (typeof VALID_POLICIES)[number];

/** What stands above the stored policy on this computer; null leaves that alone. */
export type MachinePolicyOverride = Strictness | 'off' | null;

interface FilterPolicySnapshot {
  readonly policy: Strictness;
  /** False: every address is allowed. */
  readonly enabled: boolean;
  readonly customWhitelist: readonly string[];
  readonly customBlacklist: readonly string[];
  readonly paymentPolicy: PaymentSecurityPolicy;
  readonly allowInsecureRadio: boolean;
  readonly revision: number;
  /** Of what the policy says; "" only in the fail-closed one. */
  readonly policyHash: string;
  readonly updatedAt: string | null;
}

export const DEFAULT_POLICY_SNAPSHOT: FilterPolicySnapshot = withHash({
  policy: 'moderate',
  enabled: true,
  customWhitelist: [],
  customBlacklist: [],
  paymentPolicy: PAYMENT_POLICY_DEFAULTS,
  allowInsecureRadio: false,
  revision: 1,
  updatedAt: null,
});

/** Only listed hosts load, and no override of this computer makes it milder. */
export const FAIL_CLOSED_POLICY_SNAPSHOT: FilterPolicySnapshot = deepFreeze({
  ...DEFAULT_POLICY_SNAPSHOT,
  policy: 'strict',
  revision: 0,
  policyHash: '',
});

/** The policy that a settings record holds, else its last one that was sound, else the strictest. */
export function readActivePolicySnapshot(stored: Fields): FilterPolicySnapshot {
  return (
    normalizePolicySnapshot(stored, DEFAULT_POLICY_SNAPSHOT) ??
    normalizePolicySnapshot(stored.lastKnownGood, DEFAULT_POLICY_SNAPSHOT) ??
    FAIL_CLOSED_POLICY_SNAPSHOT
  );
}

const isStrictness = oneOf(VALID_POLICIES);
export const isMachinePolicyOverride = oneOf([...VALID_POLICIES, 'off', null]);

export function applyRuntimePolicyOverride(
  snapshot: FilterPolicySnapshot,
  override: MachinePolicyOverride,
): FilterPolicySnapshot {
  if (override === null || snapshot === FAIL_CLOSED_POLICY_SNAPSHOT) return snapshot;
  const change = override === 'off' ? { enabled: false } : { enabled: true, policy: override };
  return Object.freeze({ ...snapshot, ...change });
}

/** Null unless the strictness and both lists are sound: no policy is taken in part. */
function normalizePolicySnapshot(
  raw: unknown,
  fallback: FilterPolicySnapshot,
): FilterPolicySnapshot | null {
  if (!isRecord(raw)) return null;
  const { enabled, revision, updatedAt } = raw;
  const isOff = raw.policy === 'off';
  const policy = isOff ? fallback.policy : raw.policy;
  const customWhitelist = sanitizeDomainList(raw.customWhitelist);
  const customBlacklist = sanitizeDomainList(raw.customBlacklist);
  if (!isStrictness(policy) || customWhitelist === null || customBlacklist === null) return null;
  return withHash({
    policy,
    enabled: !isOff && (typeof enabled === 'boolean' ? enabled : fallback.enabled),
    customWhitelist,
    customBlacklist,
    paymentPolicy: normalizePaymentSecurityPolicy(raw.paymentPolicy, fallback.paymentPolicy),
    allowInsecureRadio: raw.allowInsecureRadio === true,
    revision: isRevision(revision) ? Math.floor(revision) : fallback.revision,
    updatedAt: stringOf(updatedAt),
  });
}

/** The whole list or null: an entry that fell out unseen could be the one that mattered. */
function sanitizeDomainList(value: unknown): readonly string[] | null {
  if (!Array.isArray(value) || value.length > MAX_ENTRIES) return null;
  const patterns = value.map(domainPattern);
  return patterns.every(pattern => pattern !== null) ? patterns : null;
}

const isRevision = between(0, Number.POSITIVE_INFINITY);

function withHash(policy: Omit<FilterPolicySnapshot, 'policyHash'>): FilterPolicySnapshot {
  return deepFreeze({ ...policy, policyHash: hashPolicy(policy) });
}

/** Others compute the same hash, so the members keep their order. */
function hashPolicy(snapshot: Omit<FilterPolicySnapshot, 'policyHash'>): string {
  const { enabled, policy, customWhitelist, customBlacklist, paymentPolicy } = snapshot;
  const radio = snapshot.allowInsecureRadio && { allowInsecureRadio: true };
  const hashed = { enabled, policy, customWhitelist, customBlacklist, paymentPolicy, ...radio };
  return sha256Hex(JSON.stringify(hashed));
}

const MAX_ENTRIES = 500;
