/*
 * Builds the table of page calls that get a ready answer in place of a working feature, and the
 * few functions that compute such an answer. The entries start as calls made by asks or tells, and
 * refusals stamps one code and one registration name on each group before the whole list is
 * frozen. Whoever serves a request hands its arguments and a context to the entry's answer
 * function. Fixed answers ignore both, while the address check and the policy snapshot depend on
 * the context and must cope with an empty one.
 */
import { files } from '../../../shared/contracts/page-bridge/file-families.ts';
import { shell } from '../../../shared/contracts/page-bridge/shell-families.ts';
import { deepFreeze } from '../../../shared/deep-freeze.ts';
import { safely } from '../../../shared/guarded.ts';
import { readRecord, text } from '../../../shared/strict-read.ts';
import type { SiteFilter } from '../../web-safety/site-filter.ts';

/**
 * Why this edition lacks a feature. Each difference from the other editions is an exception with a
 * number, such as "X-02", which the log names too.
 */
const EXCEPTION_OF = Object.freeze({
  LOCAL_SIGN_OUT_IS_THE_SHELLS: 'X-02',
  LOCAL_ONE_PERSON_ONE_PIN: 'X-04',
  LOCAL_NO_BROWSING_POLICY_ADMINISTRATOR: 'X-05',
  LOCAL_NO_MACHINE_ENROLMENT: 'X-06',
  LOCAL_NO_VENDING_DEVICE: 'X-07',
  LOCAL_NO_WORD_COMPANION: 'X-08',
  LOCAL_NO_PREVIEW_CACHE_ON_DISK: 'X-09',
  LOCAL_NO_LINK_SCHEME: 'X-10',
  LOCAL_NO_TRAY_PANEL: 'X-13',
});

/** What a call's answer may consult; nothing of it stands there for a sender that is not trusted. */
interface RefusalContext {
  /**
   * Absence carries meaning: urlDecision reads an undefined function as a sender that may not ask,
   * and answers "blocked" without looking at the address.
   */
  readonly evaluateUrl?: SiteFilter['evaluateUrl'] | undefined;
  readonly activeFilterPolicySnapshot?: SiteFilter['getActiveFilterPolicySnapshot'] | undefined;
}

/**
 * The arguments come as the page sent them, so an answer has to check their types itself before
 * using them.
 */
type Answer = (args: readonly unknown[], context: RefusalContext) => unknown;

/**
 * The op decides whether an answer exists. Code that has dealt with 'send' first may call answer
 * on what remains without a further check, and a 'send' entry given an answer does not fit the
 * type.
 */
type Call = {
  readonly channel: string;
  /** The members of the pages' bridge that make the call. */
  readonly members: readonly string[];
} & ({ readonly op: 'invoke'; readonly answer: Answer } | { readonly op: 'send' });

export type Refusal = Call & {
  /**
   * Tied to the keys of the exception table, so a code without a number does not compile and
   * exceptionOfRefusal finds a number for each refusal.
   */
  readonly code: keyof typeof EXCEPTION_OF;
  /** The module that answers it in the other editions. */
  readonly hostedRegistration: string;
};

export const exceptionOfRefusal = ({ code }: Refusal): string => EXCEPTION_OF[code];

/**
 * Given as a fixed answer, this goes to the workspace's own page as well: setFilterConfig returns
 * it whoever asks. Only policySnapshot chooses it by what the context holds.
 */
const UNTRUSTED = { success: false, error: 'Untrusted sender' };
const UNAUTHORIZED = { success: false, error: 'Unauthorized sender' };
/**
 * Three calls share this object: getState, open and detach. That works because asks clones a fixed
 * answer for each request, so no caller receives the shared one.
 */
const COMPANION_OFF = {
  protocol: 'native-word-companion-v1',
  enabled: false,
  attachmentId: null,
  generation: 0,
  state: 'idle',
  reason: 'disabled',
};

const { fileCache } = files;

/**
 * The list is built while the module loads, so the constants it passes as values must stand above
 * it. The helper functions may stand below because declarations are hoisted, and DISPENSE_REQUEST
 * may too, as it is read only when a dispense request comes in. A group has one code and one
 * registration, which is why 'shell' appears three times.
 */
