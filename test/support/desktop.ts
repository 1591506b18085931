/*
 * Runs the real desktop layer against a window host that lives in the test's own process. What the
 * desktop asks goes through `run`, which copies it as JSON, logs it and answers with a test's
 * reply, else with a small imitation of windows and pages, whose events go back through `fire`. A
 * page's bridge speaks in the other direction: its messages are cut into pieces and fired as
 * `page.said`, and answers return as `page.say`, where they are joined and matched to the waiting
 * request. The logs, listeners and window states belong to one `testDesktop` call, so tests don't
 * share them.
 */
import { type Frame, mainBase64 } from '../../src/platform/bridge/messages.ts';
import { parcel, unpacker } from '../../src/platform/bridge/parcels.ts';
import { inPieces, joinPieces } from '../../src/platform/bridge/pieces.ts';
import { createDesktop, type Desktop } from '../../src/platform/desktop.ts';
import type { Answer, Arguments, Host, HostLoss } from '../../src/platform/host.ts';
import type { KeyStore } from '../../src/platform/key-store.ts';
import type { Page, PageRule } from '../../src/platform/pages.ts';
import type { HostEvents } from '../../src/platform/protocol/events.ts';
import type { Operations } from '../../src/platform/protocol/operations.ts';
import type { StartOptions } from '../../src/platform/protocol/protocol.ts';
import type { Questions } from '../../src/platform/protocol/questions.ts';
import type { WindowState } from '../../src/platform/protocol/records.ts';
import type { Clock } from '../../src/shared/timers.ts';
import { memoryKeyStore } from './memory-key-store.ts';
import { SHIPPED } from './shipped.ts';
import { temporaryFolder } from './temporary-folder.ts';

/** For pages that go where they like, as none of the program's own may. */
export const ANYWHERE: PageRule = { shows: () => true };

/**
 * The true desktop layer over a host in memory: nothing is shown, every rule holds.
 *
 *     const { desktop, host } = await testDesktop();
 *     const window = desktop.windows.create({ width: 800, height: 600 });
 *     expect(await host.from(window.page).request('shell:lock')).toEqual({ ok: true });
 */
export async function testDesktop(options: TestOptions = {}): Promise<TestDesktop> {
  const folder = await temporaryFolder();
  const host = testHost();
  const exits: number[] = [];
  const desktop = createDesktop({
    host,
    facts: { name: 'Test', version: '1.2.3', packaged: false, resources: SHIPPED },
    endProcess: code => exits.push(code),
    keyStore: options.keyStore ?? memoryKeyStore(),
    ...(options.clock ? { clock: options.clock } : {}),
  });
  desktop.application.setFolder('userData', folder);
  if (options.ready !== false) await desktop.application.whenReady();
  return { desktop, host, exits, folder };
}

interface TestOptions {
  /** False: the test gets the program ready itself. */
  readonly ready?: boolean;
  readonly clock?: Clock;
  readonly keyStore?: KeyStore;
}

interface TestDesktop {
  readonly desktop: Desktop;
  readonly host: TestHost;
  /** The codes with which the program wanted to end. */
  readonly exits: readonly number[];
  /** The profile folder, gone after the test. */
  readonly folder: string;
}

type Op = keyof Operations;

interface TestHost extends Host {
  /** All that was asked of one kind, in order; such as `page.load` or `outside.open`. */
  asked<O extends Op>(op: O): readonly Arguments<O>[];
  /** What the host was started with; null before. */
  started(): StartOptions | null;
  /** Every operation's name, in order. */
  order(): readonly Op[];
  /** How this kind is answered from now on; a thrown error is the answer too. */
  reply<O extends Op>(op: O, answer: (args: Arguments<O>) => Answer<O> | Promise<Answer<O>>): void;
  fire<Name extends keyof HostEvents>(name: Name, args: HostEvents[Name]): void;
  question<Name extends keyof Questions>(
    name: Name,
    args: Parameters<Questions[Name]>[0],
  ): ReturnType<Questions[Name]>;
  /** Speaks as the page's bridge does. */
  from(page: Page, frame?: Partial<Frame>): TestBridge;
  /** What the main side sent to the page's bridge, oldest first. */
  sentTo(page: Page): readonly { readonly channel: string; readonly values: readonly unknown[] }[];
  /** The host's process is gone, or does not answer. */
  lose(reason: HostLoss): void;
}

