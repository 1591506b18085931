import type {
  Bounds,
  ClientHints,
  ClipboardText,
  CookieFacts,
  DesktopWords,
  FileFilter,
  LoginItem,
  LoginItemState,
  Margins,
  MenuItem,
  PageMaking,
  PaperSize,
  PartOfBytes,
  ShareableScreen,
  StorageKind,
  SystemProxy,
  TrayPicture,
  WindowAction,
  WindowFeatures,
  WindowMaking,
  WindowState,
} from './records.ts';

type Done = null;

/** Each takes one record and answers one value. */
export interface Operations {
  /** Answered as soon as the host's own loop turns: it lives. */
  ping(args: Record<string, never>): Done;
  /** macOS: the number on the program's icon; 0 takes it away. */
  'app.badge'(args: { count: number }): Done;
  /** macOS: its icon jumps until the person comes, or this takes it back. */
  'app.bounce'(args: { on: boolean }): Done;
  /** macOS: shows the program's windows before those of all others. */
  'app.activate'(args: Record<string, never>): Done;
  /** Such as `he`: what the host says by itself, as in file dialogs, is said in this language. */
  'app.language'(args: { language: string; words: DesktopWords }): Done;
  /** In which size the host writes by itself, as in dialogs and menus; 1: the computer's own. */
  'app.letters'(args: { size: number }): Done;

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
  /** Changes the client hints of the session's requests and pages, if Qt can do that. */
  'session.client-hints'(args: { session: number; hints: ClientHints }): Done;
  /**
   * Takes away all that its pages have stored, and what was kept of the net. Fails while it has a
   * page. Its cookies go without being told of: they are cleared before. True: a page that was
   * destroyed still hangs, and nothing was taken away.
   */
  'session.clear'(args: { session: number }): boolean;
  /** Takes these kinds away while its pages live; `origin` null: of all sites. */
  'session.clear-stored'(args: {
    session: number;
    origin: string | null;
    kinds: readonly StorageKind[];
  }): Done;
  /** What was kept of the net, so that it is asked for anew. */
  'session.clear-cache'(args: { session: number }): Done;
  /** Ends the processes of its pages that are gone, where the system tells them apart. */
  'session.end-workers'(args: { session: number }): Done;
  /** Languages such as `he` or `en-US`; none: no spell checking. */
  'session.spelling'(args: { session: number; languages: readonly string[] }): Done;

  /**
   * From now on the session's pages can be shown the screen, or no longer. At first none can: who
   * wants it is told by `page.permission`, and refused whatever the answer.
   */
  'session.share-screens'(args: { session: number; on: boolean }): Done;

  /** From now on the session's pages can ask for addresses of this private scheme, or no longer. */
  'session.scheme'(args: { session: number; scheme: string; on: boolean }): Done;

