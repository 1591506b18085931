import { join } from 'node:path';
import {
  HOST_RESOLVER_RULES_SWITCH,
  LOOPBACK_ADDRESS,
} from '../shared/contracts/local-constants.ts';
import type { Log } from '../shared/guarded.ts';
import { once } from '../shared/queues.ts';
import { DesktopError } from './desktop-error.ts';
import { type Cancellable, cancellable, emitter, heard } from './events.ts';
import { HOST_LOSSES, type Host, type HostLoss } from './host.ts';
import { type InstanceLock, takeInstanceLock } from './instance-lock.ts';
import { computerPlace, country, type PlaceName, preferredLanguages } from './places.ts';
import type { DesktopWords } from './protocol/records.ts';
import { OWN_COMMAND, startAfterEnd } from './relaunch.ts';
import type { WindowKeeper } from './windows.ts';

type OwnFolder = 'userData' | 'sessionData' | 'logs';
type FolderName = PlaceName | OwnFolder;

export interface ApplicationEvents {
  /** Somebody asked to quit; prevented, the attempt ends there. */
  'before-quit': readonly [event: Cancellable];
  /** Every window is closed; prevented, the program goes on until `quit` is asked again. */
  'will-quit': readonly [event: Cancellable];
  /** Nothing can hold the end any more; only synchronous work is still done. */
  quit: readonly [exitCode: number];
  /** Another start on the same profile was refused; what it was started with. */
  'second-start': readonly [args: readonly string[]];
  /** The person came to the program while it showed no window; only macOS lets them. */
  recalled: readonly [];
  /** With no listener the program quits. */
  'all-windows-closed': readonly [];
  /** The window host died or hangs: nothing can be shown any more, so a quit without questions follows. */
  'host-lost': readonly [reason: HostLoss];
}

/** Those the program was started with and, over them, those appended. */
export type Switches = Application['switches'];

export type Application = ReturnType<typeof createApplication>['application'];

/** What only the build or the package knows. */
export interface ProgramFacts {
  readonly name: string;
  readonly version: string;
  readonly packaged: boolean;
  /** The folder of what is shipped beside the program. */
  readonly resources: string;
  readonly taskbarId?: string | undefined;
  /** Private schemes, which sessions may answer. */
  readonly schemes?: readonly string[] | undefined;
}

interface ApplicationPorts {
  readonly host: Host;
  readonly facts: ProgramFacts;
  readonly windows: () => WindowKeeper;
  /** The web engine sends all that its pages ask of the net to these ports. */
  readonly openProxy: () => Promise<readonly number[]>;
  /** Ends the process with this code; only its exit event still comes. */
  readonly endProcess: (code: number) => void;
}

/** Else a page could have the engine ask a name server, past the proxy, by what it calls. */
const FIND_NO_OTHER = `MAP * ~NOTFOUND, EXCLUDE ${LOOPBACK_ADDRESS}`;

/** Hosts that pages reach without any proxy: those that the engine finds by a rule of its own. */
export const PROXY_BYPASS_SWITCH = 'proxy-bypass-list';

