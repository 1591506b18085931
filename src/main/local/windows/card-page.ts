import { pathToFileURL } from 'node:url';
import type { ChannelEvent } from '../../../platform/channels.ts';
import type { Window } from '../../../platform/windows.ts';
import {
  type LocalWindowView,
  WINDOW_VIEW_CHANNEL,
} from '../../../shared/contracts/local-window-contract.ts';

/** The page that draws the cards, in one window. */
export interface CardPage {
  /** Null: there is nothing to show. */
  draw(view: LocalWindowView | null): void;
  /** The card as the page may have it now. */
  view(): LocalWindowView | null;
  hasLoaded(): boolean;
  /** Only this page speaks for the person, and none that it may show inside. */
  isFrom(event: ChannelEvent): boolean;
  /** After its process has ended. */
  loadAgain(): void;
  /** Somebody else speaks to the page from now on. */
  leave(): void;
}

interface CardPageOptions {
  readonly file: string;
  /** Whether it has loaded, in a window that has it already. */
  readonly loaded?: boolean | undefined;
  /** What the page may have of a view; all of it when absent. */
  readonly guarded?: ((view: LocalWindowView) => LocalWindowView) | undefined;
}

export function openCardPage({ page }: Window, options: CardPageOptions): CardPage {
  const { file, guarded = view => view } = options;
  const address = pathToFileURL(file).href;
  let hasLoaded = options.loaded === true;
  let drawn: LocalWindowView | null = null;

  const view = () => drawn && guarded(drawn);
  function send() {
    if (hasLoaded && !page.isDestroyed()) page.send(WINDOW_VIEW_CHANNEL, view());
  }
  function load() {
    hasLoaded = false;
    // The page's own load, when it comes, sends the view.
    if (!page.isDestroyed()) page.loadFile(file).catch(() => {});
  }

  page.on('will-frame-navigate', event => event.preventDefault());
  const leave = page.on('did-finish-load', () => {
    hasLoaded = true;
    send();
  });
  if (options.loaded === undefined) load();

  return Object.freeze({
    draw(next: LocalWindowView | null) {
      drawn = next;
      send();
    },
    view,
    hasLoaded: () => hasLoaded,
    isFrom: ({ sender, senderFrame }: ChannelEvent) =>
      sender === page && senderFrame.top && senderFrame.url === address,
    loadAgain: load,
    leave,
  });
}
