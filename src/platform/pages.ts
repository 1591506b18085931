/*
 * Keeps the register of living pages and joins each to the host by its number. What the host tells
 * goes through `on` to the control that `openPage` made, which updates its state and tells its
 * listeners; the host's questions are answered from the same map. A page enters the map in
 * `create` and leaves it in `ended`, whether it was destroyed here or taken away by the host.
 * Requests for a screen or a permission are settled by the session keeper and answered later, if
 * the page still lives.
 */
import type { Texts } from './bridge/parcels.ts';
import { cancellable, emitter, heard } from './events.ts';
import { openPage, type Page, type PageOptions, type PagePorts, writtenUrl } from './page.ts';
import type { WantedWindow } from './page-events.ts';
import { LoadError } from './page-loads.ts';
import type { HostEvents } from './protocol/events.ts';
import type { ScreenRequest } from './screen-sharing.ts';

export type { Page, PageOptions, PageRule } from './page.ts';
export type {
  ContextMenuRequest,
  FoundInPage,
  NavigationEvent,
  PageEvents,
  WantedWindow,
} from './page-events.ts';
export type { LoadError } from './page-loads.ts';
export type { PdfOptions, PrintOptions } from './paper.ts';
export type { Margins, PaperSize } from './protocol/records.ts';

export interface DestroyOptions {
  /** A later page may take its place, with what was typed here: see `resumes`. */
  readonly keptAs?: string;
}

/** What the rest of the layer does with pages, beside what everybody may. */
export type PageKeeper = ReturnType<typeof createPages>;

type Control = ReturnType<typeof openPage>;
/**
 * Events whose arguments carry a page number; the others become `never` and fall out of the union,
 * so `on` can read `args.page` of whatever it is given.
 */
type PageEventName = {
  [Name in keyof HostEvents]: HostEvents[Name] extends { page: number } ? Name : never;
}[keyof HostEvents];

