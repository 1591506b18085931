import { REFUSED_CHANNELS as CHANNELS } from '../../../shared/contracts/refused-channels.ts';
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
export interface RefusalContext {
  readonly evaluateUrl?: SiteFilter['evaluateUrl'] | undefined;
  readonly activeFilterPolicySnapshot?: SiteFilter['getActiveFilterPolicySnapshot'] | undefined;
}

type Answer = (args: readonly unknown[], context: RefusalContext) => unknown;

export type Refusal = {
  readonly channel: string;
  readonly code: keyof typeof EXCEPTION_OF;
  /** The members of the pages' bridge that make the call. */
  readonly members: readonly string[];
  /** The module that answers it in the other editions. */
  readonly hostedRegistration: string;
} & ({ readonly op: 'invoke'; readonly answer: Answer } | { readonly op: 'send' });

export const exceptionOfRefusal = ({ code }: Refusal): string => EXCEPTION_OF[code];

const UNTRUSTED = { success: false, error: 'Untrusted sender' };
const UNAUTHORIZED = { success: false, error: 'Unauthorized sender' };
const COMPANION_OFF = {
  protocol: 'native-word-companion-v1',
  enabled: false,
  attachmentId: null,
  generation: 0,
  state: 'idle',
  reason: 'disabled',
};

export const LOCAL_REFUSALS: readonly Refusal[] = deepFreeze([
  ...refusals('gumball-bridge', 'LOCAL_NO_VENDING_DEVICE', [
    asks('gumball.status', CHANNELS.vendingStatus, {
      connected: false,
      port: null,
      busy: false,
      device: null,
    }),
    asks('gumball.dispense', CHANNELS.vendingDispense, ([request]) => ({
      ok: false,
      error: 'not_connected',
      actionReceipt: parseGumballDispenseRequest(request) ?? '',
      replayed: false,
    })),
  ]),
  ...refusals('ipc/registerNativeWordCompanionIpc', 'LOCAL_NO_WORD_COMPANION', [
    asks('nativeWordCompanion.getState', CHANNELS.wordCompanionState, COMPANION_OFF),
    asks('nativeWordCompanion.open', CHANNELS.wordCompanionOpen, COMPANION_OFF),
    asks('nativeWordCompanion.setLayout', CHANNELS.wordCompanionLayout, { accepted: false }),
    asks('nativeWordCompanion.detach', CHANNELS.wordCompanionDetach, COMPANION_OFF),
    asks('nativeWordCompanion.focusExisting', CHANNELS.wordCompanionFocus, {
      protocol: 'native-word-focus-v1',
      focused: false,
      reason: 'stale_request',
    }),
  ]),
  ...refusals('file-preview-cache', 'LOCAL_NO_PREVIEW_CACHE_ON_DISK', [
    asks('fileCache.get', CHANNELS.fileCacheGet, { hit: false }),
    asks('fileCache.put', CHANNELS.fileCachePut, { ok: false }),
    asks('fileCache.deleteByPrefix', CHANNELS.fileCacheDeleteByPrefix, { ok: false }),
    asks('fileCache.clear', CHANNELS.fileCacheClear, { ok: false }),
    asks('fileCache.stats', CHANNELS.fileCacheStats, { entries: 0, bytes: 0 }),
  ]),
  ...refusals('ipc/registerBiometricIpc', 'LOCAL_ONE_PERSON_ONE_PIN', [
    asks('canUseBiometric', CHANNELS.canUseBiometric, false),
    asks('authenticateBiometric', CHANNELS.authenticateBiometric, { success: false }),
  ]),
  ...refusals('shell', 'LOCAL_ONE_PERSON_ONE_PIN', [
    asks('adminQuit', CHANNELS.adminQuit, UNAUTHORIZED),
    asks('enrollPin', CHANNELS.enrollPin, UNAUTHORIZED),
    asks('verifyPin', CHANNELS.verifyPin, UNAUTHORIZED),
    asks('hasPinEnrolled', CHANNELS.hasPinEnrolled, false),
    asks('getShellConfig', CHANNELS.getShellConfig, {}),
    asks('clearUserArtifacts', CHANNELS.clearUserArtifacts, { success: false }),
    asks('getDeviceOwner', CHANNELS.getDeviceOwner, null),
    asks('setDeviceOwner', CHANNELS.setDeviceOwner, { success: false }),
    asks('hasUnattributedUserPartitions', CHANNELS.hasUnattributedUserPartitions, false),
  ]),
  ...refusals('shell', 'LOCAL_SIGN_OUT_IS_THE_SHELLS', [tells('logoutQuit', CHANNELS.logoutQuit)]),
  ...refusals('shell', 'LOCAL_ONE_PERSON_ONE_PIN', [
    tells('setShellConfig', CHANNELS.setShellConfig),
  ]),
  ...refusals('site-filter', 'LOCAL_NO_BROWSING_POLICY_ADMINISTRATOR', [
    asks('getFilterPolicy', CHANNELS.getFilterPolicy, policySnapshot),
    asks('isUrlAllowed', CHANNELS.isUrlAllowed, urlDecision),
    asks('getBlockedAttempts', CHANNELS.getBlockedAttempts, []),
    asks('setFilterConfig', CHANNELS.setFilterConfig, UNTRUSTED),
    asks(
      ['applyManagedFilterPolicy', 'syncManagedFilterPolicy'],
      CHANNELS.applyManagedFilterPolicy,
      UNTRUSTED,
    ),
  ]),
  ...refusals('ipc/registerSyncBridgeIpc', 'LOCAL_NO_MACHINE_ENROLMENT', [
    tells('onTrafficSyncBatch', CHANNELS.trafficBatchTaken),
    tells('sendHeartbeatResponse', CHANNELS.heartbeatResponse),
  ]),
  ...refusals('ipc/registerJumpListIpc', 'LOCAL_NO_LINK_SCHEME', [
    tells('setRecentClients', CHANNELS.setRecentClients),
    tells('setRecentLawsuits', CHANNELS.setRecentLawsuits),
    tells('setRecentFiles', CHANNELS.setRecentFiles),
    tells('setRecentItemLabels', CHANNELS.setRecentItemLabels),
  ]),
  ...refusals('ipc/registerThumbarIpc', 'LOCAL_NO_LINK_SCHEME', [
    tells('setupThumbarButtons', CHANNELS.setupThumbarButtons),
  ]),
  ...refusals('tray-panel', 'LOCAL_NO_TRAY_PANEL', [
    tells('trayPanel.dispatchAction', CHANNELS.trayPanelAction),
  ]),
]);

