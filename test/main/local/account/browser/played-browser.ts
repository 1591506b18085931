/*
 * Plays both far ends of a browser sign-in: the browser, which goes from the opened address back
 * to its redirect address, and the directory, which answers the token request. Both share the list
 * of opened queries, whose length picks the current round, so the address has to be opened before
 * the transport is asked. The directory compares the form with the latest query and answers 400
 * when they do not fit.
 */
import { tokenSigner } from '../../../../../development/sign-in-tokens.ts';
import { resolveAccountSettings } from '../../../../../src/main/local/account/account-settings.ts';
import { challengeOf } from '../../../../../src/main/local/account/browser/pkce-pair.ts';
import type {
  AccountHttpTransport,
  TransportOutcome,
} from '../../../../../src/main/local/account/service/account-http.ts';
import { browse } from '../../../../support/browse.ts';
import { manualClock } from '../../../../support/manual-clock.ts';

export const SETTINGS = resolveAccountSettings(
  { serviceOrigin: 'https://accounts.example' },
  { allowLoopbackHttp: false },
);

/** What the person and the directory do in one round; all goes well unless it says otherwise. */
export interface Round {
  /** Instead of a code, the browser brings back this error. */
  readonly error?: string;
  /**
   * Takes the place of claimsFor for this round, and is given the nonce from the opened address.
   */
  readonly claims?: (nonce: string) => object;
  /**
   * Spread over the ordinary answer, so it replaces only the fields that it names.
   */
  readonly answer?: (tokens: object) => Partial<Extract<TransportOutcome, { kind: 'answer' }>>;
  /**
   * Returned before the form is looked at, so a wrong code or verifier does not show here.
   */
  readonly fails?: Extract<TransportOutcome, { kind: 'failed' }>;
  /** How long the person takes in the browser. */
  readonly takesMs?: number;
}

export const { sign: idToken } = tokenSigner();

/** A browser whose person signs in, and the directory behind it, which checks code and verifier. */
export function playedBrowser(claimsFor: (nonce: string) => object, rounds: readonly Round[]) {
  const clock = manualClock();
  const opened: URLSearchParams[] = [];
  const pages: string[] = [];
  // After the second opening this is rounds[1]. Past the end of the list it is an empty round, in
  // which all goes well.
  const round = () => rounds[opened.length - 1] ?? {};

  const transport: AccountHttpTransport = {
    async send({ body }) {
      const { claims = claimsFor, answer, fails } = round();
      if (fails) return fails;
      const asked = opened.at(-1) ?? new URLSearchParams();
      const form = new URLSearchParams(Buffer.from(body ?? []).toString());
      const proved =
        form.get('code') === 'a-code' &&
        challengeOf(form.get('code_verifier') ?? '') === asked.get('code_challenge') &&
        ['client_id', 'redirect_uri', 'scope'].every(name => form.get(name) === asked.get(name));
      const tokens = {
        token_type: 'Bearer',
        access_token: 'a.b.c',
        id_token: idToken(claims(asked.get('nonce') ?? '')),
      };
      return {
        kind: 'answer',
        status: proved ? 200 : 400,
        headers: {
          'content-type': ['application/json; charset=utf-8'],
          date: [new Date(clock.now()).toUTCString()],
        },
        body: Buffer.from(JSON.stringify(tokens)),
        receivedAtMs: clock.now(),
        ...answer?.(tokens),
      };
    },
  };

  return {
    clock,
    opened,
    pages,
    transport,
    async openExternal(address: string) {
      const asked = new URL(address).searchParams;
      opened.push(asked);
      const { error, takesMs = 0 } = round();
      // The clock moves before the browser comes back, so a time limit shorter than takesMs runs
      // out first.
      await clock.advance(takesMs);
      const state = asked.get('state') ?? '';
      const back = new URLSearchParams({ state, ...(error ? { error } : { code: 'a-code' }) });
      const { page } = await browse(`${asked.get('redirect_uri')}/?${back}`);
      pages.push(page);
    },
  };
}
