import type { Session } from '../../../platform/sessions.ts';
import type { LocalFront } from '../front/local-front.ts';
import type { FetchedAnswer } from '../front/own-requests.ts';
import { isPrivateHost } from './session-cookies.ts';

/** Takes a path of the workspace. Rejects without an answer; the signal ends its body too. */
export type SessionFetch = (target: string, signal: AbortSignal) => Promise<FetchedAnswer>;

/** The main side asks the workspace's programs as its pages do: with the cookies of their session. */
export function createSessionFetch(
  { cookies }: Pick<Session, 'cookies'>,
  /** Absent when it could not be made: then nothing of the workspace opens. */
  front: Pick<LocalFront, 'fetch'> | undefined,
): SessionFetch {
  return async (target, signal) => {
    if (!front) throw new Error('The workspace has no front.');
    const own = (await cookies.all())
      .filter(({ domain }) => isPrivateHost(domain))
      .map(({ name, value }) => `${name}=${value}`);
    const headers = ['Cookie', own.join('; ')];
    return front.fetch({ target, headers, signal });
  };
}
