import { guarded, type Log } from '../../shared/guarded.ts';
import { listenerList } from '../../shared/listeners.ts';
import type { SettingsStores, StoreOptions } from '../page-gate/settings-stores.ts';
import { keepNewest } from '../utils/keep-newest.ts';
import { isLocalHttpUrl, parseUrl } from './addresses.ts';
import { PAYMENT_POLICY_DEFAULTS } from './browser-security.ts';
import { matchesDomainList } from './domain-list.ts';
import { getUnsafeSearchQueryCategory } from './filter-lists.ts';
import {
  applyRuntimePolicyOverride,
  DEFAULT_POLICY_SNAPSHOT,
  FAIL_CLOSED_POLICY_SNAPSHOT,
  isMachinePolicyOverride,
  type MachinePolicyOverride,
  readActivePolicySnapshot,
} from './filter-policy.ts';
import { DEFAULT_BLACKLIST, DEFAULT_WHITELIST } from './known-hosts.ts';

/** `whitelist`: allowed because the host is on an allow list. */
export type SiteFilterDecision = 'allowed' | 'blocked' | 'whitelist';

export type SiteFilter = ReturnType<typeof createSiteFilter>;

type OverrideAnswer =
  | { readonly success: true; readonly policyOverride: MachinePolicyOverride }
  | { readonly success: false; readonly error: string };

interface SiteFilterPorts {
  readonly stores: Pick<SettingsStores, 'open'>;
  /** What an address deals with, when that alone is a reason to block it; else null. */
  readonly categoryOf: (address: URL) => string | null;
  readonly warn?: Log | undefined;
}

/** Decides for every address that is browsed to inside the workspace whether it may load. */
export function createSiteFilter({ stores, categoryOf, warn = console.warn }: SiteFilterPorts) {
  let active = DEFAULT_POLICY_SNAPSHOT;
  let override: MachinePolicyOverride = null;
  const decisions = recentDecisions();
  const changed = listenerList(error => {
    const reason = error instanceof Error ? error.message : String(error);
    warn(`[site-filter] policy-change listener failed: ${reason}`);
  });

  function refreshLists() {
    const read = guarded(warn, '[site-filter] reading the policy', () => {
      const stored = stores.open(FILTER_STORE).store;
      const kept = stored[OVERRIDE_KEY];
      return {
        policy: readActivePolicySnapshot(stored),
        override: isMachinePolicyOverride(kept) ? kept : null,
      };
    });
    override = read?.override ?? null;
    active = applyRuntimePolicyOverride(read?.policy ?? FAIL_CLOSED_POLICY_SNAPSHOT, override);
    decisions.clear();
    changed.tell();
  }

  function evaluateUrl(url: string): SiteFilterDecision {
    if (!active.enabled) return 'allowed';
    if (lengthWithoutPlace(url) > LONGEST) return 'blocked';
    const known = decisions.get(url);
    if (known !== undefined) return known;
    const address = parseUrl(url);
    if (address === null) return 'blocked';
    const decision = decide(address);
    decisions.set(url, decision);
    return decision;
  }

  /** Where two of these disagree, the earlier one holds. */
  function decide(address: URL): SiteFilterDecision {
    const { protocol, hostname } = address;
    const isOn = (...lists: (readonly string[])[]) =>
      lists.some(list => matchesDomainList(hostname, list));
    if (protocol === 'http:' && !isLocalHttpUrl(address)) return 'blocked';
    if (getUnsafeSearchQueryCategory(address) !== null) return 'blocked';
    if (isOn(active.customBlacklist)) return 'blocked';
    if (isOn(DEFAULT_WHITELIST, active.customWhitelist)) return 'whitelist';
    if (isOn(DEFAULT_BLACKLIST) || categoryOf(address) !== null) return 'blocked';
    return active.policy === 'strict' ? 'blocked' : 'allowed';
  }

  return Object.freeze({
    /** An address that does not parse is blocked. */
    evaluateUrl,
    /** The radio plays over https alone, even while the filter is off. */
    evaluateRadioUrl(url: string) {
      const address = parseUrl(url);
      return address?.protocol === 'https:' ? evaluateUrl(address.href) : 'blocked';
    },
    /** Reads the stored policy anew; until the first time the default one holds. */
    refreshLists,
    /** Told after every refresh, with the new policy in force; answers the removal. */
    onFilterPolicyChanged: changed.add,
    getActiveFilterPolicySnapshot: () => active,
    getEffectiveFilterPolicyState: () =>
      Object.freeze({
        revision: active.revision,
        policyHash: active.policyHash,
        effectivePolicy: active.policy,
        effectivePolicyEnabled: active.enabled,
        machinePolicyOverride: override,
      }),
    setMachinePolicyOverride(next: unknown): OverrideAnswer {
      const isValid = isMachinePolicyOverride(next);
      if (isValid) {
        guarded(warn, '[site-filter] keeping the machine override', () =>
          stores.open(FILTER_STORE).set(OVERRIDE_KEY, next),
        );
      }
      refreshLists();
      return Object.freeze(
        isValid
          ? { success: true, policyOverride: next }
          : { success: false, error: 'Invalid machine policy override' },
      );
    },
  });
}

const FILTER_STORE: StoreOptions = {
  name: 'filter-config',
  defaults: {
    policy: 'moderate',
    customWhitelist: [],
    customBlacklist: [],
    paymentPolicy: PAYMENT_POLICY_DEFAULTS,
    enabled: true,
  },
};
const OVERRIDE_KEY = 'machinePolicyOverride';
const DECISION_CACHE_MAX = 500;
/** What is longer is no address that a person or a sound site uses, and would take long to search. */
const LONGEST = 16_384;
const LONGEST_REMEMBERED = 4096;

/** The site never hears of the place in its page. */
function lengthWithoutPlace(url: string): number {
  const place = url.indexOf('#');
  return place < 0 ? url.length : place;
}

/** Pages ask for the same addresses again and again; the one that nobody asked for longest goes. */
function recentDecisions() {
  const decisions = new Map<string, SiteFilterDecision>();
  function set(url: string, decision: SiteFilterDecision) {
    if (url.length > LONGEST_REMEMBERED) return;
    decisions.delete(url);
    decisions.set(url, decision);
    keepNewest(decisions, DECISION_CACHE_MAX);
  }
  return {
    set,
    clear: () => decisions.clear(),
    get(url: string) {
      const decision = decisions.get(url);
      if (decision !== undefined) set(url, decision);
      return decision;
    },
  };
}
