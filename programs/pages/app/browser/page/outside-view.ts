import {
  TOO_MANY_VIEWS,
  VIEW_ELSEWHERE,
} from '../../../../../src/shared/contracts/managed-browser.ts';
import type { ManagedBrowserBounds } from '../../../../../src/shared/contracts/page-bridge/managed-browser.ts';
import type { PageBridge } from '../../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import { safely } from '../../../../../src/shared/guarded.ts';
import { until } from '../../../../../src/shared/listeners.ts';
import { nextSize } from '../../../../../src/shared/page-sizes.ts';
import { singleFlight } from '../../../../../src/shared/queues.ts';
import { areAlike } from '../../../../../src/shared/record-of.ts';
import { within } from '../../../../../src/shared/timers.ts';
import { shownValue } from '../../shown-value.ts';
import type { KeptTab } from '../tabs/kept-tabs.ts';
import { focusView, watchFields } from './focus-view.ts';
import { changeBy, isBehind, NO_PAGE, type OutsidePage, type PageState } from './outside-page.ts';
import { type RefusedLink, refusedLink, untried, withoutExtras } from './refusals.ts';

export interface OutsideViewPorts {
  readonly browser: PageBridge['managedBrowser'];
  readonly tab: KeptTab;
  /** Where it will be laid; null: nobody knows yet. */
  readonly place: ManagedBrowserBounds | null;
  /** How large the page around it is drawn: it is read from as far away. */
  readonly zoom: () => number;
  /** Puts another page to sleep, since there are too many; false: none can. */
  readonly makeRoom: () => Promise<boolean>;
  /** Brings it before the person, who is asked above it. */
  readonly show: () => void;
  /** Hands a mail or phone address to the person's own program; false: none took it. */
  readonly openOutside: (address: string) => Promise<boolean>;
}

const MOST_COMING_MS = 10_000;

export type OutsideView = ReturnType<typeof openOutsideView>;

