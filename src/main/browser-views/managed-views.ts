import type { Window } from '../../platform/windows.ts';

/** The pages from outside that the workspace's pages show inside themselves. */
export interface ManagedViews {
  /** A further window whose page may hold views; answers its removal. */
  registerManagedBrowserHostWindow(window: Window): () => void;
  destroyManagedBrowserViewsForWindow(windowId: number): void;
  destroyAllManagedBrowserViews(): void;
  /** Out of sight, though they go on running, while something stands above the main window. */
  setManagedBrowserViewsOccluded(occluded: boolean): void;
  /** After a page's zoom has changed. */
  reapplyManagedBrowserBounds(): void;
}