export function createPages(ports: PagePorts) {
  const { host, sessions } = ports;
  const controls = new Map<number, Control>();
  const announcements = emitter<{ created: readonly [page: Page] }>();
  /** The page that each wanted window became. */
  const became = new WeakMap<WantedWindow, number>();
  let lastId = 0;

  /** What the host tells of a page that is already gone on this side is of no use to anybody. */
  const on = <Name extends PageEventName>(
    name: Name,
    hear: (control: Control, args: HostEvents[Name]) => void,
  ) =>
    host.on(name, args => {
      const control = controls.get(args.page);
      if (control !== undefined) hear(control, args);
    });

  on('page.started', ({ started }, args) => started(args));
  on('page.load-ended', ({ loadEnded }, { load, isThere }) => loadEnded(load, isThere));
  on('page.went', ({ went }, args) => went(args));
  on('page.finished', ({ finished }, { isError }) => finished(isError));
  // An empty `word` gives way to the general message of `LoadError`, which names the code.
  on('page.failed', ({ failed }, { code, url, word, byPerson }) =>
    failed(new LoadError(code, url, word, byPerson)),
  );
  on('page.gone', ({ crashed }, { reason, code }) => crashed(reason, code));
  on('page.title', ({ titled }, { title }) => titled(title));
  on('page.audible', ({ sounds }, { audible }) => sounds(audible));
  on('page.console', ({ events }, at) => events.tell('console', at.text, at.source, at.line));
  on('page.found', ({ events }, { page: _, ...result }) => events.tell('found', result));
  on('page.certificate-refused', ({ events }, { url, text }) =>
    events.tell('certificate-refused', url, text),
  );
  on('page.responsive', ({ events }, { responsive }) =>
    events.tell(responsive ? 'responsive' : 'unresponsive'),
  );
  on('page.wants-screen', ({ page }, { request, origin, gesture, sound }) => {
    const asked: ScreenRequest = {
      ...{ page, requestingUrl: origin, userGesture: gesture, wantsSound: sound },
      screens: async picture => host.call('page.shareable', { page: page.id, request, ...picture }),
    };
    // The choice is made asynchronously, so the page may be destroyed before it comes: then the
    // host is told nothing.
    void sessions.screenFor(asked).then(shared => {
      if (page.isDestroyed()) return;
      // Nothing shared becomes screen null and sound false. Sound needs both the page's wish and a
      // grant of exactly true.
      const answer = { screen: shared?.screen.id ?? null, sound: sound && shared?.sound === true };
      host.tell('page.share-screen', { page: page.id, request, ...answer });
    });
  });
  on('page.context-menu', ({ events }, { x, y, suggestions, edits, ...at }) =>
    events.tell('context-menu', {
      ...{ x, y, suggestions, edits },
      selectionText: at.selection,
      isEditable: at.editable,
      linkUrl: at.link,
    }),
  );
  on('page.focused', ({ events }) => events.tell('focused'));
  on('page.wants-print', ({ events }) => events.tell('wants-print'));
  on('page.unused-key', ({ events }, { page: _, ...press }) => events.tell('unused-key', press));
  on('page.permission', ({ page }, { request, origin, permission, media, byPerson }) => {
    const asked = { page, permission, requestingUrl: origin, mediaTypes: media, byPerson };
    void sessions.permits(asked).then(granted => {
      if (!page.isDestroyed()) host.tell('page.permit', { page: page.id, request, granted });
    });
  });

  host.answer('page.navigate', args => controls.get(args.page)?.mayGo(args) ?? false);
  // Without a control the key passes, as it does for a page that has no key rule.
  host.answer('page.key', ({ page, ...press }) => controls.get(page)?.mayHaveKey(press) ?? true);
  host.answer('page.window', ({ page, url, byPerson = false, behind: isBehind = false }) => {
    const wanted: WantedWindow = Object.freeze({ url: writtenUrl(url), byPerson, isBehind });
    // A listener takes the window by calling `create` with this same object as `wantedBy` before
    // `tell` returns. `became` is read right after and goes by identity, so a copy of the object
    // or a page made later leaves the answer null.
    controls.get(page)?.events.tell('wanted-window', wanted);
    return became.get(wanted) ?? null;
  });
  host.answer('page.leave', ({ page }) => {
    const control = controls.get(page);
    if (control === undefined) return true;
    const event = cancellable();
    control.events.tell('unload-refused', event);
    // True lets the page go. Preventing the default here overrules the page's refusal; if no
    // listener does so, the answer is false and the page stays.
    return event.defaultPrevented;
  });

  function ended(page: Page) {
    const control = controls.get(page.id);
    if (control === undefined) return;
    // Out of the map first: listeners of `destroyed` no longer find the page by its number, and a
    // `destroy` called from one of them returns at once. A second call for the same page stops
    // above, so its end is told once.
    controls.delete(page.id);
    control.ended();
  }

  return Object.freeze({
    pages: Object.freeze({
      ...heard(announcements),
      /** Of windows and of embedded views. */
      all: () => [...controls.values()].map(({ page }) => page),
    }),
    create(options: PageOptions = {}) {
      // Counts up and is never reset, so a late message for a closed page cannot reach a newer
      // one: after 1 and 2 are closed, the next is 3.
      lastId += 1;
      const control = openPage(lastId, options, ports);
      // Registered before the announcement, so that a listener of `created` can already find the
      // page by its number.
      controls.set(control.page.id, control);
      if (options.wantedBy) became.set(options.wantedBy, control.page.id);
      announcements.tell('created', control.page);
      return control.page;
    },
    /** Null once it is destroyed. */
    byId: (id: number) => controls.get(id)?.page ?? null,
    /** To its bridge, in one row with what is sent to it; nothing once it is destroyed. */
    say: (page: Page, texts: Texts) => controls.get(page.id)?.say(texts),
    /** Asks nobody. */
    destroy(page: Page, options: DestroyOptions = {}) {
      if (!controls.has(page.id)) return;
      // The order goes out before `ended` tells the listeners, and carries `keptAs` if there is
      // one.
      host.tell('page.destroy', { page: page.id, ...options });
      ended(page);
    },
    /** The host has taken the page away already. */
    ended,
  });
}