export function createApplication({
  host,
  facts,
  windows,
  openProxy,
  endProcess,
}: ApplicationPorts) {
  const events = emitter<ApplicationEvents>();
  const args = Object.freeze(process.argv.slice(2));
  const given = switchesOf(args);
  /** Nothing else that the program is started with may change the engine. */
  const engineSwitches = new Map(
    [...given].filter(([asked]) => asked === HOST_RESOLVER_RULES_SWITCH),
  );
  const folders: Partial<Record<OwnFolder, string>> = {};
  let moved: Partial<Record<PlaceName, string>> = {};
  const holds: Promise<unknown>[] = [];
  let name = facts.name;
  let ready: Promise<void> | null = null;
  let isReady = false;
  let lock: InstanceLock | null = null;
  /** A newer attempt to quit takes the place of one that a page still holds. */
  let attempt = 0;
  let closing = 0;
  let exitCode = 0;
  let language = '';
  let badge = 0;

  function folder(which: FolderName): string {
    switch (which) {
      case 'userData':
        return folders.userData ?? join(computerPlace('appData'), name);
      case 'sessionData':
        return folders.sessionData ?? folder('userData');
      case 'logs':
        return folders.logs ?? join(folder('userData'), 'logs');
      default:
        return moved[which] || computerPlace(which);
    }
  }

  async function getReady() {
    while (holds.length > 0) await Promise.allSettled(holds.splice(0));
    const ports = await openProxy();
    const direct = engineSwitches.get(PROXY_BYPASS_SWITCH);
    const found = engineSwitches.get(HOST_RESOLVER_RULES_SWITCH);
    await host.start({
      name,
      icons: join(facts.resources, 'icons'),
      taskbarId: facts.taskbarId,
      switches: {
        ...Object.fromEntries(engineSwitches),
        [HOST_RESOLVER_RULES_SWITCH]: found ? `${found}, ${FIND_NO_OTHER}` : FIND_NO_OTHER,
        'proxy-server': ports.map(port => `${LOOPBACK_ADDRESS}:${port}`).join(),
        // The first word takes back that the engine goes past any proxy to this computer itself.
        [PROXY_BYPASS_SWITCH]: direct ? `<-loopback>;${direct}` : '<-loopback>',
        // Calls of pages would go past the proxy, to whatever address a page names.
        'force-webrtc-ip-handling-policy': 'disable_non_proxied_udp',
      },
      schemes: facts.schemes ?? [],
    });
    isReady = true;
  }

  function requireUnready() {
    if (isReady) throw new DesktopError('DESKTOP_TOO_LATE');
  }

  function quit() {
    attempt += 1;
    const mine = attempt;
    const event = cancellable();
    events.tell('before-quit', event);
    if (!event.defaultPrevented && attempt === mine) void closeAndEnd(mine);
  }

  async function closeAndEnd(mine: number) {
    closing += 1;
    const areClosed = await windows().closeAll();
    closing -= 1;
    if (areClosed && attempt === mine) endUnlessHeld();
  }

  function endUnlessHeld() {
    const event = cancellable();
    events.tell('will-quit', event);
    if (event.defaultPrevented) return;
    events.tell('quit', exitCode);
    exit(exitCode);
  }

  function exit(code: number) {
    host.end();
    endProcess(code);
  }

  host.on('ready', ready => {
    moved = ready.folders;
  });
  host.on('app.recalled', () => events.tell('recalled'));
  host.on('app.wants-quit', quit);
  // Without a host nobody can be asked, but the program's own stop still has its time.
  host.onLost(reason => {
    console.error(`The program ends: ${HOST_LOSSES[reason]}.`);
    exitCode = 1;
    attempt += 1;
    closing += 1;
    windows().lost();
    closing -= 1;
    events.tell('host-lost', reason);
    endUnlessHeld();
  });

  return Object.freeze({
    application: Object.freeze({
      ...heard(events),
      platform: process.platform,
      version: facts.version,
      packaged: facts.packaged,
      resources: facts.resources,
      /** Starts this very program, when its own arguments follow. */
      command: OWN_COMMAND,
      /** What the program was started with, without the executable and the entry. */
      args,
      switches: Object.freeze({
        /** "" when there is none. */
        value: (asked: string) => engineSwitches.get(asked) ?? given.get(asked) ?? '',
        /** For the web engine too, which reads them when the program gets ready. */
        append(asked: string, value: string) {
          requireUnready();
          engineSwitches.set(asked, value);
        },
      }),
      name: () => name,
      setName(next: string) {
        requireUnready();
        name = next;
      },
      /** The person's languages, the preferred one first, such as `he-IL`. */
      languages: preferredLanguages,
      /** Two upper-case letters, or "" when the system names none. */
      country,
      folder,
      /** Before the program is ready. */
      setFolder(which: OwnFolder, path: string) {
        requireUnready();
        folders[which] = path;
      },
      isReady: () => isReady,
      /** The program gets ready at the first call, once all that holds it has settled. */
      whenReady() {
        ready ??= getReady();
        return ready;
      },
      /** Keeps the program from getting ready until the work has ended, well or not. */
      holdReady(work: Promise<unknown>) {
        holds.push(work);
      },
      /** One program for each `userData` folder; `unheard`: whoever holds it cannot be told of this start. */
      async requestLock(log: Log = () => {}) {
        const tell = (started: readonly string[]) => events.tell('second-start', started);
        const taken = lock ?? (await takeInstanceLock(folder('userData'), args, tell, { log }));
        if (typeof taken === 'string') return taken;
        lock = taken;
        host.prepare();
        return 'taken';
      },
      hasLock: () => lock !== null,
      /**
       * `before-quit`; every window's page and then its `close`; `will-quit`; `quit`; the process's own exit
       * event. One refusal ends the attempt silently.
       */
      quit,
      /** Ends at once: only the process's own exit event still comes. */
      exit,
      /**
       * Starts the program again once this process has ended; with this run's arguments when none are given.
       */
      relaunch({ args: next = args } = {}) {
        process.once('exit', () => startAfterEnd(next));
      },
      /** Brings the program before all others; only macOS knows of that. */
      activate: () => host.tell('app.activate', {}),
      /** macOS: its icon jumps until the person comes, or the answered end is called. */
      bounce() {
        host.tell('app.bounce', { on: true });
        return once(() => host.tell('app.bounce', { on: false }));
      },
      /** The number on the application's icon; 0 takes it away. */
      setBadge(next: number) {
        if (next !== badge) host.tell('app.badge', { count: next });
        badge = next;
      },
      /**
       * Such as `he`: in which the computer's file dialogs speak, where they are the program's own. The words
       * are for what the desktop asks by itself.
       */
      setLanguage(next: string, words: DesktopWords) {
        if (next !== language) host.tell('app.language', { language: next, words });
        language = next;
      },
      /** How large letters are in all that the desktop shows by itself; 1: in the computer's own size. */
      setLetters: (size: number) => host.tell('app.letters', { size }),
    }),
    /** The last window is gone. */
    allWindowsClosed() {
      if (closing > 0) return;
      if (events.listeners('all-windows-closed') === 0) quit();
      else events.tell('all-windows-closed');
    },
  });
}

/** `--name` and `--name=value`; the last of a name holds. */
function switchesOf(args: readonly string[]): ReadonlyMap<string, string> {
  const found = args.flatMap(argument => {
    const [, name, value = ''] = /^--([^=]+)(?:=(.*))?$/s.exec(argument) ?? [];
    return name === undefined ? [] : [[name, value] as const];
  });
  return new Map(found);
}