interface TestBridge {
  request(channel: string, ...values: readonly unknown[]): Promise<unknown>;
  send(channel: string, ...values: readonly unknown[]): void;
  read(channel: string, ...values: readonly unknown[]): unknown;
  /** The person presses where the page lets its window be moved. */
  drag(): void;
}

const DISPLAY = {
  id: 1,
  label: 'Test',
  bounds: { x: 0, y: 0, width: 1920, height: 1080 },
  workArea: { x: 0, y: 0, width: 1920, height: 1040 },
  scaleFactor: 1,
  primary: true,
};

function testHost(): TestHost {
  const log: { readonly op: Op; readonly args: unknown }[] = [];
  const replies: { [O in Op]?: (args: Arguments<O>) => Answer<O> | Promise<Answer<O>> } = {};
  const listeners = new Map<string, ((args: never) => void)[]>();
  const deciders = new Map<string, (args: never) => unknown>();
  // Keyed by page id and request number, such as `3:1`, so an answer sent to another page doesn't
  // settle this page's request.
  const waiting = new Map<
    string,
    (error: string | undefined, values: readonly unknown[]) => void
  >();
  // One joiner for each page, kept between calls, because a message may come in several pieces and
  // the pieces of different pages may alternate.
  const joining = new Map<number, (piece: string) => void>();
  const sent: { page: number; channel: string; values: readonly unknown[] }[] = [];
  let tellLoss: (reason: HostLoss) => void = () => {};
  let lastRequest = 0;
  let startedWith: StartOptions | null = null;

  function fire<Name extends keyof HostEvents>(name: Name, args: HostEvents[Name]) {
    // Listeners run within this step and each gets a copy of its own, so none can alter what the
    // next one sees. `on` puts a new list in place instead of changing the old one, so a listener
    // may leave during this loop.
    for (const hear of listeners.get(name) ?? []) hear(overWire(args) as never);
  }

  function question<Name extends keyof Questions>(
    name: Name,
    args: Parameters<Questions[Name]>[0],
  ) {
    const answer = deciders.get(name)?.(overWire(args) as never);
    return overWire(answer) as ReturnType<Questions[Name]>;
  }

  // Copying and logging happen before the first wait, so `asked` shows a call as soon as it is
  // made, with the arguments as they were then. The answer is also chosen before the wait: a
  // `reply` set in between counts from the next call on. An operation with neither reply nor
  // imitation answers null.
  async function run<O extends Op>(op: O, args: Arguments<O>): Promise<Answer<O>> {
    const copy = overWire(args);
    log.push({ op, args: copy });
    // Heard before the wait, so a bridge can get its answer before the call that carried it is
    // done.
    if (op === 'page.say') hearPiece(copy as Arguments<'page.say'>);
    const answer =
      replies[op] ?? (imitation[op] as ((args: Arguments<O>) => Answer<O>) | undefined);
    // Nothing comes back from another process within the same step.
    await new Promise(setImmediate);
    return answer ? overWire(await answer(copy)) : (null as Answer<O>);
  }

  function hearPiece({ page, text: piece }: Arguments<'page.say'>) {
    const join = joining.get(page) ?? hearMainSide(page);
    joining.set(page, join);
    join(piece);
  }

  function hearMainSide(page: number) {
    const incoming = unpacker(mainBase64);
    return joinPieces(text => {
      // The unpacker keeps a slice for the message that follows; a slice has no head of its own to
      // parse.
      if (incoming.takeSlice(text)) return;
      const [head = '', body = ''] = text.split('\n');
      // `re` is the number of the request that this answers. With `re` 4 for page 2, the entry
      // `2:4` is called; without `re` the main side spoke by itself, and the message goes to the
      // list behind `sentTo`.
      const { re, error, channel } = JSON.parse(head);
      const values = incoming.reader()(body);
      if (re === undefined) sent.push({ page, channel, values });
      else waiting.get(`${page}:${re}`)?.(error, values);
    });
  }

  const imitation = imitateWindowHost(fire);
  return {
    prepare: () => {},
    order: () => log.map(({ op }) => op),
    started: () => startedWith,
    async start(options) {
      startedWith = overWire(options);
      await new Promise(setImmediate);
      fire('ready', {
        binding: 'PySide6',
        displays: [DISPLAY],
        notifications: true,
        accent: '',
        folders: { documents: '/moved/documents', downloads: '' },
      });
    },
    call: run,
    tell(op, args) {
      // Nobody waits for a told operation, so its failure comes back as a `fault` event with the
      // operation's name.
      run(op, args).catch(() => fire('fault', { text: op }));
    },
    on(name, hear) {
      listeners.set(name, [...(listeners.get(name) ?? []), hear]);
      return () =>
        listeners.set(
          name,
          (listeners.get(name) ?? []).filter(other => other !== hear),
        );
    },
    answer: (name, decide) => void deciders.set(name, decide),
    prepareToVacate: () => {},
    vacate: () => {},
    mustAnswer: () => {},
    onLost(hear) {
      tellLoss = hear;
    },
    end: () => {},
    asked: <O extends Op>(op: O) =>
      log.filter(entry => entry.op === op).map(({ args }) => args as Arguments<O>),
    reply(op, answer) {
      Object.assign(replies, { [op]: answer });
    },
    fire,
    question,
    from(page, frame = {}) {
      // Read once, when the bridge is made: after the page has gone elsewhere, a test needs a new
      // bridge to speak from the new address. What `frame` holds wins, so `{ top: false }` speaks
      // as a frame inside the page.
      const facts = { url: page.url(), origin: originOf(page.url()), top: true, ...frame };
      const texts = (head: object, values: readonly unknown[]) => {
        const next = parcel(JSON.stringify(head), values, mainBase64);
        const all: string[] = [];
        for (let text = next(); text !== null; text = next()) {
          all.push(`${JSON.stringify(facts)}\n${text}`);
        }
        return all;
      };
      const say = (head: object, values: readonly unknown[]) => {
        for (const piece of texts(head, values).flatMap(text => [...inPieces(text)])) {
          fire('page.said', { page: page.id, text: piece });
        }
      };
      return {
        request: (channel, ...values) =>
          new Promise((resolve, reject) => {
            lastRequest += 1;
            const n = lastRequest;
            // Entered before anything is said: `fire` and `page.say` are both handled without a
            // wait, so the answer may arrive while `say` is still running.
            waiting.set(`${page.id}:${n}`, (error, [value]) =>
              error === undefined ? resolve(value) : reject(new Error(error)),
            );
            say({ kind: 'request', n, channel }, values);
          }),
        send: (channel, ...values) => say({ kind: 'send', channel }, values),
        drag: () => say({ kind: 'drag' }, []),
        read(channel, ...values) {
          const [asked = ''] = texts({ kind: 'read', channel }, values);
          const answer = question('page.read', {
            page: page.id,
            origin: facts.origin,
            text: asked,
          });
          return answer === null ? undefined : unpacker(mainBase64).reader()(answer)[0];
        },
      };
    },
    sentTo: ({ id }) =>
      sent.filter(({ page }) => page === id).map(({ channel, values }) => ({ channel, values })),
    // Looks `tellLoss` up at the moment of the call, since `onLost` replaces it after this object
    // is made.
    lose: reason => tellLoss(reason),
  };
}

