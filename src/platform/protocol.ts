/**
 * What the main side and a host say to each other: one JSON record a line, UTF-8, in order, over
 * the host's standard input and output. The main side gives every number by which windows, pages,
 * sessions, trays and notifications are named, so it never waits to make one. A host holds no rule
 * of the application: it does what it is told, tells what happens and asks what it may do.
 *
 * The first line to the host is `start`; the host answers with the event `ready`.
 * The end of the host's input means that the main side is gone: the host ends at once.
 */

/** A call without `id` wants no answer; its failure is told as the event `fault`, unless `gone`. */
export type ToHost =
  | { readonly start: StartOptions & { readonly safeAnswers: SafeAnswers } }
  | { readonly id?: number; readonly op: keyof Operations; readonly args: object }
  | { readonly answer: number; readonly value: unknown };

export type FromHost =
  | { readonly re: number; readonly value: unknown }
  | { readonly re: number; readonly error: HostErrorCode; readonly text: string }
  | { readonly event: keyof HostEvents; readonly args: object }
  /** The host stands still until the answer comes or `questionMs` have passed: then the safe answer holds. */
  | { readonly ask: number; readonly question: keyof Questions; readonly args: object };

/** `gone`: nothing has this number; `unsupported`: this computer cannot; `failed`: it was tried. */
export type HostErrorCode = 'gone' | 'unsupported' | 'failed';

export interface StartOptions {
  readonly name: string;
  /** The folder of the program's icon as PNG files, one for each size; every window bears it. */
  readonly icons: string;
  /** By which Windows keeps the program's windows together in its taskbar. */
  readonly taskbarId?: string | undefined;
  /** Switches of the web engine, such as `host-resolver-rules`; fixed for the whole run. */
  readonly switches: Readonly<Record<string, string>>;
  readonly questionMs: number;
}

