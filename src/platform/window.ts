import { singleFlight } from '../shared/queues.ts';
import { DesktopError } from './desktop-error.ts';
import { type Cancellable, cancellable, emitter, heard } from './events.ts';
import type { Arguments, Host } from './host.ts';
import type { Page, PageKeeper, PageOptions } from './pages.ts';
import type { Bounds, WindowAction, WindowState } from './protocol/records.ts';
import type { EmbeddedView } from './views.ts';
import { windowState } from './window-state.ts';

export interface WindowOptions {
  readonly width: number;
  readonly height: number;
  /** Without both the window stands in the middle of the primary display. */
  readonly x?: number;
  readonly y?: number;
  readonly minWidth?: number;
  readonly minHeight?: number;
  readonly maxWidth?: number;
  readonly maxHeight?: number;
  readonly title?: string;
  /** This and the next seven are true when absent. A page paints before its window is shown. */
  readonly show?: boolean;
  readonly frame?: boolean;
  readonly resizable?: boolean;
  readonly minimizable?: boolean;
  readonly maximizable?: boolean;
  readonly fullscreenable?: boolean;
  /** False: the program alone moves it, or closes it. */
  readonly movable?: boolean;
  readonly closable?: boolean;
  readonly skipTaskbar?: boolean;
  readonly alwaysOnTop?: boolean;
  readonly parent?: Window;
  /** `#RRGGBB` or `#AARRGGBB`, seen until the page paints. */
  readonly backgroundColor?: string;
  readonly page?: PageOptions;
  /** True: once it is hidden nobody sees it a moment longer, even where the desktop has no time. */
  readonly secret?: boolean | undefined;
  /** Asked at each call that would bring it before the person's eyes; true: the call does nothing. */
  readonly refuses?: ((call: ShowingCall) => boolean) | undefined;
}

export type ShowingCall =
  | 'show'
  | 'showInactive'
  | 'focus'
  | 'restore'
  | 'maximize'
  | 'minimize'
  | 'setFullScreen'
  | 'setSimpleFullScreen'
  | 'moveTop'
  | 'setAlwaysOnTop'
  | 'flashFrame';

/** Questions about a destroyed window are answered; anything else asked of it throws `DESKTOP_GONE`. */
export type Window = ReturnType<typeof openWindow>['window'];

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
  /** The person takes hold of it by its page, to move or resize it; some systems tell its moves only at the end. */
  'will-move': readonly [];
  /** The program itself places it or fills the screen with it: the moves that follow are its own. */
  placed: readonly [];
  move: readonly [];
  resize: readonly [];
  'enter-full-screen': readonly [];
  'leave-full-screen': readonly [];
}

interface WindowMakingPorts {
  readonly host: Host;
  readonly pages: PageKeeper;
  /** The window is gone; `tellClosed` tells its listeners. */
  readonly onEnd: (tellClosed: () => void) => void;
}

export type WindowControl = ReturnType<typeof openWindow>;

const ABILITIES = [
  ['movable', 'move'],
  ['minimizable', 'minimize'],
  ['maximizable', 'maximize'],
  ['fullscreenable', 'enter-full-screen'],
  ['closable', 'close'],
] as const;

const STAYS_IN_PLACE: readonly WindowAction[] = ['focus', 'raise', 'minimize', 'hide'];

/** They go with the window above which they stand. */
const children = new WeakMap<Window, Set<Window>>();
/** What takes a view out of the list of the window that shows it. */
const viewHomes = new WeakMap<EmbeddedView, () => void>();

