import type { KeyPress } from '../../shared/key-press.ts';
import type { CookieFacts, DisplayFacts, PageEdit, WindowState } from './records.ts';

export interface HostEvents {
  /** The loop turns and operations are welcome. */
  ready: {
    /** What the host shows windows by. */
    binding: 'PySide6' | 'PyQt6';
    displays: readonly DisplayFacts[];
    notifications: boolean;
    accent: string;
    /** The person's own; "" where there is none. */
    folders: { documents: string; downloads: string };
  };
  /** Something failed that nobody waited for. */
  fault: { text: string };
  /** The system gives pages no user namespace, and so their engine but half its sandbox. */
  'pages.half-walled': Record<string, never>;
  /**
   * The system's settings name only proxies of kinds that can't be used, so `network.proxy` fails.
   * Sent once in each run.
   */
  'network.no-usable-proxy': Record<string, never>;
  /** macOS: the person came to the program while it showed no window, as by its icon in the Dock. */
  'app.recalled': Record<string, never>;
  /** macOS: the person asked for it in the Dock or the system's own menu, or their session ends. */
  'app.wants-quit': Record<string, never>;

  /**
   * All that changed in one moment, in order: an overwritten cookie is removed and added in the
   * same list. Told for the main side's own changes too.
   */
  'cookies.changed': {
    session: number;
    changes: readonly { readonly cookie: CookieFacts; readonly removed: boolean }[];
  };

  /**
   * A page of the session wants something of a private scheme, and waits for `scheme.answer`,
   * `scheme.redirect` or `scheme.refuse`. Once it does not any more, these fail as `gone`.
   */
  'scheme.asked': { session: number; request: number; url: string; method: string };

  /** The main frame begins to load another document. `load`: that of `page.load`; null: any other. */
  'page.started': { page: number; url: string; load: number | null };
  /**
   * The load of `page.load` begins no other document. `isThere`: it leads to a place in the same one,
   * and `page.went` follows; else it was stopped, or the page wants to stay and the person is asked.
   */
  'page.load-ended': { page: number; load: number; isThere: boolean };
  /** It shows another address; `inPlace`: within the same document. */
  'page.went': {
    page: number;
    url: string;
    inPlace: boolean;
    canGoBack: boolean;
    canGoForward: boolean;
  };
  /** `isError`: its server answered with an error such as 404, with a page or without. */
  'page.finished': { page: number; isError?: boolean };
  /**
   * -3: cancelled or replaced by another load, told before that one's `page.started`; -20: cancelled
   * by `session.request`; else the engine's code, with its own word for it. Each `page.started` ends as
   * this or `page.finished`.
   */
  'page.failed': { page: number; code: number; word?: string; url: string; byPerson?: boolean };
  'page.title': { page: number; title: string };
  'page.audible': { page: number; audible: boolean };
  /** What the scripts of the world `apart` handed to `call`. */
  'page.said': { page: number; text: string };
  'page.console': { page: number; text: string; source: string; line: number };
  /** `active`: from 1; 0 when there is none. */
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
      | 'clipboard-read'
      | 'notifications'
      | 'geolocation'
      | 'pointer-lock'
      | 'display-capture'
      | 'other';
    /** For `media`. */
    media: readonly ('audio' | 'video')[];
    /** The person did something in the document a moment ago. */
    byPerson?: boolean;
  };
  /**
   * Wants `page.share-screen`, now or later; a newer wish of the page ends an older one. `gesture`:
   * the person did something in the document a moment ago. `sound`: it wants to hear the computer too.
   */
  'page.wants-screen': {
    page: number;
    request: number;
    origin: string;
    gesture: boolean;
    sound: boolean;
  };
  'page.context-menu': {
    page: number;
    x: number;
    y: number;
    selection: string;
    editable: boolean;
    /** What would do something there now. */
    edits: readonly PageEdit[];
    link: string;
    /** For a word that is misspelled there. */
    suggestions: readonly string[];
  };
  /** Told of pages that ask for keys: what is typed from now on is for this one. */
  'page.focused': { page: number };
  /** By a `print()` of its own; the engine does nothing about it. */
  'page.wants-print': { page: number };
  /** A view's page left this press alone, which can be a shortcut. */
  'page.unused-key': { page: number } & KeyPress;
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

  /** Eight hexadecimal digits, the alpha last; "" where the system has no such colour. */
  'accent.changed': { colour: string };
  'displays.changed': { displays: readonly DisplayFacts[] };
  /** The last input was so long ago; told at start and at every new input, at most once a second. */
  'presence.input': { idleSeconds: number };
  'presence.power': {
    what:
      | 'suspend'
      | 'resume'
      /** May come more than once for one lock. */
      | 'lock-screen'
      | 'unlock-screen'
      /** The person's session ends: log-out, restart or shutdown. */
      | 'shutdown'
      | 'on-battery'
      | 'on-mains';
  };

  /** `total`: -1 while it is unknown. */
  'download.progress': { download: number; received: number; total: number };
  /** `interrupted`: what has come of it stays until `download.cancel` or `download.go-on`. */
  'download.ended': { download: number; how: 'completed' | 'cancelled' | 'interrupted' };
}
