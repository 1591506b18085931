import type { Window } from '../../platform/windows.ts';

/** The page of the open workspace, as everything beside it reaches it. */
export interface WorkspacePage {
  /** Its window, unless there is none or it closes. */
  getMainWindow(): Window | null;
  /** It shows the workspace, wholly loaded, and nothing has begun to replace it. */
  isMainWindowReady(): boolean;
  /** Sent now, which answers true, or kept until the page is ready. */
  dispatchToRenderer(channel: string, ...values: readonly unknown[]): boolean;
  /** Told whenever the page is about to be replaced, or has closed; answers the removal. */
  onBeforeMainWindowRebuild(listener: () => void): () => void;
}
