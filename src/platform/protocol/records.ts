export interface Bounds {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** What can be done with a page's text. */
export type PageEdit = 'cut' | 'copy' | 'paste' | 'select-all';

/** What the person reads above pages from outside. */
export interface DesktopWords {
  /** A site wants to know who they are. */
  readonly question: string;
  /** It did not take what they have typed. */
  readonly refused: string;
  readonly name: string;
  readonly password: string;
  /** A page asks to stay. */
  readonly stay: string;
  /** The answers; `&` stands before the letter that chooses one. */
  readonly leave: string;
  readonly stayHere: string;
  /** Nothing can be written into a PDF file. */
  readonly noForms: string;
  /** To load a page anew would send a form once more; the answers, likewise. */
  readonly sendsAgain: string;
  readonly sendAgain: string;
  readonly sendNothing: string;
  /** A page has more files come than the person asked for. */
  readonly downloads: string;
  /** Of the kinds that a page wants. */
  readonly files: string;
  /** A page fills the screen. */
  readonly fullScreen: string;
  /** Out of it. */
  readonly back: string;
  /** Above a dialog that has no other title. */
  readonly saveAs: string;
  /** In the dialog for printing, by the words that its own translations lack. */
  readonly 'Double Sided Printing': string;
  readonly Off: string;
  readonly 'Long side binding': string;
  readonly 'Short side binding': string;
  readonly Pages: string;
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
  /** On a Mac, in every desktop space. */
  readonly onAllSpaces?: boolean;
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
}

type WindowAbility = 'minimize' | 'maximize' | 'enter-full-screen' | 'move' | 'close';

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

export type Margins = Readonly<Record<'top' | 'right' | 'bottom' | 'left', number>>;

export type StorageKind = 'cookies' | 'local' | 'databases' | 'workers' | 'caches';

/** Of an answer that may be long: in one line, both sides would stand still over it. */
export interface PartOfBytes {
  /** In base64. */
  readonly data: string;
  /** The number under which `bytes.rest` has the next part; null: this is the last. */
  readonly rest: number | null;
}

/** A display, or with newer engines also a single window. */
export interface ShareableScreen {
  readonly id: string;
  /** As the computer calls it. */
  readonly label: string;
  /** What it shows now, as PNG in base64; "" where there is no picture of it. */
  readonly picture: string;
}

export interface SystemProxy {
  readonly kind: 'http' | 'socks';
  readonly host: string;
  readonly port: number;
  /** "" when it asks for no login. */
  readonly user: string;
  readonly password: string;
}

/** How a browser names itself to sites. What is absent stays as Chromium has it. */
export interface ClientHints {
  readonly brands: readonly { readonly brand: string; readonly version: string }[];
  readonly platform?: string;
  readonly platformVersion?: string;
  readonly architecture?: string;
  readonly bitness?: string;
}

export interface CookieFacts {
  readonly name: string;
  readonly value: string;
  /** With a dot before it when the hosts below it have the cookie too. */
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
type MacMenuRole = 'about' | 'hide' | 'hide-others' | 'show-all' | 'front';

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
  /** Paths with which every start of the program begins, and by which its own entries are known. */
  readonly command: readonly string[];
  /** Plain switches. */
  readonly args: readonly string[];
}

export interface LoginItemState {
  readonly on: boolean;
  /** The program is opened, but with other arguments. */
  readonly onOtherwise: boolean;
  /** The person still has to allow it in the computer's settings. */
  readonly needsApproval: boolean;
}

/** A text under its media type, such as `text/plain` or `text/html`. */
export interface ClipboardText {
  readonly type: string;
  readonly text: string;
}
