import type { Cancellable, Heard } from './events.ts';
import type { Page, PageOptions } from './pages.ts';
import type { Bounds } from './protocol.ts';
import type { EmbeddedView } from './views.ts';

export type { Bounds };

export interface Windows extends Heard<{ created: readonly [window: Window] }> {
  create(options: WindowOptions): Window;
  all(): readonly Window[];
  /** The window that shows the page, as its own or as a view. */
  ofPage(page: Page): Window | null;
}

export interface WindowOptions {
  readonly width: number;
  readonly height: number;
  /** Without both the window stands in the middle of the primary display. */
  readonly x?: number;
  readonly y?: number;
  readonly minWidth?: number;
  readonly minHeight?: number;
  readonly title?: string;
  /** Path of a PNG file. */
  readonly icon?: string;
  /** True when absent. */
  readonly show?: boolean;
  readonly frame?: boolean;
  readonly resizable?: boolean;
  readonly skipTaskbar?: boolean;
  readonly alwaysOnTop?: boolean;
  readonly parent?: Window;
  /** `#RRGGBB` or `#AARRGGBB`, seen until the page paints. */
  readonly backgroundColor?: string;
  readonly page?: PageOptions;
}

/** Questions about a destroyed window are answered; anything else asked of it throws `DESKTOP_GONE`. */
export interface Window extends Heard<WindowEvents> {
  /** Never used again in a run. */
  readonly id: number;
  readonly page: Page;

  show(): void;
  /** Shows it without taking the focus. */
  showInactive(): void;
  hide(): void;
  focus(): void;
  moveTop(): void;
  minimize(): void;
  maximize(): void;
  /** From minimized or maximized. */
  restore(): void;
  /** Takes effect later, told by `enter-full-screen` and `leave-full-screen`. */
  setFullScreen(on: boolean): void;

  isDestroyed(): boolean;
  isVisible(): boolean;
  isMinimized(): boolean;
  isMaximized(): boolean;
  isFullScreen(): boolean;
  isFocused(): boolean;
  isEnabled(): boolean;
  parent(): Window | null;
  bounds(): Bounds;

  setBounds(bounds: Partial<Bounds>): void;
  setTitle(title: string): void;
  setParent(parent: Window | null): void;
  /** A window that is not enabled takes no input. */
  setEnabled(enabled: boolean): void;
  setAlwaysOnTop(on: boolean): void;
  /** Keeps the window out of screen captures; rejects where the computer cannot do that. */
  setContentProtection(on: boolean): Promise<void>;
  flash(on: boolean): void;

  /** Puts the view on top of the page and all other views; one from another window moves here alive. */
  addView(view: EmbeddedView): void;
  removeView(view: EmbeddedView): void;
  /** The lowest first. */
  views(): readonly EmbeddedView[];

  /** Asks the page, then the listeners of `close`. */
  close(): void;
  /** Asks nobody; `closed` still comes. */
  destroy(): void;
}

export interface WindowEvents {
  close: readonly [event: Cancellable];
  closed: readonly [];
  show: readonly [];
  hide: readonly [];
  focus: readonly [];
  blur: readonly [];
  minimize: readonly [];
  maximize: readonly [];
  unmaximize: readonly [];
  restore: readonly [];
  move: readonly [];
  resize: readonly [];
  'enter-full-screen': readonly [];
  'leave-full-screen': readonly [];
}
