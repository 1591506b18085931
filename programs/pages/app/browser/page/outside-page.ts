import type {
  EditorStays,
  FoundText,
  ManagedBrowserEvent,
} from '../../../../../src/shared/contracts/managed-browser.ts';
import { withoutReversal } from '../../../../../src/shared/direction-marks.ts';
import {
  type Failure,
  failureBy,
  type RefusedLink,
  type RefusedWish,
  refusedWish,
} from './refusals.ts';

/** What the person sees of a page from outside, and around it. */
export interface OutsidePage {
  /** Of the page that stands there; where none is seen, of the one that is to come or did not. */
  readonly address: string;
  /** Where they have sent it, until something comes of that; empty: nowhere. */
  readonly asked: string;
  readonly title: string;
  readonly isLoading: boolean;
  readonly isAudible: boolean;
  /** A file such as a PDF, which the person may want to have. */
  readonly isFile: boolean;
  readonly canGoBack: boolean;
  readonly canGoForward: boolean;
  /** What stands in the address bar in place of the address; null: the person has typed nothing. */
  readonly typed: string | null;
  /** It stands in the place of the page. */
  readonly failure: Failure | null;
  /** What else the person is told; it stands beside the page, which goes on. */
  readonly notice: Notice | null;
  /** It has not answered for a while. */
  readonly isSilent: boolean;
  /** Null: nobody looks for a text. */
  readonly search: Search | null;
}

/** Nothing else stands in its place. */
export function isShown({ address, failure }: OutsidePage): boolean {
  return address !== '' && failure === null;
}

type Notice =
  | { readonly is: 'noAddress' | 'documentCloses' | 'documentUnsaved' | 'documentSilent' }
  | { readonly is: RefusedWish }
  | RefusedLink;

export interface Search {
  readonly text: string;
  readonly found: FoundText | null;
}

export interface PageState extends OutsidePage {
  /** Of the page that stands in the view; empty: none does. */
  readonly here: string;
}

export const NO_PAGE: PageState = Object.freeze({
  address: '',
  asked: '',
  here: '',
  title: '',
  isLoading: false,
  isAudible: false,
  isFile: false,
  canGoBack: false,
  canGoForward: false,
  typed: null,
  failure: null,
  notice: null,
  isSilent: false,
  search: null,
});

/** The view still has the page before the one that failed, and not that one's empty error. */
export function isBehind({ failure, here, address }: PageState): boolean {
  const isError = (failure === 'errorAlone' || failure === 'answerGone') && here === address;
  return failure !== null && here !== '' && !isError;
}

/** What an event of its view says of it. */
export function changeBy(event: ManagedBrowserEvent, now: PageState): Partial<PageState> {
  switch (event.type) {
    case 'loading': {
      const { loading: isLoading, canGoBack, canGoForward } = event;
      const state = { isLoading, canGoBack, canGoForward };
      if (!isLoading) return state;
      // It goes by itself, and until it is elsewhere the page before the one that failed is seen.
      const isBack = isBehind(now) && { address: now.here };
      return { ...state, ...isBack, failure: null, notice: null, isFile: false };
    }
    case 'navigated':
    case 'ready': {
      const { url, canGoBack, canGoForward } = event;
      const title = withoutReversal(event.title);
      const state = {
        ...{ canGoBack, canGoForward },
        // Of a page that another window has sent nothing else tells it.
        ...(event.type === 'ready' && { isLoading: false }),
      };
      if (url === '') return state;
      // No load has begun since: the page behind has only changed its own address.
      if (isBehind(now)) return { here: url, ...state };
      return { address: url, here: url, asked: '', title, failure: null, ...state };
    }
    case 'file':
      return { isFile: true };
    case 'title':
      return { title: withoutReversal(event.title) };
    case 'audio-state':
      return { isAudible: event.audible };
    case 'responsive-state':
      return { isSilent: !event.responsive };
    case 'failed': {
      // What follows the first reason says less of it.
      if (now.failure !== null) return { isLoading: false };
      return {
        // The address that failed, so that it can be mended or tried again.
        ...{ address: event.url || now.asked || now.address, asked: '' },
        ...{ failure: failureBy(event), isLoading: false },
      };
    }
    case 'crashed':
      return {
        ...{ address: now.asked || now.address, here: '', failure: 'crashed' },
        ...{ isLoading: false, isAudible: false, isSilent: false },
      };
    case 'permission-denied': {
      const is = refusedWish(event);
      return is === null ? {} : { notice: { is } };
    }
    case 'editor-closing':
      return { notice: { is: 'documentCloses' } };
    case 'editor-stays':
      return { notice: whyItStays(event.reason) };
    case 'found-in-page': {
      const { search } = now;
      // The field may have been emptied meanwhile.
      return search?.text ? { search: { ...search, found: event } } : {};
    }
    default:
      return {};
  }
}

/** Null: as the person wants it. */
function whyItStays(reason: EditorStays): Notice | null {
  if (reason === 'cancelled') return null;
  return { is: reason === 'document_prevented_close' ? 'documentUnsaved' : 'documentSilent' };
}
