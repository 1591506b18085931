import type { Page } from '../../platform/pages.ts';
import type { Window } from '../../platform/windows.ts';
import type { PageNews } from '../../shared/contracts/page-bridge/page-call.ts';
import { safely } from '../../shared/guarded.ts';
import { type Told, tellPage } from '../utils/tell-page.ts';

/** The page of the open workspace, as everything beside it reaches it. */
export interface WorkspacePage {
  /** Its window, unless there is none or it closes. */
  getMainWindow(): Window | null;
  /** It shows the workspace, wholly loaded, and nothing has begun to replace it. */
  isMainWindowReady(): boolean;
  /** Sent now, which answers true, or kept until the page is ready. */
  dispatchToRenderer<Value>(news: PageNews<Value>, ...value: Told<Value>): boolean;
  /** The same for what is made only when it is sent, in the same order. */
  deliver(delivery: PageDelivery): boolean;
  /** Told whenever the page is about to be replaced, or has closed; answers the removal. */
  onBeforeMainWindowRebuild(listener: () => void): () => void;
  /** Into full screen; and out of it, to fill its display. */
  toggleFullscreen(): Promise<void>;
  /** An incoming call draws the eye to the window, until the person comes to it or the call ends. */
  setCallAttention(isWanted: boolean): void;
}

export interface PageDelivery {
  /** The newer of two that wait under one key takes the older's place. */
  readonly key?: string;
  readonly send: (page: Page) => void;
  /** Nobody will send it any more: replaced, crowded out, or gone with its window. */
  readonly drop?: () => void;
}

/** For what is of no use later: without a page nobody hears it. */
export function tellPageNow<Value>(
  { getMainWindow }: Pick<WorkspacePage, 'getMainWindow'>,
  news: PageNews<Value>,
  ...value: Told<Value>
): void {
  const window = getMainWindow();
  if (window !== null) safely(() => tellPage(window.page, news, ...value), undefined);
}
