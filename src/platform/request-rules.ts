import { safely } from '../shared/guarded.ts';
import type { Questions, RequestVerdict } from './protocol/questions.ts';

export interface RequestFacts {
  readonly url: string;
  readonly method: string;
  readonly type: 'main-frame' | 'sub-frame' | 'other';
  /**
   * Absent only when the main side started the request; an opaque origin is `null` as a text. For a
   * WebSocket it is the page's even when a frame inside opens it: the server must read its `Origin`.
   */
  readonly initiatorOrigin?: string;
}

/**
 * True lets the request go, `redirect` sends it elsewhere; one that throws cancels. A frame's redirect
 * is asked about twice, first without its initiator. Any other redirect is on its way when it is asked
 * about: only its answer is still kept from the page.
 */
export type RequestFilter = (request: RequestFacts) => boolean | { readonly redirect: string };

/** Answers the headers to send besides the page's own, whose values it replaces; an empty one is not sent. */
export type HeaderRule = (request: RequestFacts) => Readonly<Record<string, string>>;

type AskedRequest = Parameters<Questions['session.request']>[0];

const CANCELLED: RequestVerdict = Object.freeze({ cancel: true });
const NO_HEADERS = Object.freeze({});

export function requestRules() {
  let filter: RequestFilter = () => true;
  let ruled: readonly RegExp[] = [];
  let rule: HeaderRule = () => NO_HEADERS;
  /** Names the rule has given to some request: no page may send them in its stead. */
  const given = new Set<string>();

  const decide = (request: RequestFacts) => safely(() => filter(request), false);
  const hasRule = (url: string) => ruled.some(pattern => pattern.test(url));

  function headersFor(request: RequestFacts): Readonly<Record<string, string>> {
    if (!hasRule(request.url)) return NO_HEADERS;
    const own = rule(request);
    for (const [name, value] of Object.entries(own)) if (value !== '') given.add(name);
    // A header cannot be taken away from the page's request, only emptied.
    return { ...Object.fromEntries([...given].map(name => [name, ''])), ...own };
  }

  return Object.freeze({
    setFilter(next: RequestFilter) {
      filter = next;
    },
    setHeaderRule(urls: readonly string[], next: HeaderRule) {
      ruled = urls.map(urlPattern);
      rule = next;
    },
    judge({ url, method, type, initiator }: AskedRequest): RequestVerdict {
      const started = initiator === '' ? {} : { initiatorOrigin: initiator };
      const request = { url, method, type, ...started };
      const decision = decide(request);
      if (decision === false) return CANCELLED;
      if (decision !== true) return { cancel: false, redirect: decision.redirect };
      return safely<RequestVerdict>(
        () => ({ cancel: false, headers: headersFor(request) }),
        CANCELLED,
      );
    },
    /** Asked before the engine follows, which takes headers along and asks `judge` too late. */
    judgeRedirect: (from: string, url: string, type: 'main-frame' | 'sub-frame') =>
      (hasRule(url) || !hasRule(from)) && decide({ url, method: 'GET', type }),
  });
}

/** Such as `https://host/*`: a star stands for any text. */
function urlPattern(text: string): RegExp {
  const parts = text.split('*').map(part => part.replace(/[.+?^${}()|[\]\\]/g, '\\$&'));
  return new RegExp(`^${parts.join('.*')}$`, 'i');
}
