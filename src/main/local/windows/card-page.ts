import { pathToFileURL } from 'node:url';
import type { ChannelEvent } from '../../../platform/channels.ts';
import type { Window } from '../../../platform/windows.ts';
import {
  type LocalWindowView,
  WINDOW_VIEW_CHANNEL,
} from '../../../shared/contracts/local-window-contract.ts';

export type CardPage = ReturnType<typeof openCardPage>;

interface CardPageOptions {
  readonly file: string;
  /** Whether it has loaded, in a window that has it already. */
  readonly loaded?: boolean | undefined;
  /** What the page may have of a view; all of it when absent. */
  readonly guarded?: ((view: LocalWindowView) => LocalWindowView) | undefined;
}

/** The page that draws the cards, in one window. */
export function openCardPage({ page }: Window, options: CardPageOptions) {
  const { file, guarded = view => view } = options;
  const address = pathToFileURL(file).href;
  let hasLoaded = options.loaded === true;
  let drawn: LocalWindowView | null = null;

  /** The card as the page may have it now. */
  const view = () => drawn && guarded(drawn);
  function send() {
    if (hasLoaded && !page.isDestroyed()) page.send(WINDOW_VIEW_CHANNEL, view());
  }
  function load() {
    hasLoaded = false;
    // The page's own load, when it comes, sends the view.
    if (!page.isDestroyed()) page.loadFile(file).catch(() => {});
  }

  const leave = page.on('did-finish-load', () => {
    hasLoaded = true;
    send();
  });
  if (options.loaded === undefined) load();

  return Object.freeze({
    /** Null: there is nothing to show. */
    draw(next: LocalWindowView | null) {
      drawn = next;
      send();
    },
    view,
    hasLoaded: () => hasLoaded,
    /** Only this page speaks for the person, and none that it may show inside. */
    isFrom: ({ sender, senderFrame }: ChannelEvent) =>
      sender === page && senderFrame.top && senderFrame.url === address,
    /** After its process has ended. */
    loadAgain: load,
    /** Somebody else speaks to the page from now on. */
    leave,
  });
}
