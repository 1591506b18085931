/** Why a page did not load; the engine's numbers, of which -3 says that nobody wanted it any more. */
export class LoadError extends Error {
  override readonly name = 'LoadError';
  readonly errno: number;
  readonly url: string;

  constructor(errno: number, url: string) {
    super(`The page could not be loaded (${errno}).`);
    this.errno = errno;
    this.url = url;
  }
}

export const LOAD_REPLACED = -3;

export interface PageLoads {
  /** The main side asked for an address; settles as that load ends. */
  ask(url: string): Promise<void>;
  started(): void;
  finished(): void;
  failed(error: LoadError): void;
  /** The page's end ends what it was loading. */
  end(): void;
  isLoading(): boolean;
  /** The main side's load goes on to another address. */
  redirected(url: string): void;
  /** The main side asked for this address and it is still loading: so the request is its own. */
  asked(url: string): boolean;
}

interface Asked {
  url: string;
  readonly settle: (error?: LoadError) => void;
}

/**
 * Which end belongs to which load: pages start loads of their own in between, and a load that is
 * replaced ends before the next one starts.
 */
export function pageLoads(): PageLoads {
  let waiting: Asked | null = null;
  let running: Asked | 'page' | null = null;

  function endRunning(error?: LoadError) {
    const ended = running;
    running = null;
    if (ended !== null && ended !== 'page') ended.settle(error);
  }

  function replaceWaiting(next: Asked | null) {
    waiting?.settle(new LoadError(LOAD_REPLACED, waiting.url));
    waiting = next;
  }

  return Object.freeze({
    ask: (url: string) =>
      new Promise<void>((resolve, reject) => {
        replaceWaiting({ url, settle: error => (error ? reject(error) : resolve()) });
      }),
    started() {
      if (running !== null && running !== 'page') {
        endRunning(new LoadError(LOAD_REPLACED, running.url));
      }
      running = waiting ?? 'page';
      waiting = null;
    },
    finished: () => endRunning(),
    failed(error: LoadError) {
      // One that never started, such as an address that the engine cannot read.
      if (running === null) {
        waiting?.settle(error);
        waiting = null;
      } else endRunning(error);
    },
    end() {
      if (running !== null && running !== 'page') {
        endRunning(new LoadError(LOAD_REPLACED, running.url));
      }
      running = null;
      replaceWaiting(null);
    },
    isLoading: () => running !== null || waiting !== null,
    redirected(url: string) {
      const load = waiting ?? running;
      if (load !== null && load !== 'page') load.url = url;
    },
    asked: (url: string) =>
      [waiting, running].some(
        load => load !== null && load !== 'page' && sameDocument(load.url, url),
      ),
  });
}

/** Requests leave out what follows the `#`. */
function sameDocument(a: string, b: string): boolean {
  const [left, right] = [a, b].map(url => (URL.canParse(url) ? new URL(url) : null));
  if (!left || !right) return a === b;
  left.hash = '';
  right.hash = '';
  return left.href === right.href;
}