  /** Adds to the body of the answer that is being prepared: in base64. */
  'scheme.add'(args: { request: number; data: string }): Done;
  /** The whole body is there; `type`: such as `text/html; charset=utf-8`. */
  'scheme.answer'(args: { request: number; type: string }): Done;
  'scheme.redirect'(args: { request: number; url: string }): Done;
  /** As if there were nothing. */
  'scheme.refuse'(args: { request: number }): Done;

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
    /** If it has led there, the history kept under this name is taken up, with what was typed. */
    resumes?: string;
    /** What `page.typed` answered in an earlier run, unless this one has kept the page itself. */
    typed?: string;
  }): Done;
  'page.go'(args: {
    page: number;
    to: 'back' | 'forward' | 'reload' | 'reload-fresh' | 'stop';
  }): Done;
  /** Emits the signal `said` with the text. */
  'page.say'(args: { page: number; text: string }): Done;
  /** Answers the text that it comes to: not every Qt binding brings more than that from a page. */
  'page.run'(args: { page: number; script: string; apart?: boolean }): string | null;
  'page.set'(args: {
    page: number;
    zoom?: number;
    muted?: boolean;
    /** False: it runs at full speed also where nobody sees it. True at first. */
    throttled?: boolean;
    /** True: `page.key` is asked from now on. */
    asksKeys?: boolean;
  }): Done;
  /** Puts this word in the place of the misspelled one on which the last menu was asked for. */
  'page.correct'(args: { page: number; word: string }): Done;
  'page.focus'(args: { page: number; pressed: boolean }): Done;
  /**
   * Gives a view the keyboard focus, unless the user has clicked or pressed a key in the page
   * around it since `lastInput`. Returns the time of the last such input then, otherwise null.
   */
  'page.focus-unless-used'(args: {
    page: number;
    pressed: boolean;
    lastInput: number;
  }): number | null;
  /** Told as `page.gone`. */
  'page.end-process'(args: { page: number }): Done;
  /** Answers `page.permission`. */
  'page.permit'(args: { page: number; request: number; granted: boolean }): Done;
  /** What `page.wants-screen` could have, each with a picture of now that fits the size. */
  'page.shareable'(args: {
    page: number;
    request: number;
    width: number;
    height: number;
  }): readonly ShareableScreen[];
  /**
   * Answers `page.wants-screen`: the page sees what has this id, as long as it is still there, or
   * null. `sound`: it hears the computer too.
   */
  'page.share-screen'(args: {
    page: number;
    request: number;
    screen: string | null;
    sound: boolean;
  }): Done;
  'page.pdf'(args: {
    page: number;
    landscape: boolean;
    backgrounds: boolean;
    scale: number;
    size: PaperSize;
    /** Such as `1-3,5`; all when empty. */
    ranges: string;
    /** The size that the page itself asks for goes first. */
    ownSize: boolean;
    /** In inches. */
    margins: Margins;
  }): PartOfBytes;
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
  /** What the page shows now. A JPEG is made at once, a PNG is exact. */
  'page.picture'(args: { page: number; format: 'PNG' | 'JPEG' }): PartOfBytes;
  /** The next part of an answer, under the number that came with the one before. */
  'bytes.rest'(args: { rest: number }): PartOfBytes;
  /**
   * The person, who holds a button down, drags the file out, shown as this picture. Answered at the
   * drop: false when no program took it, or no button was held.
   */
  'page.drag'(args: { page: number; file: string; picture: string }): boolean;
  /**
   * Runs the page's before-unload: true when the page lets go. It stays either way.
   * A page that asks to stay is the question `page.leave` first. One that says nothing for long lets
   * go too, unless it must answer.
   */
  'page.ask-to-close'(args: { page: number; mustAnswer: boolean }): boolean;
  /**
   * False: the page would stay, and the person too, who is asked above it unless this is `unattended`.
   * It goes on as it was either way. One that says nothing for long lets go.
   */
  'page.ask-to-leave'(args: { page: number; unattended: boolean }): boolean;
  /** Before its history is kept. */
  'page.note-fields'(args: { page: number }): Done;
  /**
   * In a form of the engine's own; `name`: under which it may have been kept before. Empty: nothing was; null:
   * it cannot say it just now.
   */
  'page.typed'(args: { page: number; name: string }): string | null;
  /** Asks nobody. `keptAs`: its history is kept for a while, under that name. */
  'page.destroy'(args: { page: number; keptAs?: string }): Done;

  /** Made hidden. */
  'window.create'(args: WindowMaking): WindowState;
  'window.do'(args: { window: number; action: WindowAction }): WindowState;
  /** Answered once every window that was told to go has left the screen. */
  'window.settle'(args: Record<string, never>): Done;
  /** What a curtain kept, for the window that the person has before them now. */
  'window.type'(args: { keys: string }): Done;
  'window.place'(args: { window: number; bounds: Bounds }): WindowState;
  'window.set'(args: { window: number } & WindowFeatures): WindowState;
  /** The window follows the pointer until its button is let go: frameless windows are moved so. */
  'window.drag'(args: { window: number }): Done;
  /** Draws the person's eye to the window's icon, or stops. */
  'window.flash'(args: { window: number; on: boolean }): Done;
  'window.progress'(args: { window: number; fraction: number }): Done;
  /** Windows: a small picture on its button in the taskbar, in base64; null takes it away. */
  'window.overlay'(args: { window: number; png: string | null; description: string }): Done;
  /** Takes the window away with its page and asks nobody; views of it are first taken out. */
  'window.destroy'(args: { window: number }): Done;

  /** `download.ended` follows, also for one that broke off: what had come of it goes. */
  'download.cancel'(args: { download: number }): Done;
  /** One that broke off. Its progress and its end are told anew. */
  'download.go-on'(args: { download: number }): Done;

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
    /** Its label. */
    checkbox: string | null;
    rightToLeft: boolean;
  }): { readonly button: number; readonly checked: boolean };
  /**
   * `path`: the proposed file. `replaces` false: nobody is asked about a file that is there. Null:
   * cancelled.
   */
  'dialog.save'(args: {
    dialog: number;
    window: number | null;
    title: string;
    path: string;
    filters: readonly FileFilter[];
    replaces: boolean;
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
  /** What was marked in a window of the program, which the mouse's wheel pastes on Linux. */
  'clipboard.forget-marked'(args: Record<string, never>): Done;

  /** Keeps the computer, or its display too, from going to sleep; null lets it. */
  'presence.keep-awake'(args: { what: 'computer' | 'display' | null }): Done;

  /** These two fail `unsupported` where the system leaves it to the program. */
  'device.access'(args: {
    kind: 'microphone' | 'camera' | 'screen';
  }): 'granted' | 'denied' | 'restricted' | 'not-determined';
  /** Answered once the person has said whether the program may. */
  'device.ask'(args: { kind: 'microphone' | 'camera' | 'screen' }): boolean;

  /** Both fail `unsupported` where the computer has no such list. */
  'login-item.read'(args: { item: LoginItem }): LoginItemState;
  'login-item.set'(args: { item: LoginItem; on: boolean }): Done;

  /** Hands an address to the program that the system has for it; false: it could not be handed over. */
  'outside.open'(args: { url: string }): boolean;
  /** False: no program showed it. */
  'outside.show-in-folder'(args: { path: string }): boolean;
}