export function openWindow(
  id: number,
  options: WindowOptions,
  { host, pages, onEnd }: WindowMakingPorts,
) {
  const { width, height, backgroundColor: background = '#FFFFFF', refuses } = options;
  const minimum = Object.freeze({ width: options.minWidth ?? 0, height: options.minHeight ?? 0 });
  const page = pages.create({ background, ...options.page });
  const events = emitter<WindowEvents>();
  const views: EmbeddedView[] = [];
  const parent = options.parent ?? null;
  let isEnabled = true;
  let isSimpleFullScreen = false;
  let isDestroyed = false;
  let tellEnd = () => {};
  const end = new Promise<void>(resolve => {
    tellEnd = resolve;
  });

  const state = windowState({
    host,
    window: id,
    first: {
      bounds: { x: options.x ?? 0, y: options.y ?? 0, width, height },
      visible: false,
      minimized: false,
      maximized: false,
      fullScreen: false,
      focused: false,
    },
    tell: events.tell,
  });

  /** A window that the host cannot change stays as it is, also for its readers. */
  function act(action: WindowAction, expected: Partial<WindowState> = {}) {
    requireAlive();
    if (!STAYS_IN_PLACE.includes(action)) events.tell('placed');
    state.order('window.do', { action }, expected).catch(() => {});
  }

  function comeUp(action: 'show' | 'show-inactive', expected: Partial<WindowState>) {
    act(action, expected);
    if (options.secret) host.prepareToVacate();
  }

  function set(features: Omit<Arguments<'window.set'>, 'window'>) {
    requireAlive();
    state.order('window.set', features).catch(() => {});
  }

  function requireAlive() {
    if (isDestroyed) throw new DesktopError('DESKTOP_GONE');
  }

  const unlessRefused =
    <Values extends readonly unknown[]>(call: ShowingCall, run: (...values: Values) => void) =>
    (...values: Values) => {
      if (refuses?.(call) !== true) run(...values);
    };

  function leave(view: EmbeddedView) {
    const at = views.indexOf(view);
    if (at >= 0) views.splice(at, 1);
    viewHomes.delete(view);
  }

  const askToClose = singleFlight(async () => {
    const lets = isDestroyed || (await Promise.race([page.askToClose(), end]));
    if (isDestroyed) return true;
    if (lets === false) return false;
    const event = cancellable();
    events.tell('close', event);
    if (!event.defaultPrevented) destroy();
    // The engine forgets the size of a page that has agreed to close.
    if (!isDestroyed) page.setZoom(page.zoom());
    return isDestroyed;
  });

  function destroy() {
    if (isDestroyed) return;
    for (const child of [...(children.get(window) ?? [])]) child.destroy();
    host.tell('window.destroy', { window: id });
    ended();
  }

  function ended() {
    if (isDestroyed) return;
    isDestroyed = true;
    state.end();
    if (parent !== null) children.get(parent)?.delete(window);
    for (const view of [...views]) leave(view);
    tellEnd();
    pages.ended(page);
    onEnd(() => events.tell('closed'));
  }

  const window = Object.freeze({
    ...heard(events),
    /** Never used again in a run. */
    id,
    page,
    show: unlessRefused('show', () => comeUp('show', { visible: true, minimized: false })),
    /** Shows it without taking the focus. */
    showInactive: unlessRefused('showInactive', () => comeUp('show-inactive', { visible: true })),
    hide() {
      const { bounds, visible, minimized } = state.now();
      act('hide', { visible: false, focused: false });
      if (options.secret && visible && !minimized) host.vacate({ ...bounds, colour: background });
    },
    focus: unlessRefused('focus', () => act('focus')),
    moveTop: unlessRefused('moveTop', () => act('raise')),
    minimize: unlessRefused('minimize', () => act('minimize', { minimized: true, focused: false })),
    maximize: unlessRefused('maximize', () => act('maximize', { maximized: true })),
    /** From minimized or maximized. */
    restore: unlessRefused('restore', () =>
      act('restore', state.now().minimized ? { minimized: false } : { maximized: false }),
    ),
    /** Takes effect later, told by `enter-full-screen` and `leave-full-screen`. */
    setFullScreen: unlessRefused('setFullScreen', (on: boolean) =>
      act(on ? 'enter-full-screen' : 'leave-full-screen'),
    ),
    /** Fills the screen at once, without a desktop space of its own and without telling anybody. */
    setSimpleFullScreen: unlessRefused('setSimpleFullScreen', (on: boolean) => {
      act(on ? 'enter-simple-full-screen' : 'leave-simple-full-screen');
      isSimpleFullScreen = on;
    }),

    isDestroyed: () => isDestroyed,
    isVisible: () => !isDestroyed && state.now().visible,
    isMinimized: () => !isDestroyed && state.now().minimized,
    isMaximized: () => !isDestroyed && state.now().maximized,
    isFullScreen: () => !isDestroyed && state.now().fullScreen,
    isSimpleFullScreen: () => !isDestroyed && isSimpleFullScreen,
    isFocused: () => !isDestroyed && state.now().focused,
    isEnabled: () => !isDestroyed && isEnabled,
    parent: () => parent,
    bounds: () => state.now().bounds,
    minimumSize: () => minimum,

    setBounds(change: Partial<Bounds>) {
      requireAlive();
      events.tell('placed');
      const bounds = { ...state.now().bounds, ...change };
      state.order('window.place', { bounds }, { bounds }).catch(() => {});
    },
    setTitle: (title: string) => set({ title }),
    /** A window that is not enabled takes no input. */
    setEnabled(enabled: boolean) {
      set({ enabled });
      isEnabled = enabled;
    },
    setAlwaysOnTop: unlessRefused('setAlwaysOnTop', (alwaysOnTop: boolean) => set({ alwaysOnTop })),
    /** On a Mac, also over a program that fills the screen. */
    setOnAllSpaces: (onAllSpaces: boolean) => set({ onAllSpaces }),
    /** Keeps the window out of screen captures; rejects where the computer cannot do that. */
    async setContentProtection(hiddenFromCapture: boolean) {
      requireAlive();
      await state.order('window.set', { hiddenFromCapture });
    },
    flashFrame: unlessRefused('flashFrame', (on: boolean) => {
      requireAlive();
      host.tell('window.flash', { window: id, on });
    }),
    /** 0 to 1 on the window's button in the taskbar; below 0 takes it away. */
    setProgress(fraction: number) {
      requireAlive();
      host.tell('window.progress', { window: id, fraction });
    },
    /** Windows: a small PNG picture on that button, and what it says; null takes it away. */
    setOverlay(picture: Uint8Array | null, description: string) {
      requireAlive();
      const png = picture && Buffer.from(picture).toString('base64');
      host.tell('window.overlay', { window: id, png, description });
    },

    /** Puts the view on top of the page and all other views; one from another window moves here alive. */
    addView(view: EmbeddedView) {
      requireAlive();
      viewHomes.get(view)?.();
      host.tell('view.add', { window: id, page: view.page.id });
      views.push(view);
      viewHomes.set(view, () => leave(view));
    },
    removeView(view: EmbeddedView) {
      if (!views.includes(view)) return;
      leave(view);
      if (!view.page.isDestroyed()) host.tell('view.remove', { page: view.page.id });
    },
    /** The lowest first. */
    views: () => views.filter(view => !view.page.isDestroyed()),

    /** Asks the page, then the listeners of `close`. */
    close() {
      void askToClose();
    },
    /** Asks nobody; `closed` still comes. */
    destroy,
  });

  state
    .order('window.create', {
      page: page.id,
      width,
      height,
      ...(options.x === undefined || options.y === undefined ? {} : { x: options.x, y: options.y }),
      minimum,
      maximum: { width: options.maxWidth ?? 0, height: options.maxHeight ?? 0 },
      title: options.title ?? '',
      frame: options.frame ?? true,
      resizable: options.resizable ?? true,
      lacks: ABILITIES.filter(([option]) => options[option] === false).map(
        ([, ability]) => ability,
      ),
      skipTaskbar: options.skipTaskbar ?? false,
      alwaysOnTop: options.alwaysOnTop ?? false,
      parent: parent?.id ?? null,
      background,
      waits: options.show === false,
    })
    .catch(() => {});
  if (parent !== null) children.set(parent, (children.get(parent) ?? new Set()).add(window));

  return Object.freeze({
    window,
    /** Everybody knows of it now: it may be seen. */
    begin() {
      if (options.show !== false && !isDestroyed) window.show();
    },
    shows: (asked: Page) => asked === page || views.some(view => view.page === asked),
    /** False: the page or a listener of `close` keeps it. */
    askToClose,
    changed: state.changed,
    /** The person presses where its page lets the window be moved. */
    drag() {
      events.tell('will-move');
      host.tell('window.drag', { window: id });
    },
    /** The host has taken it away already. */
    ended,
  });
}
