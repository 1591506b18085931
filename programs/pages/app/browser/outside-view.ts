import type {
  FoundText,
  ManagedBrowserEvent,
} from '../../../../src/shared/contracts/managed-browser.ts';
import type {
  ManagedBrowserBounds,
  ManagedBrowserBridge,
} from '../../../../src/shared/contracts/page-bridge/managed-browser.ts';
import { safely } from '../../../../src/shared/guarded.ts';
import { listenerList } from '../../../../src/shared/listeners.ts';
import { shownValue } from '../shown-value.ts';

export interface OutsidePage {
  readonly address: string;
  readonly title: string;
  readonly isLoading: boolean;
  readonly canGoBack: boolean;
  readonly canGoForward: boolean;
  /** Why the page asked for does not show. */
  readonly failure: Failure | null;
  readonly found: FoundText | null;
}

/** `refused`: it was not let in, to protect the person. */
export type Failure = 'refused' | 'failed' | 'crashed' | 'noAddress';

export interface OutsideViewPorts {
  readonly browser: ManagedBrowserBridge;
  readonly id: string;
  /** Empty: the person types one. */
  readonly address: string;
  /** Whose cookies it has; empty: those of all browsing. */
  readonly partition: string;
  /** How large the page around it is drawn: it is read from as far away. */
  readonly zoom: () => number;
}

export type OutsideView = ReturnType<typeof openOutsideView>;

const EMPTY: OutsidePage = Object.freeze({
  address: '',
  title: '',
  isLoading: false,
  canGoBack: false,
  canGoForward: false,
  failure: null,
  found: null,
});

const reopening = listenerList();
/** The program has closed them all, though their windows stand. */
export const reopenViews = reopening.tell;

/** One page from outside, as far as the workspace's page knows it. */
export function openOutsideView({ browser, id, address, partition, zoom }: OutsideViewPorts) {
  const page = shownValue<OutsidePage>({ ...EMPTY, address });
  let box: ManagedBrowserBounds | null = null;
  let isLaid = false;
  let zoomed = 1;

  const become = (change: Partial<OutsidePage>) => page.become({ ...page.now(), ...change });

  const stopHearing = browser.onEvent(event => {
    if (event.id === id) become(changeBy(event));
  });
  // Whatever goes wrong with a view is told by its events; a lock ends it and this page with it.
  const order = (call: Promise<unknown>) => void call.catch(() => {});
  const create = () =>
    order(
      browser.create({
        id,
        visible: isLaid,
        zoomFactor: zoomed,
        ...(box && { bounds: box }),
        ...(page.now().address && { url: page.now().address }),
        ...(partition && { partition }),
      }),
    );
  create();
  const stopReopening = reopening.add(create);

  return Object.freeze({
    page: page.now,
    onChange: page.onChange,

    /** What the person typed, which need not say how to reach the site. */
    async go(typed: string) {
      const url = addressOf(typed);
      if (url === null) return become({ failure: 'noAddress' });
      become({ address: url, failure: null, isLoading: true });
      const answer = await browser.navigate(id, url).catch(() => null);
      if (answer && !answer.success && page.now().failure === null) become({ failure: 'refused' });
    },
    back: () => order(browser.back(id)),
    forward: () => order(browser.forward(id)),
    reload: () => order(browser.reload(id)),
    stop: () => order(browser.stop(id)),
    print: () => order(browser.print(id, {})),
    find(text: string, forward: boolean) {
      if (text !== '') order(browser.findInPage(id, text, { forward }));
    },
    endFind() {
      become({ found: null });
      order(browser.stopFindInPage(id));
    },

    /** Lays the view over that box of the page; null: it is not to be seen. */
    lay(next: ManagedBrowserBounds | null) {
      if (next && zoomed !== zoom()) {
        zoomed = zoom();
        order(browser.setZoom(id, zoomed));
      }
      if (isLaid === (next !== null) && (next === null || same(box, next))) return;
      box = next ?? box;
      isLaid = next !== null;
      order(
        next ? browser.setBounds(id, { ...next, visible: true }) : browser.setVisible(id, false),
      );
    },
    close() {
      stopHearing();
      stopReopening();
      order(browser.destroy(id));
    },
  });
}

function changeBy(event: ManagedBrowserEvent): Partial<OutsidePage> {
  switch (event.type) {
    case 'loading':
    case 'navigated':
    case 'ready': {
      const { url: address, title, canGoBack, canGoForward } = event;
      const isLoading = event.type === 'loading' && event.loading;
      return {
        ...(address && { address }),
        ...(title !== undefined && { title }),
        canGoBack,
        canGoForward,
        ...(event.type !== 'navigated' && { isLoading }),
        ...(isLoading && { failure: null }),
      };
    }
    case 'title':
      return { title: event.title };
    case 'failed':
      return { failure: 'securityError' in event ? 'refused' : 'failed', isLoading: false };
    case 'crashed':
      return { failure: 'crashed', isLoading: false };
    case 'found-in-page':
      return { found: event };
    default:
      return {};
  }
}

const HAS_SCHEME = /^[a-z][a-z\d+.-]*:\/\//i;

/** Null for what can be no address. */
function addressOf(typed: string): string | null {
  const text = typed.trim();
  const address = HAS_SCHEME.test(text) ? text : `https://${text}`;
  return text === '' || /\s/.test(text) ? null : safely(() => new URL(address).href, null);
}

function same(one: ManagedBrowserBounds | null, other: ManagedBrowserBounds): boolean {
  return (
    one !== null &&
    one.x === other.x &&
    one.y === other.y &&
    one.width === other.width &&
    one.height === other.height
  );
}