export interface Bounds {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export interface DisplayFacts {
  readonly id: number;
  readonly label: string;
  readonly bounds: Bounds;
  readonly workArea: Bounds;
  readonly scaleFactor: number;
  readonly primary: boolean;
}

/** All that can be read of a window at once; the main side keeps the last one told. */
export interface WindowState {
  readonly bounds: Bounds;
  readonly visible: boolean;
  readonly minimized: boolean;
  readonly maximized: boolean;
  readonly fullScreen: boolean;
  readonly focused: boolean;
}

export interface Size {
  readonly width: number;
  readonly height: number;
}

export interface WindowFeatures {
  readonly title?: string;
  readonly minimum?: Size;
  /** 0: no limit. */
  readonly maximum?: Size;
  /** A child stays above its parent. */
  readonly parent?: number | null;
  /** False: the window takes no input. */
  readonly enabled?: boolean;
  readonly alwaysOnTop?: boolean;
  /** True: left out of screen captures, where the computer can do that; else fails `unsupported`. */
  readonly hiddenFromCapture?: boolean;
}

export interface WindowMaking extends WindowFeatures {
  readonly window: number;
  /** The page that fills the window. */
  readonly page: number;
  /** Without x and y the window stands in the middle of the primary display. */
  readonly width: number;
  readonly height: number;
  readonly x?: number;
  readonly y?: number;
  readonly frame: boolean;
  readonly resizable: boolean;
  /** What cannot be done with it, though `window.place` still moves it and `window.destroy` ends it. */
  readonly lacks: readonly WindowAbility[];
  readonly skipTaskbar: boolean;
  /** `#RRGGBB`, or `#AARRGGBB` for a window that shows what lies behind it. */
  readonly background: string;
  /** It is shown later, and its page paints already. */
  readonly waits: boolean;
  /** Path of a PNG file. */
  readonly icon?: string;
}

export type WindowAbility = 'minimize' | 'maximize' | 'enter-full-screen' | 'move' | 'close';

export type WindowAction =
  | 'show'
  | 'show-inactive'
  | 'hide'
  | 'focus'
  | 'raise'
  | 'minimize'
  | 'maximize'
  | 'restore'
  | 'enter-full-screen'
  | 'leave-full-screen'
  | 'enter-simple-full-screen'
  | 'leave-simple-full-screen';

/** Text run at the creation of every document of the main frame, before the page's own scripts. */
export interface PageScript {
  /** `page`: among the page's own scripts; `apart`: in a world of its own that the page cannot reach. */
  readonly world: 'page' | 'apart';
  readonly text: string;
}

export interface PageMaking {
  readonly page: number;
  readonly session: number;
  /**
   * Before they run, `%CALL%` and `%SAID%` are replaced by the web channel's numbers of the method
   * `call(text)` and the signal `said(text)` of the object `bridge`, reachable only from the world
   * `apart`. No scripts: no channel.
   */
  readonly scripts: readonly PageScript[];
  /** `window.prompt` called with this text is the question `page.read`; null without scripts. */
  readonly token: string | null;
  readonly background: string;
  /** Nothing plays before the person has done something in the document. */
  readonly mediaNeedsGesture: boolean;
}

/** A size of paper by its name, such as `A4` or `Letter`, or in inches. */
export type PaperSize = string | { readonly width: number; readonly height: number };

export type StorageKind = 'cookies' | 'local' | 'databases' | 'workers' | 'caches';

export interface SystemProxy {
  readonly kind: 'http' | 'socks';
  readonly host: string;
  readonly port: number;
  /** "" when it asks for no login. */
  readonly user: string;
  readonly password: string;
}

export interface CookieFacts {
  readonly name: string;
  readonly value: string;
  readonly domain: string;
  readonly path: string;
  readonly secure: boolean;
  readonly httpOnly: boolean;
  readonly sameSite: 'strict' | 'lax' | 'none';
  /** Milliseconds since the epoch; null: it ends with the session. */
  readonly expires: number | null;
}

export type MenuRole =
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'select-all'
  | 'minimize'
  | 'zoom'
  | 'close'
  | MacMenuRole;

/** What macOS does with the program as a whole. */
export type MacMenuRole = 'about' | 'hide' | 'hide-others' | 'show-all' | 'front';

export interface TrayPicture {
  /** Its shape alone counts: the system gives the colour. */
  readonly template: boolean;
  readonly parts: readonly {
    /** In base64. */
    readonly png: string;
    readonly scaleFactor: number;
    readonly width: number;
    readonly height: number;
  }[];
}

export type MenuItem =
  | { readonly kind: 'separator' }
  /** Done by the host itself on the page or window that has the focus. */
  | { readonly kind: 'role'; readonly role: MenuRole; readonly label: string }
  | {
      readonly kind: 'item';
      readonly item: number;
      readonly label: string;
      readonly enabled: boolean;
      readonly mark?: 'radio' | 'check';
      readonly checked?: boolean;
      /** Such as `Ctrl+Shift+Q`. */
      readonly shortcut?: string;
    }
  | {
      readonly kind: 'menu';
      readonly label: string;
      readonly enabled: boolean;
      readonly items: readonly MenuItem[];
    };

export interface FileFilter {
  readonly name: string;
  /** Without their dot; `*` for all. */
  readonly extensions: readonly string[];
}

/** A program that the computer opens when the person signs in to it. */
export interface LoginItem {
  /** Under which the computer keeps it. */
  readonly name: string;
  readonly program: string;
  /** macOS opens the program without any. */
  readonly args: readonly string[];
}

export interface LoginItemState {
  readonly on: boolean;
  /** The program is opened, but with other arguments. */
  readonly onOtherwise: boolean;
  /** The person still has to allow it in the computer's settings. */
  readonly needsApproval: boolean;
}

type Done = null;

/** Each takes one record and answers one value. */
export interface Operations {
  /** Answered as soon as the host's own loop turns: it lives. */
  ping(args: Record<string, never>): Done;
  /** The number on the application's icon; 0 takes it away. */
  'app.badge'(args: { count: number }): Done;
  /** macOS: its icon jumps until the person comes, or this takes it back. */
  'app.bounce'(args: { on: boolean }): Done;
  /** macOS: shows the program's windows before those of all others. */
  'app.activate'(args: Record<string, never>): Done;
  /** Such as `he`: what the host says by itself, as in file dialogs, is said in this language. */
  'app.language'(args: { language: string }): Done;

