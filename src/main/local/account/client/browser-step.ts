/*
 * Decides whether a browser sign-in may begin and, if so, carries it through the browser to a
 * pending sign-in. One function is the check to make before any browser opens; the other takes
 * either the microsoft door, which first needs a nonce from the service, or the directory door,
 * which is given the device key's thumbprint. Both doors share one abort signal and commit the
 * attempt once the browser has succeeded. Refusals come back as values.
 */
import type { SignInWay } from '../../../../shared/contracts/local-window-contract.ts';
import type { ListenerList } from '../../../../shared/listeners.ts';
import { LOOPBACK_HTTP_BUILT_IN } from '../../../../shared/service-origin.ts';
import type { AccountRefusal } from '../account-client.ts';
import { failed } from '../account-failures.ts';
import { doorFTokenShapeCode } from '../browser/door-f-token-shape.ts';
import { idTokenTimes } from '../browser/id-token.ts';
import type { DeviceKey } from '../stored/device-key.ts';
import type { Attempt } from './attempts.ts';
import type { ClientCore } from './client-core.ts';
import { directoryPending, microsoftPending, type PendingSignIn } from './pending-sign-in.ts';

/** Why no browser should be opened now: nobody signs in only to be refused afterwards. */
export function notNow(core: ClientCore, way: SignInWay): AccountRefusal | null {
  if (core.registration() === null) return failed('unsupported-platform');
  if (!core.network.isOnline()) return failed('offline');
  // The microsoft way calls the service for a nonce before its browser opens, so it asks for the
  // hold on 'requests'. Only null means free: a hold of 30 answers 'network-busy' with 30, and a
  // hold of 0 would still refuse.
  const held = core.service.edgeHoldSeconds(way === 'microsoft' ? 'requests' : 'sign-in');
  return held === null ? null : failed('network-busy', held);
}

/** Lets the person sign in through the door of that way; the attempt then is past its browser. */
export async function signInByBrowser(
  core: ClientCore,
  attempt: Attempt,
  way: SignInWay,
  key: DeviceKey,
) {
  const device = core.registration();
  if (device === null) return failed('unsupported-platform');
  const computer = { key, device };
  const { signal, authentication } = attempt;
  const { browser, heard, log, scheduler, service, settings } = core;
  const telling =
    (event: Parameters<typeof log>[0]['event'], followers: ListenerList<[]>) => () => {
      log({ event });
      // Followers run in a microtask, so none of them executes inside the browser step that made
      // the news.
      queueMicrotask(followers.tell);
    };
  const visit = {
    signal,
    authentication,
    onBrowserOpened: telling('sign-in-browser-opened', heard.browserOpened),
    onReturned: telling('sign-in-returned', heard.returned),
    onOpeningAgain: telling('sign-in-opening-again', heard.openingAgain),
  };

  if (way === 'microsoft') {
    // Taken before the request leaves, so a lifetime counted from here can come out too short but
    // not too long.
    const askedAtMs = scheduler.elapsed();
    const nonce = await service.issueSignInNonce(key, signal);
    if (signal.aborted) return attempt.cutShort();
    if (!nonce.ok) {
      const off = nonce.kind === 'refused' && nonce.code === 'not-found';
      return off ? failed('sign-in-way-unavailable') : core.failureOf(nonce);
    }
    const result = await browser.microsoft({ ...visit, nonce: nonce.value.nonce });
    // An abort outranks the door's own code, so the caller learns why the attempt was left.
    if (!result.ok) return signal.aborted ? attempt.cutShort() : failed(result.code);
    // After this, a cancel is only noted and no longer aborts the signal.
    attempt.commit();
    const pending = microsoftPending(core, computer, result, { ...nonce.value, askedAtMs });
    // The person may have taken longer than the nonce lives.
    if (pending.remainingMs() <= 0) return failed('sign-in-expired');
    return signedIn(pending, result);
  }

  const client = way === 'email' ? undefined : (settings.doorF[way] ?? undefined);
  const { thumbprint: deviceThumbprint } = key;
  const result = await browser.directory({ ...visit, deviceThumbprint, client });
  if (!result.ok) return signal.aborted ? attempt.cutShort() : failed(result.code);
  attempt.commit();
  if (LOOPBACK_HTTP_BUILT_IN && client !== undefined)
    log({ event: 'door-f-token-shape', code: doorFTokenShapeCode(result.accessToken) });
  const times = way === 'email' ? null : idTokenTimes(result.idToken);
  if (way !== 'email' && times === null) return failed('sign-in-not-confirmed');
  const pending = directoryPending(core, computer, way, result, times);
  return signedIn(pending, result);
}

/** With when the person last proved who they are, in seconds; null where that isn't known. */
function signedIn(pending: PendingSignIn, { authTime = null }: { authTime?: number | null }) {
  return { ok: true, pending, authTime } as const;
}