type Imitation = { [O in Op]?: (args: Arguments<O>) => Answer<O> };

/** Windows that do as they are told and pages that always load. */
function imitateWindowHost(fire: TestHost['fire']): Imitation {
  const windows = new Map<number, WindowState>();
  let opensAtLogin = false;
  // Lays the change over the last known state, or over `HIDDEN` for a new window, and answers the
  // whole state. Focus needs a window that can be seen: `focus` on one just created gives
  // `focused: true` with `visible: false`, which is stored as `focused: false`.
  const change = (window: number, next: Partial<WindowState>) => {
    const state = { ...(windows.get(window) ?? HIDDEN), ...next };
    const seen = { ...state, focused: state.focused && state.visible && !state.minimized };
    windows.set(window, seen);
    return seen;
  };
  return {
    'window.create': ({ window, x = 100, y = 100, width, height }) =>
      change(window, { bounds: { x, y, width, height } }),
    'window.do'({ window, action }) {
      // It comes back as it was, maximized too.
      const isBack = action === 'restore' && windows.get(window)?.minimized === true;
      // Maximize, minimize, restore: the first restore finds `minimized` true and leaves
      // `maximized` true; a second one takes the entry in `AFTER` and sets it to false.
      return change(window, isBack ? { minimized: false, focused: true } : AFTER[action]);
    },
    'window.place': ({ window, bounds }) => change(window, { bounds }),
    'window.set': ({ window }) => change(window, {}),
    'page.ask-to-close': () => true,
    'page.ask-to-leave': () => true,
    'page.typed': () => '',
    'page.print': () => 'printed',
    'page.drag': () => true,
    'tray.has-place': () => true,
    'page.load'({ page, load, url }) {
      // All three events go out before the operation answers, so the listeners have heard them
      // when the caller of the load goes on.
      fire('page.started', { page, url, load });
      fire('page.went', { page, url, inPlace: false, canGoBack: false, canGoForward: false });
      fire('page.finished', { page });
      return null;
    },
    'page.end-process'({ page }) {
      fire('page.gone', { page, reason: 'killed', code: 9 });
      return null;
    },
    'dialog.message': ({ defaultButton }) => ({ button: defaultButton, checked: false }),
    'cookies.all': () => [],
    'session.user-agent': ({ text }) => text ?? 'Engine/1.0',
    'network.proxy': () => null,
    'network.addresses': () => [],
    'clipboard.read': () => [],
    'login-item.read': () => ({ on: opensAtLogin, onOtherwise: false, needsApproval: false }),
    'login-item.set'({ on }) {
      opensAtLogin = on;
      return null;
    },
    'outside.open': () => true,
    'outside.show-in-folder': () => true,
  };
}

