/** Why a page did not load, by the engine's numbers. */
export class LoadError extends Error {
  override readonly name = 'LoadError';
  readonly errno: number;
  readonly url: string;
  /** True if the user has clicked or pressed a key in the page within the last seconds. */
  readonly byPerson: boolean;

  constructor(errno: number, url: string, word?: string, byPerson = false) {
    super(word || `The page could not be loaded (${errno}).`);
    this.errno = errno;
    this.url = url;
    this.byPerson = byPerson;
  }
}

/** Another load took its place, nobody wanted it any more, or it was a file to be saved. */
export const ERR_ABORTED = -3;

interface Asked {
  readonly load: number;
  readonly url: string;
  readonly settle: (error?: LoadError) => void;
}

/** Which end belongs to which load: pages begin loads of their own in between. */
export function pageLoads() {
  let asked: readonly Asked[] = [];
  let running: number | 'other' | null = null;
  let lastLoad = 0;

  function settle(which: (load: number) => boolean, error?: (url: string) => LoadError) {
    const ended = asked.filter(({ load }) => which(load));
    asked = asked.filter(({ load }) => !which(load));
    for (const { url, settle } of ended) settle(error?.(url));
  }
  const replaced = (url: string) => new LoadError(ERR_ABORTED, url);

  return Object.freeze({
    /** The main side asks for an address; `begin` gets the number of its load. */
    ask: (url: string, begin: (load: number) => void) =>
      new Promise<void>((resolve, reject) => {
        lastLoad += 1;
        asked = [
          ...asked,
          { load: lastLoad, url, settle: error => (error ? reject(error) : resolve()) },
        ];
        begin(lastLoad);
      }),
    /** Null: a load that the page or the person began. */
    started(load: number | null) {
      settle(other => other === running || (load !== null && other < load), replaced);
      running = load ?? 'other';
    },
    /** This one alone, without another document; whatever else is running goes on. */
    ended: (load: number, isThere: boolean) =>
      settle(other => other === load, isThere ? undefined : replaced),
    finished() {
      settle(load => load === running);
      running = null;
    },
    failed(error: LoadError) {
      // One that never started was an address that the engine cannot read.
      settle(
        load => load === running || running === null,
        () => error,
      );
      running = null;
    },
    /** The page's end ends all its loads. */
    end() {
      settle(() => true, replaced);
      running = null;
    },
    isLoading: () => running !== null || asked.length > 0,
    /** The main side waits for one. */
    areAsked: () => asked.length > 0,
  });
}
