import { pathToFileURL } from 'node:url';
import { safely } from '../shared/guarded.ts';
import type { KeyPress } from '../shared/key-press.ts';
import { serialQueue } from '../shared/queues.ts';
import { parseJson } from '../shared/strict-read.ts';
import { bridgeScripts, secretWord, sentTexts } from './bridge/messages.ts';
import { speaker } from './bridge/speaker.ts';
import { DesktopError } from './desktop-error.ts';
import { cancellable, emitter, heard } from './events.ts';
import type { Arguments, Host } from './host.ts';
import type { PageEvents, WantedWindow } from './page-events.ts';
import { LoadError, pageLoads } from './page-loads.ts';
import { type PdfOptions, PrintError, type PrintOptions, USUAL_PDF, USUAL_PRINT } from './paper.ts';
import type { HostEvents } from './protocol/events.ts';
import type { Operations } from './protocol/operations.ts';
import type { Questions } from './protocol/questions.ts';
import type { PartOfBytes } from './protocol/records.ts';
import type { Session, SessionKeeper } from './sessions.ts';

/**
 * The person sees an alert or a confirm above the page itself, if it has no bridge. Any other, and
 * every prompt, answers at once, as if cancelled.
 */
export interface PageOptions {
  readonly session?: Session;
  /** Without one the page stays where `load` has led it. */
  readonly rule?: PageRule;
  /** Path of the bundled script that runs before the page's own; frames inside it have none. */
  readonly bridgeScript?: string;
  /** `#RRGGBB` or `#AARRGGBB`, seen until the page paints. */
  readonly background?: string;
  /** True: nothing plays before the person has done something in the document. */
  readonly mediaNeedsGesture?: boolean;
  /** Makes it the window that this page wanted, which knows it as its own. Of the same session. */
  readonly wantedBy?: WantedWindow;
}

/**
 * Where its main frame may be led by anybody but `load`: a link, a script, a server, the person. Whoever hears
 * `led-elsewhere` may open any other address.
 */
export interface PageRule {
  readonly shows: (url: string) => boolean;
}

const STAYS: PageRule = Object.freeze({ shows: () => false });

type KeyRule = (press: KeyPress) => boolean;

interface LoadOptions {
  readonly headers?: Readonly<Record<string, string>>;
  /** For a new page: the name under which a closed one was kept, whose place it takes. */
  readonly resumes?: string;
  /** What the page had `typed` in an earlier run. */
  readonly typed?: string;
}

/** Questions about a destroyed page are answered; anything else asked of it throws `DESKTOP_GONE`. */
export type Page = ReturnType<typeof openPage>['page'];

export interface PagePorts {
  readonly host: Host;
  readonly sessions: SessionKeeper;
}

/** Addresses that pages can show; any other belongs to another program, and the engine says nothing of it. */
const SHOWN = /^(?:https?|file|data|blob|about|view-source|devtools):/i;
const UNKNOWN_SCHEME = -302;
/** As for every request that its session's rules cancel. */
const BLOCKED = -20;

/** The host tells a bar as %7C, which no other program would know for one. */
export function writtenUrl(told: string): string {
  return SHOWN.test(told) ? told : told.replaceAll('%7C', '|');
}