  /**
   * `folder`: where it keeps its data; null: in memory only. Its cookies are set before it has any
   * page: Qt leaves them waiting until a first page of the session has begun, be it a passing one.
   */
  'session.create'(args: {
    session: number;
    folder: string | null;
    /** Shown to the proxy that the start's switches name; `greeting` is asked for first of all. */
    login: { readonly greeting: string; readonly user: string; readonly password: string };
  }): Done;
  /** From now on every request of the session is the question `session.request`. */
  'session.watch-requests'(args: { session: number }): Done;
  /** Names the session's browser to sites and pages from now on; null: only asks. Answers what holds. */
  'session.user-agent'(args: { session: number; text: string | null }): string;
  /**
   * Takes away all that its pages have stored, and what was kept of the net. Fails while it has a
   * page. Its cookies go without being told of: they are cleared before.
   */
  'session.clear'(args: { session: number }): Done;
  /** Takes these kinds away while its pages live; `origin` null: of all sites. */
  'session.clear-stored'(args: {
    session: number;
    origin: string | null;
    kinds: readonly StorageKind[];
  }): Done;
  /** What was kept of the net, so that it is asked for anew. */
  'session.clear-cache'(args: { session: number }): Done;
  /** Languages such as `he` or `en-US`; none: no spell checking. */
  'session.spelling'(args: { session: number; languages: readonly string[] }): Done;

  /** What the computer's settings name for the address; null: no proxy. */
  'network.proxy'(args: { url: string }): SystemProxy | null;
  /** As the computer finds them; none for a name that it does not know. */
  'network.addresses'(args: { name: string }): readonly string[];

  'cookies.all'(args: { session: number }): readonly CookieFacts[];
  /** Answered after `cookies.changed` was told for it; `domain` "" ties it to the address's host. */
  'cookies.set'(args: { session: number; url: string; cookie: CookieFacts }): Done;
  /** Answered after `cookies.changed` was told, when there was such a cookie. */
  'cookies.remove'(args: { session: number; url: string; name: string }): Done;
  /** Answered after `cookies.changed` was told for the last of them. */
  'cookies.clear'(args: { session: number }): Done;

  'page.create'(args: PageMaking): Done;
  /** Answered at once; how it went is told by events. No `page.navigate` is asked for the address itself. */
  'page.load'(args: {
    page: number;
    /** Told again by `page.started`. */
    load: number;
    url: string;
    headers: Readonly<Record<string, string>>;
  }): Done;
  'page.go'(args: {
    page: number;
    to: 'back' | 'forward' | 'reload' | 'reload-fresh' | 'stop';
  }): Done;
  /** Emits the signal `said` with the text. */
  'page.say'(args: { page: number; text: string }): Done;
  /** Runs a script among the page's own and answers its value as JSON would carry it. */
  'page.run'(args: { page: number; script: string }): unknown;
  'page.set'(args: {
    page: number;
    zoom?: number;
    muted?: boolean;
    /** False: it runs at full speed also where nobody sees it. True at first. */
    throttled?: boolean;
    /** True: `page.key` is asked from now on. */
    asksKeys?: boolean;
  }): Done;
  'page.focus'(args: { page: number }): Done;
  /** Told as `page.gone`. */
  'page.end-process'(args: { page: number }): Done;
  /** Answers `page.permission`. */
  'page.permit'(args: { page: number; request: number; granted: boolean }): Done;
  /** In base64. `ranges`: such as `1-3,5`, "" for all; `ownSize`: the page's own size goes first. */
  'page.pdf'(args: {
    page: number;
    landscape: boolean;
    backgrounds: boolean;
    scale: number;
    size: PaperSize;
    ranges: string;
    ownSize: boolean;
  }): string;
  /** Answered when the person has, and it is printed. */
  'page.print'(args: {
    page: number;
    /** No dialog: on the named printer, or the computer's usual one. */
    silent: boolean;
    backgrounds: boolean;
    landscape: boolean;
    printer: string | null;
    /** Null: as the printer is set. */
    colour: boolean | null;
    scale: number;
  }): 'printed' | 'cancelled' | 'no-printer' | 'failed';
  /** Each result is told by `page.found`; the same text once more goes on to the next place. */
  'page.find'(args: {
    page: number;
    search: number;
    text: string;
    forward: boolean;
    matchCase: boolean;
  }): Done;
  'page.end-find'(args: { page: number; then: 'clear' | 'keep' | 'activate' }): Done;
  /** As if the person had saved the address from the page: `session.download` follows. */
  'page.download'(args: { page: number; url: string }): Done;
  /** What the page shows now: PNG in base64. */
  'page.picture'(args: { page: number }): string;
  /**
   * Runs the page's before-unload: true when the page lets go. It stays either way.
   * A page that asks to stay is the question `page.leave` first. One that says nothing for long lets
   * go too, unless it must answer.
   */
  'page.ask-to-close'(args: { page: number; mustAnswer: boolean }): boolean;
  /** Asks nobody. */
  'page.destroy'(args: { page: number }): Done;

