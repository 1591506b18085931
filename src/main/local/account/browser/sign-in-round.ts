import { type Refusal, refused } from '../../../../shared/coded-error.ts';
import { safely, succeeds } from '../../../../shared/guarded.ts';
import { randomText } from '../../../../shared/secret-bytes.ts';
import type { Fields } from '../../../../shared/strict-read.ts';
import { type Clock, systemClock } from '../../../../shared/timers.ts';
import type { AccountSettings, SignInPrompt } from '../account-settings.ts';
import type { AccountHttpTransport } from '../service/account-http.ts';
import {
  authorizationUrl,
  isPinnedAuthorizationAddress,
  type SignInPage,
} from './authorization-address.ts';
import { exchangeCode } from './exchange-code.ts';
import { freshAuthentication } from './id-token.ts';
import { openLoopbackReturn, type ReturnOutcome } from './loopback-return.ts';
import { pkcePair } from './pkce-pair.ts';
import { currentShellLanguage } from './return-shell.ts';
import type { Authentication, BrowserSignInCode, SignInSteps } from './sign-in-results.ts';

/** What every sign-in through the browser takes, whichever door it goes through. */
export interface BrowserSignInOptions extends SignInSteps {
  readonly settings: AccountSettings;
  /** Reaches the door's own origin alone. */
  readonly transport: AccountHttpTransport;
  readonly openExternal: (address: string) => Promise<void>;
  readonly signal: AbortSignal;
  readonly authentication?: Authentication | undefined;
  readonly clock?: Clock | undefined;
}

interface SignedIn {
  readonly idToken: string;
  readonly authTime?: number | null;
}

type Result<SignIn> = ({ readonly ok: true } & SignIn) | Refusal<BrowserSignInCode>;

/** What differs from door to door. */
interface SignInDoor<SignIn extends SignedIn> {
  readonly page: SignInPage;
  readonly tokenUrl: string;
  /** Else that of the settings. */
  readonly prompt?: SignInPrompt | undefined;
  /** Begins a round: its nonce, and how the tokens that come back for it are read. */
  readonly begin: () => {
    readonly nonce: string;
    readonly read: (tokens: Fields) => Result<SignIn>;
  };
}

/**
 * Signs the person in with the computer's own browser. When the browser's session there is too old
 * to sign in without asking, it is opened once more and asks.
 */
export async function signInThrough<SignIn extends SignedIn>(
  door: SignInDoor<SignIn>,
  options: BrowserSignInOptions,
): Promise<Result<SignIn>> {
  const first = await signInRound(door, options, false);
  const isStale = !first.ok && first.code === 'sign-in-stale-session';
  if (!isStale || options.signal.aborted) return first;
  safely(() => options.onOpeningAgain?.(), undefined);
  return signInRound(door, options, true);
}

/** The directory's errors for a browser session too old to sign in without asking. */
const STALE_SESSION_ERRORS = ['interaction_required', 'login_required'];
/** A return this late still reads that nobody waits for it any more. */
const EXPIRED_SIGN_IN_PAGE_MS = 1_200_000;

async function signInRound<SignIn extends SignedIn>(
  { page, tokenUrl, prompt, begin }: SignInDoor<SignIn>,
  options: BrowserSignInOptions,
  again: boolean,
): Promise<Result<SignIn>> {
  const { settings, transport, signal, clock = systemClock } = options;
  const fresh = options.authentication === 'fresh';
  const { nonce, read } = begin();
  const state = randomText();
  const { verifier, challenge } = pkcePair();
  const wait = {
    state,
    timeoutMs: settings.timing.signInTimeoutMs,
    signal,
    host: settings.returnAddressHost,
    againOn: again ? [] : STALE_SESSION_ERRORS,
    expiredPageMs: EXPIRED_SIGN_IN_PAGE_MS,
  };
  const listener = await openLoopbackReturn(wait, clock).catch(() => null);
  if (listener === null) return refused('sign-in-failed');
  const { redirectUri } = listener;
  try {
    const address = authorizationUrl(page, {
      redirectUri,
      state,
      nonce,
      codeChallenge: challenge,
      prompt: again || fresh ? 'login' : (prompt ?? settings.prompt),
      language: currentShellLanguage(),
    });
    if (!isPinnedAuthorizationAddress(page.authorizeUrl, address)) return refused('sign-in-failed');
    // Given up meanwhile: no page opens for which nobody waits.
    if (signal.aborted) return refused('sign-in-cancelled');

    const openedAt = clock.elapsed();
    if (!(await succeeds(options.openExternal(address)))) return refused('browser-unavailable');
    safely(() => options.onBrowserOpened?.(), undefined);
    const returned = await listener.outcome;
    if (returned.kind !== 'code') return refused(failureOf(returned));
    safely(() => options.onReturned?.(), undefined);
    if (signal.aborted) return refused('sign-in-cancelled');

    const { clientId, scopes } = page;
    const { code } = returned;
    const timeoutMs = settings.timing.requestTimeoutMs;
    const exchange = { tokenUrl, clientId, code, redirectUri, verifier, scopes, timeoutMs, signal };
    const answer = await exchangeCode(transport, exchange);
    const elapsedSeconds = (clock.elapsed() - openedAt) / 1000;
    if (!answer.ok) return answer;
    const signIn = read(answer.tokens);
    if (!signIn.ok || !fresh) return signIn;
    const freshness = freshAuthentication(signIn.idToken, answer.date, elapsedSeconds);
    return freshness.ok ? { ...signIn, authTime: freshness.authTime } : freshness;
  } finally {
    await listener.close();
  }
}

function failureOf(outcome: ReturnOutcome): BrowserSignInCode {
  if (outcome.kind === 'timeout') return 'sign-in-timed-out';
  if (outcome.kind === 'aborted') return 'sign-in-cancelled';
  if (outcome.kind !== 'error') return 'sign-in-failed';
  if (outcome.error === 'access_denied') return 'sign-in-cancelled';
  return STALE_SESSION_ERRORS.includes(outcome.error) ? 'sign-in-stale-session' : 'sign-in-failed';
}