/** One page from outside, as far as the workspace's page knows it. It sleeps until it is woken. */
export function openOutsideView(ports: OutsideViewPorts) {
  const { browser, tab, place, zoom, makeRoom, show } = ports;
  const { id, kind, partition } = tab;
  const { address, title, hasFailed } = tab;
  // An empty tab has no page that could have crashed.
  const failure = hasFailed && address !== '' ? 'crashed' : null;
  const page = shownValue<PageState>({ ...NO_PAGE, address, title, failure });
  let isAwake = false;
  let box = place;
  let isLaid = false;
  let zoomed = 1;
  /** By how much the person has this page larger than all around it. */
  let size = 1;
  let wantsKeyboard = false;
  let isPressed = false;
  /** Returns true if the user has gone somewhere else since `focus` was called. */
  let isUserElsewhere = () => false;
  let stopHearing = () => {};

  const become = (change: Partial<PageState>) => page.become({ ...page.now(), ...change });
  // Whatever goes wrong with a view is told by its events; a lock ends it and this page with it.
  const order = (call: Promise<unknown>) => void call.catch(() => {});

  async function wake(): Promise<void> {
    if (isAwake || page.now().failure === 'crashed') return;
    isAwake = true;
    zoomed = zoom() * size;
    const url = page.now().address;
    const failure = untried(url);
    become({ failure, isLoading: url !== '' && failure === null });
    stopHearing = browser.onEvent(event => {
      // The user has clicked into another view, such as a file.
      if (event.id !== id && event.type === 'focused') isUserElsewhere = () => true;
      if (event.id !== id) return;
      become(changeBy(event, page.now()));
      if ('signal' in event) void tellLink(refusedLink(event));
    });
    const answer = await browser
      .create({
        ...{ id, visible: isLaid, zoomFactor: zoomed },
        ...(box && { bounds: box }),
        ...(url && { url }),
        ...(partition && { partition }),
        ...(kind === 'word' && { editorKind: kind }),
      })
      .catch(() => null);
    // A lock answers nothing, and ends this page too.
    if (!answer || !isAwake) return;
    if (answer.success) return giveKeyboard();
    fallAsleep();
    const isFull = answer.error === TOO_MANY_VIEWS;
    if (isFull && (await makeRoom())) return wake();
    const isElsewhere = kind === 'word' && answer.error === VIEW_ELSEWHERE;
    become({ failure: isFull ? 'tooMany' : isElsewhere ? 'documentElsewhere' : 'failed' });
  }

  /** What the person types next is for the page, as soon as it can be seen; so is a press on its picture. */
  function focus(onPicture = false) {
    wantsKeyboard = page.now().address !== '';
    isPressed = onPicture;
    isUserElsewhere = watchFields();
    giveKeyboard();
  }

  function giveKeyboard() {
    if (!wantsKeyboard || !isAwake || !isLaid) return;
    wantsKeyboard = false;
    const isWanted = () => isAwake && isLaid && !isUserElsewhere();
    order(focusView(browser, id, { isPressed, isWanted }));
  }

  function drawAsLarge() {
    if (!isAwake) return;
    zoomed = zoom() * size;
    order(browser.setZoom(id, zoomed));
  }

  function find(text: string, forward: boolean) {
    if (text !== '') order(browser.findInPage(id, text, { forward }));
  }

  async function tellLink(link: RefusedLink | null) {
    if (link === null) return;
    become({ notice: null });
    const isForPrograms = link.is === 'mailLink' || link.is === 'phoneLink';
    if (isForPrograms && (await ports.openOutside(withoutExtras(link.url)))) return;
    become({ notice: link });
  }

  function fallAsleep() {
    isAwake = false;
    stopHearing();
    const { typed } = page.now();
    become({ ...NO_PAGE, ...lasting(), typed });
  }

  /** What of it outlives its view. A document opens anew where it lies, not where its page may have gone. */
  function lasting() {
    const { address: here, asked, title } = page.now();
    const there = kind === 'word' ? address : asked || here;
    return { address: there, title: asked === '' ? title : '' };
  }

  /** The program itself asks about documents, as it closes them. */
  async function letsGo(unattended: boolean): Promise<boolean> {
    if (kind === 'word') return true;
    const answer = await browser.askToLeave(id, { unattended }).catch(() => null);
    return !answer?.success || answer.leaves;
  }

  async function hasCome(): Promise<boolean> {
    const come = until(() => !page.now().isLoading, [page.onChange]);
    return (await within(come, MOST_COMING_MS)).end === 'done';
  }

  async function load(url: string) {
    if (kind === 'word' && page.now().failure === null) return;
    become({ address: url, asked: '', typed: null, failure: null, notice: null });
    if (!isAwake) return wake();
    const refused = untried(url);
    if (refused !== null) return become({ failure: refused, isLoading: false });
    // The page that still stands there could pass for the one asked for.
    become({ address: page.now().here || url, asked: url, isLoading: true });
    const answer = await browser.navigate(id, url).catch(() => null);
    if (page.now().asked !== url) return;
    // Nobody tells of one that the person stopped.
    become({ asked: '', ...(answer?.success !== true && { isLoading: false }) });
  }

  return Object.freeze({
    page: (): OutsidePage => page.now(),
    lasting,
    onChange: page.onChange,

    /** A document goes nowhere else, and is not loaded anew while it is open. */
    isDocument: kind === 'word',
    isAwake: () => isAwake,
    isEmpty: () => page.now().here === '',
    /** Its address led to no page, as that of a file does. */
    ledToNoPage() {
      const { here, isLoading, failure } = page.now();
      return isAwake && here === '' && !isLoading && failure === null;
    },
    /** Makes its view, or takes the one that another window has sent. */
    wake,
    /** Its page goes, and is loaded anew when it wakes. */
    sleep() {
      fallAsleep();
      order(browser.destroy(id));
    },
    /** False: there is work in its page. */
    losesNothing: () => letsGo(true),
    /** False: the person wants to keep the work in its page. Whoever closes it twice is asked once. */
    mayClose: singleFlight(async () => {
      if (await letsGo(true)) return true;
      const wasAwake = isAwake;
      show();
      // One that does not come asks nothing, and stays.
      return (wasAwake || (await hasCome())) && letsGo(false);
    }),
    /** False: it stays, as a document that the person goes on with. */
    async close(): Promise<boolean> {
      if (isAwake && kind === 'word') {
        const answer = await browser.requestClose(id).catch(() => null);
        // One that stands in a window of its own is not this tab's any more.
        if (answer?.closed === false && answer.reason !== 'invalid_editor') return false;
      } else order(browser.destroy(id)); // What a lock has left of one that sleeps goes too.
      fallAsleep();
      return true;
    },
    /** For another window, which wakes it with all that its page has. False: it stays here. */
    async leave(): Promise<boolean> {
      if (isAwake) {
        const answer = await browser.park([id]).catch(() => null);
        if (answer?.success !== true) return false;
      }
      fallAsleep();
      return true;
    },

    /** What stands in the address bar until it is sent; null: the address again. */
    type(typed: string | null) {
      if (typed !== null) wantsKeyboard = false;
      become({ typed, notice: null });
    },
    /** What the person typed need not say how to reach the site. False: it can be no address. */
    go(typed: string): boolean {
      const url = addressOf(typed);
      if (url === null) become({ typed, notice: { is: 'noAddress' } });
      else void load(url);
      return url !== null;
    },
    canGoBack: () => page.now().canGoBack || isBehind(page.now()),
    back() {
      if (isBehind(page.now())) become({ address: page.now().here, typed: null, failure: null });
      else order(browser.back(id));
    },
    forward: () => order(browser.forward(id)),
    reload(how?: { readonly ignoreCache: boolean }) {
      const { address, failure } = page.now();
      // The view still has the page before the one that failed.
      if (failure === null) order(browser.reload(id, how));
      else void load(address);
    },
    /** A page that hangs goes where the person sent it, or is loaded anew. */
    stopWaiting() {
      const { asked } = page.now();
      if (asked === '') order(browser.reload(id));
      else void load(asked);
    },
    wait() {
      become({ isSilent: false });
      focus();
    },
    stop: () => order(browser.stop(id)),
    /** Without an address: what it shows. */
    download: (address?: string) => order(browser.downloadUrl(id, address)),
    print: () => order(browser.print(id, {})),
    focus,
    /** Answers how large the person sees it from now on. */
    resize(by: 1 | -1 | 'normal'): number {
      size = by === 'normal' ? 1 : (nextSize(size, by) ?? size);
      // Even if it should be so already: by the wheel the engine goes its own way.
      drawAsLarge();
      return zoom() * size;
    },
    /** Null: it shows nothing. */
    async picture() {
      const answer = isAwake && isLaid ? await browser.picture(id).catch(() => null) : null;
      return answer?.success ? answer.data : null;
    },
    dismissNotice() {
      become({ notice: null });
      focus();
    },

    /** Shows where to type what to look for, and finds it while it is typed. */
    search(text: string) {
      wantsKeyboard = false;
      const before = page.now().search;
      become({ search: { text, found: text === '' ? null : (before?.found ?? null) } });
      if (text !== '') find(text, true);
      else if (before?.text) order(browser.stopFindInPage(id));
    },
    /** The next place where the text that now stands in the field does. */
    findNext: (forward = true) => find(page.now().search?.text ?? '', forward),
    endFind() {
      become({ search: null });
      order(browser.stopFindInPage(id));
      focus();
    },

    /** Lays the view over that box of the page; null: it is not to be seen. */
    lay(next: ManagedBrowserBounds | null) {
      if (next && zoomed !== zoom() * size) drawAsLarge();
      if (isLaid === (next !== null) && (!next || (box && areAlike(box, next)))) return;
      box = next ?? box;
      isLaid = next !== null;
      if (!isAwake) return;
      order(
        next ? browser.setBounds(id, { ...next, visible: true }) : browser.setVisible(id, false),
      );
      giveKeyboard();
    },
  });
}

const HAS_SCHEME = /^[a-z][a-z\d+.-]*:\/\//i;
/** One word of other letters than Latin ones: the keyboard typed another language. */
const FOREIGN_WORD = /^xn--[^.]*$/;

/** Null for what can be no address. */
function addressOf(typed: string): string | null {
  const text = typed.trim();
  // That of a person is none of a page.
  if (text === '' || (text.includes('@') && !text.includes('/'))) return null;
  const address = HAS_SCHEME.test(text) ? text : `https://${text}`;
  const url = safely(() => new URL(address), null);
  // Older engines take a blank in the name of a site.
  if (url === null || FOREIGN_WORD.test(url.hostname) || url.hostname.includes('%')) return null;
  // The names of pages may have blanks, but so has "and/or words".
  return /\s/.test(text) && !url.hostname.includes('.') ? null : url.href;
}