/** One page, and what the host tells of it. */
export function openPage(
  id: number,
  {
    session,
    rule = STAYS,
    bridgeScript = '',
    background = '#FFFFFF',
    mediaNeedsGesture = false,
  }: PageOptions,
  { host, sessions }: PagePorts,
) {
  const owner = session ?? sessions.sessions.default;
  const events = emitter<PageEvents>();
  const loads = pageLoads();
  const state = {
    destroyed: false,
    crashed: false,
    url: '',
    title: '',
    isError: false,
    canGoBack: false,
    canGoForward: false,
    zoom: 1,
    audible: false,
    muted: false,
  };
  /** Where `load` led it last. */
  let own = '';
  /** Where a redirect would have led the page, had its session's rules let it. */
  let barred: string | null = null;
  let keyRule: KeyRule | null = null;
  let lastSearch = 0;
  /** The engine forgets what it is told to print while it prints the page. */
  const papers = serialQueue();
  const token = bridgeScript === '' ? null : secretWord();
  host.tell('page.create', {
    page: id,
    session: sessions.numberOf(owner),
    scripts: token === null ? [] : bridgeScripts(bridgeScript, token),
    token,
    background,
    mediaNeedsGesture,
  });

  function requireAlive() {
    if (state.destroyed) throw new DesktopError('DESKTOP_GONE');
  }
  function ask<Op extends PageOperation>(op: Op, args: Omit<Arguments<Op>, 'page'>) {
    requireAlive();
    return host.call(op, { page: id, ...args } as Arguments<Op>);
  }
  function order<Op extends PageOperation>(op: Op, args: Omit<Arguments<Op>, 'page'>) {
    requireAlive();
    host.tell(op, { page: id, ...args } as Arguments<Op>);
  }

  const say = speaker({
    say: text => host.tell('page.say', { page: id, text }),
    async heard() {
      await host.call('ping', {});
      requireAlive();
    },
  });
  const go = (to: Arguments<'page.go'>['to']) => order('page.go', { to });

  async function load(url: string, { headers = {}, ...kept }: LoadOptions = {}) {
    requireAlive();
    if (!SHOWN.test(url) && !sessions.answers(owner, url)) throw new LoadError(UNKNOWN_SCHEME, url);
    own = url;
    await loads.ask(url, load => order('page.load', { load, url, headers, ...kept }));
  }

  const page = Object.freeze({
    ...heard(events),
    /** Never used again in a run. */
    id,
    session: owner,
    /** The page has this bridge script; "" without one. */
    bridgeScript,
    isDestroyed: () => state.destroyed,
    isCrashed: () => state.crashed,
    isLoading: () => loads.isLoading(),
    /** "" before the first load. */
    url: () => state.url,
    title: () => state.title,
    /** Its server answered with an error such as 404, with a page or without. */
    isError: () => state.isError,
    /** Resolves when the page has loaded; rejects with a `LoadError`. */
    load,
    loadFile(path: string, { query = {} }: { query?: Readonly<Record<string, string>> } = {}) {
      const url = pathToFileURL(path);
      for (const [name, value] of Object.entries(query)) url.searchParams.set(name, value);
      return load(url.href);
    },
    reload: ({ ignoringCache = false }: { ignoringCache?: boolean } = {}) =>
      go(ignoringCache ? 'reload-fresh' : 'reload'),
    stop: () => go('stop'),
    canGoBack: () => state.canGoBack,
    canGoForward: () => state.canGoForward,
    back: () => go('back'),
    forward: () => go('forward'),
    /** Heard by the bridge script, in the order sent. Many bytes are read while they go. */
    send(channel: string, ...values: readonly unknown[]) {
      requireAlive();
      say(sentTexts(channel, values));
    },
    /** `pressed`: where the person has just pressed its window, they meant this page. */
    focus: ({ pressed = false } = {}) => order('page.focus', { pressed }),
    /**
     * Gives a view the keyboard focus, unless the user has clicked or pressed a key in the page
     * around it since `lastInput`. Returns the time of the last such input then, otherwise null.
     */
    focusUnlessUsed: async (lastInput: number, { pressed = false } = {}) =>
      ask('page.focus-unless-used', { pressed, lastInput }),
    /** Puts this word in the place of the misspelled one on which the last menu was asked for. */
    correct: (word: string) => order('page.correct', { word }),
    zoom: () => state.zoom,
    setZoom(zoom: number) {
      order('page.set', { zoom });
      state.zoom = zoom;
    },
    isAudible: () => state.audible,
    isMuted: () => state.muted,
    setMuted(muted: boolean) {
      order('page.set', { muted });
      state.muted = muted;
    },
    /** False: the page runs at full speed, and believes itself seen, also where nobody sees it. */
    setBackgroundThrottling: (throttled: boolean) => order('page.set', { throttled }),
    /** For one that hangs: nothing that it is asked would reach it. `process-gone` follows. */
    endProcess: () => order('page.end-process', {}),
    /** Runs a script among the page's own. */
    async run(script: string) {
      await ask('page.run', { script: `${script}\n;''` });
    },
    /**
     * What an expression comes to among the page's own scripts, as JSON carries it; null where it fails. They
     * may have changed whatever it uses, but not what stands in the document, if it is read `apart`.
     */
    async value(expression: string, { apart = false }: { readonly apart?: boolean } = {}) {
      const text = await ask('page.run', { script: `JSON.stringify((${expression}\n))`, apart });
      return parseJson(text ?? '') ?? null;
    },
    /**
     * False: the page or a listener of `unload-refused` wants it to stay. It stays either way. One that says
     * nothing for long lets go, or, if it must answer, is waited for without an end.
     */
    async askToClose({ mustAnswer = false }: { readonly mustAnswer?: boolean } = {}) {
      // A page that has nothing to say any more cannot hold its window.
      return state.crashed || ask('page.ask-to-close', { mustAnswer }).catch(() => true);
    },
    /**
     * Whether it may be closed, as the person says above a page that would lose something: they should see
     * it. It goes on as it was either way. `unattended`: such a page stays, and nobody is asked.
     */
    askToLeave: async ({ unattended = false }: { readonly unattended?: boolean } = {}) =>
      state.url === '' ||
      state.crashed ||
      ask('page.ask-to-leave', { unattended }).catch(() => true),
    /** Just before it ends: what was typed or ticked last of all comes back with it too. */
    noteFields: () => order('page.note-fields', {}),
    /**
     * For `load` in a later run, by the name under which the page may be kept. Empty: nothing; null: it cannot
     * say it just now.
     */
    typed: (name: string) => ask('page.typed', { name }).catch(() => null),
    /**
     * Whether the page may have a key, asked before it hears it; never for plain writing. Null: it has them
     * all.
     */
    setKeyRule(rule: KeyRule | null) {
      order('page.set', { asksKeys: rule !== null });
      keyRule = rule;
    },
    /** Answers the number under which `found` tells the results; the same text again goes on. */
    find(text: string, { forward = true, matchCase = false } = {}) {
      lastSearch += 1;
      order('page.find', { search: lastSearch, text, forward, matchCase });
      return lastSearch;
    },
    endFind: (then: 'clear' | 'keep' | 'activate') => order('page.end-find', { then }),
    /** As if the person had saved the address from the page. */
    download: (url: string) => order('page.download', { url }),
    printToPdf: async (options: PdfOptions = {}) =>
      allBytes(host, await papers.run(() => ask('page.pdf', { ...USUAL_PDF, ...options }))),
    /** Rejects with a `PrintError`, also when the person cancels. */
    async print(options: PrintOptions = {}) {
      const outcome = await papers.run(() => ask('page.print', { ...USUAL_PRINT, ...options }));
      if (outcome !== 'printed') throw new PrintError(outcome);
    },
    /** What it shows now, as a file. A JPEG is made at once, a PNG is exact. */
    capture: async (format: 'PNG' | 'JPEG' = 'PNG') =>
      allBytes(host, await ask('page.picture', { format })),
    /**
     * Lets the person drag a file out of the page, shown as this picture, while they hold the button. Ends
     * with the drop, and answers whether another program took it.
     */
    drag: async (file: string, picture: string) => ask('page.drag', { file, picture }),
  });

  return Object.freeze({
    page,
    events,
    say,
    started({ url, load }: HostEvents['page.started']) {
      state.crashed = false;
      loads.started(load);
      events.tell('did-start-navigation', url);
    },
    loadEnded: loads.ended,
    went({ url, inPlace, canGoBack, canGoForward }: HostEvents['page.went']) {
      Object.assign(state, { url, canGoBack, canGoForward });
      events.tell(inPlace ? 'did-navigate-in-page' : 'did-navigate', url);
      // The engine asks nobody about an empty page.
      const isAstray = url.startsWith('about:') && !inPlace && !loads.areAsked();
      if (isAstray && own !== '' && !rule.shows(url)) load(own).catch(() => {});
    },
    finished(isError = false) {
      state.isError = isError;
      loads.finished();
      events.tell('did-finish-load');
    },
    failed(reason: LoadError) {
      // The engine calls it a load that nobody wanted any more.
      const error = barred === null ? reason : new LoadError(BLOCKED, barred);
      barred = null;
      loads.failed(error);
      events.tell('did-fail-load', error);
    },
    crashed(reason: HostEvents['page.gone']['reason'], code: number) {
      state.crashed = true;
      loads.end();
      events.tell('process-gone', reason, code);
    },
    titled(title: string) {
      state.title = title;
      events.tell('title-changed', title);
    },
    sounds(audible: boolean) {
      state.audible = audible;
      events.tell('audible-changed', audible);
    },
    mayHaveKey: (press: KeyPress) => safely(() => keyRule?.(press) ?? true, true),
    mayGo({
      url: told,
      mainFrame,
      redirectedFrom,
      byLink = false,
      byPerson = false,
    }: Parameters<Questions['page.navigate']>[0]) {
      const url = writtenUrl(told);
      const isShown = SHOWN.test(url);
      const event = cancellable({ url, isMainFrame: mainFrame, byLink, byPerson });
      if (redirectedFrom !== null) {
        const type = mainFrame ? 'main-frame' : 'sub-frame';
        const verdict =
          !isShown || sessions.rulesOf(owner).judgeRedirect(redirectedFrom, url, type);
        if (verdict === false && mainFrame) barred = url;
        // The engine cannot lead a redirect elsewhere, but the page can begin anew.
        if (typeof verdict === 'object' && mainFrame) load(verdict.redirect).catch(() => {});
        if (verdict !== true) return false;
        events.tell('will-redirect', event);
      } else {
        if (mainFrame) events.tell('will-navigate', event);
        events.tell('will-frame-navigate', event);
      }
      if (event.defaultPrevented) return false;
      if (mainFrame && !rule.shows(url)) {
        const isRedirect = redirectedFrom !== null;
        events.tell('led-elsewhere', { url, isRedirect });
        return false;
      }
      return isShown;
    },
    ended() {
      state.destroyed = true;
      state.audible = false;
      loads.end();
      events.tell('destroyed');
    },
  });
}

type PageOperation = {
  [Op in keyof Operations]: Arguments<Op> extends { readonly page: number } ? Op : never;
}[keyof Operations];

/** Fetches part by part what the host answered: all else goes on in between. */
async function allBytes(host: Pick<Host, 'call'>, first: PartOfBytes): Promise<Uint8Array> {
  const parts = [Buffer.from(first.data, 'base64')];
  for (let { rest } = first; rest !== null; ) {
    const part = await host.call('bytes.rest', { rest });
    parts.push(Buffer.from(part.data, 'base64'));
    rest = part.rest;
  }
  return Buffer.concat(parts);
}
