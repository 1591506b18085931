/*
 * Judges an address in two independent ways: against a payment policy, and for marks of deception,
 * which no policy softens. Both ways parse the text themselves, share one test of whether somebody
 * pays there, and hand back a frozen verdict with an action and a reason; acting on it is left to
 * the caller. Policies are made sound by the normalizer, whose result is also hashed as part of
 * the filter policy.
 */
import { deepFreeze } from '../../shared/deep-freeze.ts';
import { fieldsOf } from '../../shared/strict-read.ts';
import { isLocalHttpUrl, parseUrl } from './addresses.ts';
import { borrowedBrand } from './brands.ts';
import { domainPattern, matchesDomainList } from './domain-list.ts';
import { isIpLiteralHostname } from './ip-addresses.ts';
import { DEFAULT_PAYMENT_PROVIDER_DOMAINS } from './known-hosts.ts';

type Action = 'allow' | 'monitor' | 'block';
type PaymentMode = 'monitor' | 'allowlist' | 'block';

export interface PaymentSecurityPolicy {
  readonly mode: PaymentMode;
  /**
   * Read in the modes `allowlist` and `block` only.
   */
  readonly allowedDomains: readonly string[];
  /**
   * Has no effect in the mode `block`.
   */
  readonly monitorDomains: readonly string[];
}

export const PAYMENT_POLICY_DEFAULTS: PaymentSecurityPolicy = deepFreeze({
  mode: 'monitor',
  allowedDomains: [],
  monitorDomains: [],
});

/** Whether somebody pays at this address, and what the policy says to it. */
export function analyzePaymentUrl(url: string, policy: PaymentSecurityPolicy) {
  const address = parseUrl(url);
  const host = address?.hostname.toLowerCase() ?? '';
  const { mode, allowedDomains, monitorDomains } = policy;
  const verdict = (isPaymentFlow: boolean, action: Action, reason: string) =>
    Object.freeze({ isPaymentFlow, action, reason, host, mode });

  if (address === null || !isPaymentFlowUrl(address)) return verdict(false, 'allow', 'not-payment');
  // Stands before the lists, so even an allowed domain is blocked over plain HTTP.
  if (address.protocol !== 'https:' && !isLocalHttpUrl(address)) {
    return verdict(true, 'block', 'payment-not-https');
  }
  const domains = {
    allowed: allowedDomains,
    watched: monitorDomains,
    known: DEFAULT_PAYMENT_PROVIDER_DOMAINS,
  };
  const { lists, otherwise } = PAYMENT_RULES[mode];
  // When no list holds the host, `ruling` stays undefined and the mode's `otherwise` decides.
  const [, ruling] = lists.find(([name]) => matchesDomainList(host, domains[name])) ?? [];
  return verdict(true, ...(ruling ?? otherwise));
}

/** Whether an address bears the marks of one that is made to deceive. */
export function analyzeSuspiciousUrl(url: string) {
  const address = parseUrl(url);
  const host = address?.hostname.toLowerCase() ?? '';
  /** `detail`: the brand whose name the host borrows. */
  const verdict = (action: Action, reason: string, detail?: string) =>
    Object.freeze({
      suspicious: action !== 'allow',
      action,
      reason,
      host,
      ...(detail !== undefined && { detail }),
    });

  if (address === null) return verdict('block', 'invalid-url');
  if (address.username !== '' || address.password !== '') {
    return verdict('block', 'credentials-in-url');
  }
  const pays = isPaymentFlowUrl(address);
  if (pays && isIpLiteralHostname(host) && !isLocalHttpUrl(address)) {
    return verdict('block', 'payment-ip-host');
  }
  const brand = borrowedBrand(host);
  if (brand !== undefined) {
    return pays
      ? verdict('block', 'payment-brand-impersonation', brand)
      : verdict('monitor', 'brand-impersonation', brand);
  }
  // A dot at the end leaves an empty label, which must not count towards the depth.
  const labels = host.split('.').filter(Boolean);
  if (labels.some(label => label.startsWith('xn--'))) {
    return pays ? verdict('block', 'payment-idn-host') : verdict('monitor', 'idn-host');
  }
  // a.b.c.d.example.com has six labels and is monitored when somebody pays there; with five it is
  // allowed.
  if (pays && labels.length >= DEEP_LABELS) return verdict('monitor', 'deep-payment-subdomain');
  return verdict('allow', 'none');
}

/** Never refuses: what is not sound in it falls back, or falls out, member by member. */
export function normalizePaymentSecurityPolicy(
  value: unknown,
  fallback: PaymentSecurityPolicy = PAYMENT_POLICY_DEFAULTS,
): PaymentSecurityPolicy {
  const given = fieldsOf(value);
  const mode = given.mode ?? fallback.mode;
  // `matchesDomainList` remembers what it prepared for each list object, so a list changed in
  // place would go on giving its old answers. Freezing prevents that.
  return deepFreeze({
    mode: mode === 'allowlist' || mode === 'block' ? mode : 'monitor',
    allowedDomains: normalizeDomainList(given.allowedDomains ?? fallback.allowedDomains),
    monitorDomains: normalizeDomainList(given.monitorDomains ?? fallback.monitorDomains),
  });
}

function normalizeDomainList(value: unknown): readonly string[] {
  if (!Array.isArray(value)) return [];
  // Duplicates go only after `domainPattern` has trimmed and lowercased the entries. Sorting keeps
  // the policy's hash the same when only the order of entries differs.
  return [...new Set(value.map(domainPattern).filter(pattern => pattern !== null))].sort();
}

/**
 * A known provider's host counts with any path. Elsewhere the word must stand between separators:
 * /card/new counts, /discard does not.
 */
function isPaymentFlowUrl({ hostname, pathname, search }: URL): boolean {
  return (
    matchesDomainList(hostname, DEFAULT_PAYMENT_PROVIDER_DOMAINS) ||
    PAYMENT_PATH_RE.test(pathname + search)
  );
}

/** So many labels push a host's true end out of sight. */
const DEEP_LABELS = 6;

/** A part of the path or a parameter's name, never its value. */
const PAYMENT_PATH_RE =
  /(?:^|[/?#&_.-])(?:pay|payment|checkout|billing|invoice|card|3ds|securepay)(?:$|[/?#&_.=-])/i;

type Ruling = readonly [action: Action, reason: string];

/** The first list that holds the host decides. */
const PAYMENT_RULES: Readonly<
  Record<
    PaymentMode,
    {
      /**
       * Order matters for a known provider that is also watched: `monitor` finds it under
       * `watched` and monitors it, `allowlist` finds it under `known` first and allows it.
       */
      readonly lists: readonly (readonly ['allowed' | 'watched' | 'known', Ruling])[];
      readonly otherwise: Ruling;
    }
  >
> = {
  monitor: {
    lists: [
      ['watched', ['monitor', 'payment-monitor-domain']],
      ['known', ['allow', 'payment-known-provider']],
    ],
    otherwise: ['monitor', 'payment-detected'],
  },
  allowlist: {
    lists: [
      ['allowed', ['allow', 'payment-tenant-allowed']],
      ['known', ['allow', 'payment-known-provider']],
      ['watched', ['monitor', 'payment-monitor-domain']],
    ],
    otherwise: ['block', 'payment-not-allowlisted'],
  },
  block: {
    lists: [['allowed', ['allow', 'payment-tenant-allowed']]],
    otherwise: ['block', 'payment-block-mode'],
  },
};