  /** Made hidden. */
  'window.create'(args: WindowMaking): WindowState;
  'window.do'(args: { window: number; action: WindowAction }): WindowState;
  'window.place'(args: { window: number; bounds: Bounds }): WindowState;
  'window.set'(args: { window: number } & WindowFeatures): WindowState;
  /** The window follows the pointer until its button is let go: frameless windows are moved so. */
  'window.drag'(args: { window: number }): Done;
  /** Draws the person's eye to the window's icon, or stops. */
  'window.flash'(args: { window: number; on: boolean }): Done;
  'window.progress'(args: { window: number; fraction: number }): Done;
  /** Takes the window away with its page and asks nobody; views of it are first taken out. */
  'window.destroy'(args: { window: number }): Done;

  /** `download.ended` follows. */
  'download.cancel'(args: { download: number }): Done;

  /** Puts a page as a view on top of all that the window shows; again: moves it up. It lives on. */
  'view.add'(args: { window: number; page: number }): Done;
  /** The page lives on, unseen. */
  'view.remove'(args: { page: number }): Done;
  /** Within the window; the corner may be negative. */
  'view.place'(args: { page: number; bounds: Bounds }): Done;
  /** A hidden view runs slowly, unless its page is not throttled. */
  'view.show'(args: { page: number; visible: boolean }): Done;

  /** Answered when the person has; -1: closed without a button. */
  'dialog.message'(args: {
    dialog: number;
    window: number | null;
    icon: 'none' | 'info' | 'error' | 'question' | 'warning';
    title: string;
    message: string;
    detail: string;
    buttons: readonly string[];
    defaultButton: number;
    checkbox: { readonly label: string; readonly checked: boolean } | null;
    rightToLeft: boolean;
  }): { readonly button: number; readonly checked: boolean };
  /** `path`: the proposed file. Null: cancelled. */
  'dialog.save'(args: {
    dialog: number;
    window: number | null;
    title: string;
    path: string;
    filters: readonly FileFilter[];
  }): string | null;
  /** One file or one folder. Null: cancelled. */
  'dialog.open'(args: {
    dialog: number;
    window: number | null;
    title: string;
    path: string;
    what: 'file' | 'folder';
    filters: readonly FileFilter[];
  }): string | null;
  /** Closes an open dialog as if cancelled; its own answer follows. */
  'dialog.close'(args: { dialog: number }): Done;

  /** The application's menu: its shortcuts work in every window, and macOS shows it. */
  'menu.application'(args: { items: readonly MenuItem[] }): Done;
  /** What the `about` role shows below the program's name. */
  'menu.about'(args: { version: string }): Done;
  /** At the pointer; answered once it has closed, after `menu.chosen`. */
  'menu.popup'(args: { window: number | null; items: readonly MenuItem[] }): Done;