type Call = Pick<Refusal, 'channel' | 'members'> &
  ({ readonly op: 'invoke'; readonly answer: Answer } | { readonly op: 'send' });
type Fixed =
  boolean | null | readonly [] | { readonly [name: string]: boolean | number | string | null };

function refusals(
  hostedRegistration: string,
  code: Refusal['code'],
  calls: readonly Call[],
): readonly Refusal[] {
  return calls.map(call => ({ ...call, hostedRegistration, code }));
}

/** A request, with its answer or what makes one. */
function asks(members: string | readonly string[], channel: string, answer: Answer | Fixed): Call {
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

function urlDecision([address]: readonly unknown[], { evaluateUrl }: RefusalContext) {
  const blocked = (reason: string) => ({ allowed: false, decision: 'blocked', reason });
  if (evaluateUrl === undefined) return blocked('Untrusted sender');
  if (typeof address !== 'string') return blocked('invalid');
  const decision = safely(() => evaluateUrl(address), null);
  if (decision === null) return blocked('Untrusted sender');
  return { allowed: decision !== 'blocked', decision };
}

function policySnapshot(_: readonly unknown[], { activeFilterPolicySnapshot }: RefusalContext) {
  const policy = safely(() => activeFilterPolicySnapshot?.(), undefined);
  return policy ? { ...policy } : { ...UNTRUSTED };
}

const DISPENSE_REQUEST = {
  actionReceipt: text(75, { least: 75, pattern: /^gumball-v1-[0-9a-f]{64}$/ }),
};

/** The receipt is all that goes back to the page; null: it is none. */
function parseGumballDispenseRequest(value: unknown): string | null {
  return readRecord(value, DISPENSE_REQUEST)?.actionReceipt ?? null;
}