const HIDDEN: WindowState = {
  bounds: { x: 0, y: 0, width: 0, height: 0 },
  visible: false,
  minimized: false,
  maximized: false,
  fullScreen: false,
  focused: false,
};

/**
 * The mapped type asks for an entry for every action. An empty entry leaves the state as it was,
 * so raising and simple full screen are logged but change nothing here.
 */
const AFTER: { readonly [Action in Arguments<'window.do'>['action']]: Partial<WindowState> } = {
  show: { visible: true, minimized: false, focused: true },
  'show-inactive': { visible: true },
  hide: { visible: false, focused: false },
  focus: { focused: true },
  raise: {},
  minimize: { minimized: true, focused: false },
  maximize: { maximized: true },
  restore: { minimized: false, maximized: false },
  'enter-full-screen': { fullScreen: true },
  'leave-full-screen': { fullScreen: false },
  'enter-simple-full-screen': {},
  'leave-simple-full-screen': {},
};

/**
 * Does to a value what sending it as JSON does: fields that are undefined vanish, and later
 * changes to the original don't reach the copy. Undefined itself is passed through, because
 * `JSON.parse` would throw on it.
 */
function overWire<T>(value: T): T {
  return value === undefined ? value : JSON.parse(JSON.stringify(value));
}

/**
 * An address that can't be parsed gets the text `null`, which is also what `URL` gives as the
 * origin of pages such as `about:blank`.
 */
function originOf(url: string): string {
  return URL.canParse(url) ? new URL(url).origin : 'null';
}