export const LOCAL_REFUSALS: readonly Refusal[] = deepFreeze([
  ...refusals('gumball-bridge', 'LOCAL_NO_VENDING_DEVICE', [
    asks('gumball.status', 'gumball:status', {
      connected: false,
      port: null,
      busy: false,
      device: null,
    }),
    asks('gumball.dispense', 'gumball:dispense', ([request]) => ({
      ok: false,
      error: 'not_connected',
      actionReceipt: parseGumballDispenseRequest(request) ?? '',
      replayed: false,
    })),
  ]),
  ...refusals('ipc/registerNativeWordCompanionIpc', 'LOCAL_NO_WORD_COMPANION', [
    asks('nativeWordCompanion.getState', 'native-word-companion:get-state', COMPANION_OFF),
    asks('nativeWordCompanion.open', 'native-word-companion:open', COMPANION_OFF),
    asks('nativeWordCompanion.setLayout', 'native-word-companion:set-layout', { accepted: false }),
    asks('nativeWordCompanion.detach', 'native-word-companion:detach', COMPANION_OFF),
    asks('nativeWordCompanion.focusExisting', 'native-word-companion:focus-existing', {
      protocol: 'native-word-focus-v1',
      focused: false,
      reason: 'stale_request',
    }),
  ]),
  ...refusals('file-preview-cache', 'LOCAL_NO_PREVIEW_CACHE_ON_DISK', [
    asks('fileCache.get', fileCache.get.channel, { hit: false }),
    asks('fileCache.put', fileCache.put.channel, { ok: false }),
    asks('fileCache.deleteByPrefix', fileCache.deleteByPrefix.channel, { ok: false }),
    asks('fileCache.clear', fileCache.clear.channel, { ok: false }),
    asks('fileCache.stats', fileCache.stats.channel, { entries: 0, bytes: 0 }),
  ]),
  ...refusals('ipc/registerBiometricIpc', 'LOCAL_ONE_PERSON_ONE_PIN', [
    asks('canUseBiometric', 'biometric:can-use', false),
    asks('authenticateBiometric', 'biometric:authenticate', { success: false }),
  ]),
  ...refusals('shell', 'LOCAL_ONE_PERSON_ONE_PIN', [
    asks('adminQuit', shell.adminQuit.channel, UNAUTHORIZED),
    asks('enrollPin', shell.enrollPin.channel, UNAUTHORIZED),
    asks('verifyPin', shell.verifyPin.channel, UNAUTHORIZED),
    asks('hasPinEnrolled', shell.hasPinEnrolled.channel, false),
    asks('getShellConfig', shell.getShellConfig.channel, {}),
    asks('clearUserArtifacts', shell.clearUserArtifacts.channel, { success: false }),
    asks('getDeviceOwner', shell.getDeviceOwner.channel, null),
    asks('setDeviceOwner', shell.setDeviceOwner.channel, { success: false }),
    asks('hasUnattributedUserPartitions', shell.hasUnattributedUserPartitions.channel, false),
  ]),
  ...refusals('shell', 'LOCAL_SIGN_OUT_IS_THE_SHELLS', [
    tells('logoutQuit', shell.logoutQuit.channel),
  ]),
  ...refusals('shell', 'LOCAL_ONE_PERSON_ONE_PIN', [
    tells('setShellConfig', shell.setShellConfig.channel),
  ]),
  ...refusals('site-filter', 'LOCAL_NO_BROWSING_POLICY_ADMINISTRATOR', [
    asks('getFilterPolicy', 'site-filter:get-policy', policySnapshot),
    asks('isUrlAllowed', 'site-filter:is-url-allowed', urlDecision),
    asks('getBlockedAttempts', 'site-filter:get-blocked-attempts', []),
    asks('setFilterConfig', 'site-filter:set-config', UNTRUSTED),
    asks(
      ['applyManagedFilterPolicy', 'syncManagedFilterPolicy'],
      'site-filter:apply-managed-policy',
      UNTRUSTED,
    ),
  ]),
  ...refusals('ipc/registerSyncBridgeIpc', 'LOCAL_NO_MACHINE_ENROLMENT', [
    tells('onTrafficSyncBatch', 'machine:traffic-batch-taken'),
    tells('sendHeartbeatResponse', 'machine:heartbeat-response'),
  ]),
  ...refusals('ipc/registerJumpListIpc', 'LOCAL_NO_LINK_SCHEME', [
    tells('setRecentClients', 'taskbar:set-recent-clients'),
    tells('setRecentLawsuits', 'taskbar:set-recent-lawsuits'),
    tells('setRecentFiles', 'taskbar:set-recent-files'),
    tells('setRecentItemLabels', 'taskbar:set-recent-item-labels'),
  ]),
  ...refusals('ipc/registerThumbarIpc', 'LOCAL_NO_LINK_SCHEME', [
    tells('setupThumbarButtons', 'taskbar:set-buttons'),
  ]),
  ...refusals('tray-panel', 'LOCAL_NO_TRAY_PANEL', [
    tells('trayPanel.dispatchAction', 'tray-panel:action'),
  ]),
]);