  /** Seen as soon as the desktop has a place for it, which may come later. */
  'tray.create'(args: { tray: number; picture: TrayPicture; tooltip: string }): Done;
  'tray.set'(args: { tray: number; picture?: TrayPicture; tooltip?: string }): Done;
  'tray.destroy'(args: { tray: number }): Done;
  /** Some desktops show no such icons. */
  'tray.has-place'(args: Record<string, never>): boolean;

  'notification.show'(args: {
    notification: number;
    title: string;
    body: string;
    silent: boolean;
    urgency: 'low' | 'normal' | 'critical';
    /** True: stays until the person answers it. */
    stays: boolean;
    buttons: readonly string[];
    /** What stands in the empty field for an answer, where the desktop has one; null: no field. */
    reply: string | null;
  }): Done;
  'notification.close'(args: { notification: number }): Done;

  'clipboard.read'(args: Record<string, never>): readonly ClipboardText[];
  /** Replaces all; none empties it. */
  'clipboard.write'(args: { items: readonly ClipboardText[] }): Done;

  /** Keeps the computer, or its display too, from going to sleep; null lets it. */
  'presence.keep-awake'(args: { what: 'computer' | 'display' | null }): Done;

  /** Both fail `unsupported` where the computer has no such list. */
  'login-item.read'(args: { item: LoginItem }): LoginItemState;
  'login-item.set'(args: { item: LoginItem; on: boolean }): Done;

  /** Hands an address to the program that the system has for it; false: it could not be handed over. */
  'outside.open'(args: { url: string }): boolean;
  /** False: no program showed it. */
  'outside.show-in-folder'(args: { path: string }): boolean;
}

/** A text under its media type, such as `text/plain` or `text/html`. */
export interface ClipboardText {
  readonly type: string;
  readonly text: string;
}

export interface HostEvents {
  /** The loop turns and operations are welcome. */
  ready: {
    displays: readonly DisplayFacts[];
    notifications: boolean;
  };
  /** Something failed that nobody waited for. */
  fault: { text: string };
  /** macOS: the person came to the program while it showed no window, as by its icon in the Dock. */
  'app.recalled': Record<string, never>;

  /**
   * All that changed in one moment, in order: an overwritten cookie is removed and added in the
   * same list. Told for the main side's own changes too.
   */
  'cookies.changed': {
    session: number;
    changes: readonly { readonly cookie: CookieFacts; readonly removed: boolean }[];
  };

  /** The main frame begins to load another document. `load`: that of `page.load`; null: any other. */
  'page.started': { page: number; url: string; load: number | null };
  /** It shows another address; `inPlace`: within the same document. */
  'page.went': {
    page: number;
    url: string;
    inPlace: boolean;
    canGoBack: boolean;
    canGoForward: boolean;
  };
  'page.finished': { page: number };
  /**
   * -3: cancelled or replaced by another load, told before that one's `page.started`; -20: cancelled
   * by `session.request`; else the engine's code. Each `page.started` ends as this or `page.finished`.
   */
  'page.failed': { page: number; code: number; url: string };
  'page.title': { page: number; title: string };
  'page.audible': { page: number; audible: boolean };
  /** What the scripts of the world `apart` handed to `call`. */
  'page.said': { page: number; text: string };
  'page.console': { page: number; text: string; source: string; line: number };
  'page.found': { page: number; search: number; active: number; matches: number };
  /** Its certificate was not trusted, so the request failed. */
  'page.certificate-refused': { page: number; url: string; text: string };
  /** Its process has not answered for a while, or does again. */
  'page.responsive': { page: number; responsive: boolean };
  /** Wants `page.permit`, now or later. */
  'page.permission': {
    page: number;
    request: number;
    origin: string;
    permission:
      | 'media'
      | 'display-capture'
      | 'clipboard-read'
      | 'notifications'
      | 'geolocation'
      | 'pointer-lock'
      | 'other';
    /** For `media`. */
    media: readonly ('audio' | 'video')[];
  };
  'page.context-menu': {
    page: number;
    x: number;
    y: number;
    selection: string;
    editable: boolean;
    link: string;
  };
  /** The page's process ended: only `page.load` and `page.destroy` still work. */
  'page.gone': { page: number; reason: 'clean-exit' | 'crashed' | 'killed'; code: number };

