import type { Session } from '../../../platform/sessions.ts';
import { LOCAL_HOST, LOCAL_ORIGIN } from '../../../shared/contracts/local-constants.ts';
import type { LocalFront } from '../front/local-front.ts';
import type { FetchedAnswer } from '../front/own-requests.ts';

/** Rejects without an answer; the signal ends the answer's body too. */
export type SessionFetch = (url: string, signal: AbortSignal) => Promise<FetchedAnswer>;

/** The main side asks the workspace's programs as its pages do: with the cookies of their session. */
export function createSessionFetch(
  { cookies }: Pick<Session, 'cookies'>,
  /** Absent when it could not be made: then nothing of the workspace opens. */
  front: Pick<LocalFront, 'fetch'> | undefined,
): SessionFetch {
  return async (url, signal) => {
    const { origin, pathname, search } = new URL(url);
    if (!front || origin !== LOCAL_ORIGIN) throw new Error('Only the workspace is asked this way.');
    const own = (await cookies.all())
      .filter(({ domain }) => domain.replace(/^\./, '') === LOCAL_HOST)
      .map(({ name, value }) => `${name}=${value}`);
    const headers = ['Cookie', own.join('; ')];
    return front.fetch({ target: pathname + search, headers, signal });
  };
}