/**
 * Leaves out functions, which lets asks tell a fixed answer from a computed one by typeof alone.
 * An object here is flat and an array is empty.
 */
type Fixed =
  boolean | null | readonly [] | { readonly [name: string]: boolean | number | string | null };

/**
 * Copies each call rather than changing it, and keeps its op, so the result still divides into
 * requests with an answer and messages without one.
 */
function refusals(
  hostedRegistration: string,
  code: Refusal['code'],
  calls: readonly Call[],
): readonly Refusal[] {
  return calls.map(call => ({ ...call, hostedRegistration, code }));
}

/** A request, with its answer or what makes one. */
function asks(members: string | readonly string[], channel: string, answer: Answer | Fixed): Call {
  // Wrapping and then flattening accepts both forms: 'adminQuit' becomes ['adminQuit'], and a list
  // of two names stays a list of two. Cloning inside the function, not once beforehand, gives each
  // request a fresh copy that can be changed without touching the table.
  return {
    op: 'invoke',
    channel,
    members: [members].flat(),
    answer: typeof answer === 'function' ? answer : () => structuredClone(answer),
  };
}

/** A message that wants no answer. */
function tells(member: string, channel: string): Call {
  return { op: 'send', channel, members: [member] };
}

/**
 * The order of the checks sets the reason: a sender without evaluateUrl that passes a number hears
 * 'Untrusted sender', and only one with the function hears 'invalid' for it.
 */
function urlDecision([address]: readonly unknown[], { evaluateUrl }: RefusalContext) {
  const blocked = (reason: string) => ({ allowed: false, decision: 'blocked', reason });
  if (evaluateUrl === undefined) return blocked('Untrusted sender');
  if (typeof address !== 'string') return blocked('invalid');
  // The null fallback leads to a blocked answer, so an address for which no decision was reached
  // is not reported as allowed.
  const decision = safely(() => evaluateUrl(address), null);
  if (decision === null) return blocked('Untrusted sender');
  // Only the decision 'blocked' forbids the address; any other one counts as allowed and is passed
  // on unchanged, without a reason.
  return { allowed: decision !== 'blocked', decision };
}

function policySnapshot(_: readonly unknown[], { activeFilterPolicySnapshot }: RefusalContext) {
  // Without the function in the context the optional call gives undefined, which takes the same
  // path as the fallback and ends in the refusal below.
  const policy = safely(() => activeFilterPolicySnapshot?.(), undefined);
  // The copies are shallow: a change to a top-level field stays with the receiver, but nested
  // values are still those of the snapshot.
  return policy ? { ...policy } : { ...UNTRUSTED };
}

/**
 * The length follows from the pattern: 11 characters of "gumball-v1-" and 64 hex digits make 75.
 * Upper-case digits do not match. A request that fails gives null, which the dispense answer turns
 * into an empty receipt, with ok false either way.
 */
const DISPENSE_REQUEST = {
  actionReceipt: text(75, { least: 75, pattern: /^gumball-v1-[0-9a-f]{64}$/ }),
};

/** The receipt is all that goes back to the page; null: it is none. */
function parseGumballDispenseRequest(value: unknown): string | null {
  return readRecord(value, DISPENSE_REQUEST)?.actionReceipt ?? null;
}