  'window.changed': { window: number; state: WindowState };
  /** The person wants the window closed; it stays until `window.destroy`. */
  'window.closing': { window: number };

  'menu.chosen': { item: number };
  'tray.pressed': { tray: number; button: 'left' | 'right' };
  'notification.answered': {
    notification: number;
    /** `closed` comes last and always. */
    how: 'pressed' | 'button' | 'replied' | 'closed';
    /** Which one, for `button`. */
    button: number;
    /** What the person wrote, for `replied`. */
    text: string;
  };

  'displays.changed': { displays: readonly DisplayFacts[] };
  /** The last input was so long ago; told at start and at every new input, at most once a second. */
  'presence.input': { idleSeconds: number };
  'presence.power': {
    what:
      | 'suspend'
      | 'resume'
      | 'lock-screen'
      | 'unlock-screen'
      | 'shutdown'
      | 'on-battery'
      | 'on-mains';
  };

  /** `total`: -1 while it is unknown. */
  'download.progress': { download: number; received: number; total: number };
  'download.ended': { download: number; how: 'completed' | 'cancelled' | 'interrupted' };
}

/** Each takes one record and wants one value, at once. */
export interface Questions {
  /** May this request go, and with which headers besides the page's own? Redirected ones come again. */
  'session.request'(args: {
    session: number;
    url: string;
    method: string;
    type: 'main-frame' | 'sub-frame' | 'other';
    /** The origin that started it: `null` for an opaque one, "" for what the main side itself loads. */
    initiator: string;
  }): RequestVerdict;
  /** The engine does not trust the certificate; may the session trust it all the same? */
  'session.certificate'(args: {
    session: number;
    host: string;
    /** The server's own certificate as PEM; "" when there is none. */
    certificate: string;
  }): boolean;
  /** Where shall the file go? Null: nowhere. `download.ended` follows either way. */
  'session.download'(args: {
    session: number;
    download: number;
    page: number | null;
    url: string;
    name: string;
    type: string;
  }): string | null;
  /** May the frame go there? Asked for what pages start and for every redirect, also of `page.load`. */
  'page.navigate'(args: {
    page: number;
    url: string;
    mainFrame: boolean;
    /** The address that redirects there; null: none does. */
    redirectedFrom: string | null;
  }): boolean;
  /** The page's before-unload asks to stay; true: it leaves anyway. */
  'page.leave'(args: { page: number }): boolean;
  /**
   * May the page have this key? Asked only of pages that want it, and only for presses that can be
   * a shortcut: with Ctrl, Alt or Meta, or of a key that writes nothing.
   */
  'page.key'(args: {
    page: number;
    /** Key and code as the page itself would hear them. */
    key: string;
    code: string;
    control: boolean;
    alt: boolean;
    shift: boolean;
    meta: boolean;
    composing: boolean;
  }): boolean;
  /** The page wants a new window: null, or the page, made meanwhile, that becomes it. */
  'page.window'(args: { page: number; url: string }): number | null;
  /** A bridge script reads something and waits; `text` is the prompt's second argument. */
  'page.read'(args: { page: number; origin: string; text: string }): string | null;
}

export type RequestVerdict =
  | { readonly cancel: true }
  /** Asked about once more, under its new address. */
  | { readonly cancel: false; readonly redirect: string }
  | { readonly cancel: false; readonly headers: Readonly<Record<string, string>> };

/** What holds for a question that nobody answers, or not in time. */
export const SAFE_ANSWERS: SafeAnswers = Object.freeze({
  'session.request': Object.freeze({ cancel: true }),
  'session.certificate': false,
  'session.download': null,
  'page.navigate': false,
  'page.leave': false,
  'page.key': true,
  'page.window': null,
  'page.read': null,
});

export type SafeAnswers = { readonly [Q in keyof Questions]: ReturnType<Questions[Q]> };
