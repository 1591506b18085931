import type { IncomingMessage, RequestListener } from 'node:http';
import { createServer } from 'node:https';
import { afterAll, beforeAll, expect } from 'vitest';
import { type WebSocket, WebSocketServer } from 'ws';
import type { PlayedWeb } from '../../development/web/played-web.ts';
import type { ViewRequest } from '../../src/main/browser-views/channels/answer-forms.ts';
import { createDownloadRouting } from '../../src/main/browser-views/downloads/download-routing.ts';
import { createManagedSessionSecurity } from '../../src/main/browser-views/managed-session-security.ts';
import { createManagedViews } from '../../src/main/browser-views/managed-views.ts';
import { TYPED_STORE } from '../../src/main/browser-views/typed-pages.ts';
import { installLocalHostResolverRule } from '../../src/main/local/front/host-resolver-rule.ts';
import { applyFileSessionRules } from '../../src/main/local/session/session-rules.ts';
import { composeNavigation } from '../../src/main/local/start-up/compose-navigation.ts';
import type { WorkspacePage } from '../../src/main/main-window/workspace-page.ts';
import { createExternalAddressQuestion } from '../../src/main/outside-links/external-address-question.ts';
import { createPageDesktop } from '../../src/main/page-gate/doors/page-desktop.ts';
import { PAGE_KINDS } from '../../src/main/page-gate/page-kinds.ts';
import type { PageModuleGround, PageModuleMaker } from '../../src/main/page-gate/page-modules.ts';
import {
  createSettingsStores,
  type SettingsStores,
} from '../../src/main/page-gate/settings-stores.ts';
import { tellPage } from '../../src/main/utils/tell-page.ts';
import {
  createEditorProtection,
  type EditorProtection,
} from '../../src/main/work-guard/editor-protection.ts';
import type { ChannelEvent } from '../../src/platform/channels.ts';
import type { Page } from '../../src/platform/pages.ts';
import type { Window } from '../../src/platform/windows.ts';
import {
  FILE_PAGE_PARTITION,
  LOCAL_ORIGIN,
  LOCAL_PAGE_PARTITION,
} from '../../src/shared/contracts/local-constants.ts';
import { managedBrowser } from '../../src/shared/contracts/page-bridge/managed-browser.ts';
import { systemClock } from '../../src/shared/timers.ts';
import { openGate } from '../support/page-desktop.ts';
import { fenceOn } from './fence.ts';
import { openOutsideSite } from './outside-site.ts';
import { portOf } from './port-of.ts';
import { certificateOf } from './private-site.ts';
import { realDesktop } from './real-desktop.ts';

const EMPTY_PAGE: RequestListener = (_, response) => {
  response.writeHead(200, { 'content-type': 'text/html' }).end('<title>workspace</title>');
};

/** True views over a page of the workspace's own host, whose bridge is the whole `door` when absent. */
export async function realViews({
  answer = EMPTY_PAGE,
  follow = socket => socket.send('[]'),
  bridge,
  modules = [],
  web,
}: {
  readonly answer?: RequestListener;
  readonly follow?: (socket: WebSocket, request: IncomingMessage) => void;
  readonly bridge?: string;
  /** What answers further calls of the page. */
  readonly modules?: readonly PageModuleMaker[];
  /** Reached by its sites' own names, beside the one site that the test makes itself. */
  readonly web?: PlayedWeb;
} = {}) {
  const site = await openOutsideSite();
  const workspace = createServer(certificateOf(), answer);
  new WebSocketServer({ server: workspace }).on('connection', follow);
  let knocks = 0;
  workspace.on('connection', () => {
    knocks += 1;
  });
  const real = realDesktop(
    async around => {
      site.trustIn(around, web?.pin);
      if (web) Object.assign(process.env, { https_proxy: web.proxy, no_proxy: '.example.com' });
      const port = await portOf(workspace);
      installLocalHostResolverRule(around.application.switches, port, around.application.isReady);
    },
    undefined,
    site.ways,
  );
  const { desktop } = real;
  const bridgeScript = bridge ?? real.bridgeScript;
  afterAll(() => {
    site.close();
    workspace.close();
    workspace.closeAllConnections();
  });

  const shown: {
    main?: Window;
    views?: ReturnType<typeof createManagedViews>;
    typed?: () => ReturnType<SettingsStores['open']>;
    editorProtection?: EditorProtection;
  } = {};
  const { gate, setEpoch } = openGate();
  let isAtRest = false;
  const main = () => shown.main ?? missing('The main window');

  beforeAll(async () => {
    const pageSession = desktop.sessions.fromPartition(LOCAL_PAGE_PARTITION);
    pageSession.setCertificateJudge(() => true);
    const folder = desktop.application.folder('userData');
    const isOwnPage = ({ senderFrame }: ChannelEvent) =>
      senderFrame.top && senderFrame.origin === LOCAL_ORIGIN;
    const isFromMain = (event: ChannelEvent) => event.sender === main().page && isOwnPage(event);
    const pageDesktop = createPageDesktop({
      desktop,
      gate,
      callers: { workspace: isFromMain, panels: isOwnPage },
      language: () => 'en',
      pageBridgeScript: bridgeScript,
      stores: createSettingsStores({ folder, packaged: true, log: () => {} }),
      log: () => {},
    });
    const { fence, siteFilter } = fenceOn(desktop, site.admitsPeer);
    const editorProtection = createEditorProtection(pageDesktop);
    shown.editorProtection = editorProtection;
    const ports = { desktop: pageDesktop, gate, editorProtection };
    const externalAddress = createExternalAddressQuestion({ ...ports, language: () => 'en' });
    const { guardNavigation } = composeNavigation({ ...ports, externalAddress });
    pageDesktop.made.onPageWindow(window => guardNavigation(window, { getMainWindow: main }));
    const page = { rule: PAGE_KINDS.workspace };
    shown.main = pageDesktop.windows.create({ width: 800, height: 600, page });
    await main().page.load(`${LOCAL_ORIGIN}/`);
    const workspacePage: WorkspacePage = {
      getMainWindow: main,
      isMainWindowReady: () => true,
      dispatchToRenderer(news, ...value) {
        tellPage(main().page, news, ...value);
        return true;
      },
      deliver({ send }) {
        send(main().page);
        return true;
      },
      toggleFullscreen: async () => {},
      setCallAttention: () => {},
      onBeforeMainWindowRebuild: listener => main().page.on('did-start-navigation', listener),
    };
    const ground: PageModuleGround = {
      ...{ desktop: pageDesktop, gate, pageSession, siteFilter, clock: systemClock },
      log: () => {},
      workspacePage,
    };
    for (const make of modules) make(ground);
    shown.typed = () => pageDesktop.stores.open(TYPED_STORE);
    shown.views = createManagedViews(ground, {
      fence,
      sessionSecurity: createManagedSessionSecurity(desktop),
      downloadRouting: createDownloadRouting({
        sessions: desktop.sessions,
        // From then on this page hears what it is told.
        workspacePage: {
          ...workspacePage,
          onBeforeMainWindowRebuild: listener => main().page.on('did-finish-load', listener),
        },
        temporaryFolder: folder,
      }),
      officeLauncher: {
        launchOfficeUri: () => ({ accepted: false, reason: '' }),
        launchOfficeUriFireAndForget: () => false,
      },
      editorProtection,
      filePages: {
        openSession(isShown) {
          const session = desktop.sessions.fromPartition(FILE_PAGE_PARTITION);
          applyFileSessionRules(session, isShown);
          session.setCertificateJudge(() => true);
          return session;
        },
        signIn: async () => {},
        followLinks: (page, host) => guardNavigation(host, workspacePage, page),
      },
      keyStore: desktop.keyStore,
      beginsAtRest: () => isAtRest,
    });
  });

  /** Asks as the workspace's page does. */
  async function ask(name: ViewRequest, ...values: readonly unknown[]): Promise<unknown> {
    const asked = [managedBrowser[name].channel, ...values].map(value => JSON.stringify(value));
    await main().page.run(`window.answer = null; door.request(${asked.join(', ')})
      .then(answer => { window.answer = answer; })`);
    const answer = () => main().page.value('window.answer');
    await expect.poll(answer).not.toBeNull();
    return answer();
  }

  /** Clicks into the window at a place of its page, until a page notices; answers which one. */
  async function touched(x: number, y: number, ...pages: readonly Page[]) {
    const listen = `document.documentElement.style.height = '100%'; window.touched = false;
      onclick = () => { window.touched = true; }`;
    for (const page of pages) await page.run(listen);
    const window = main().bounds();
    let clicks = 0;
    const first = async () => {
      const touches = await Promise.all(pages.map(page => page.value('window.touched')));
      // Seldom again: a click that comes late would be taken for one of the next place.
      if (!touches.includes(true) && clicks++ % 60 === 0) {
        real.xdotool('mousemove', window.x + x, window.y + y, 'click', 1);
      }
      return touches.indexOf(true);
    };
    await expect.poll(first).toBeGreaterThanOrEqual(0);
    return first();
  }

  /** The program's windows on the screen: width and height. */
  function windowSizes(): readonly (readonly [width: number, height: number])[] {
    const found = real.xdotool('search', '--onlyvisible', '--class', '^Test$').trim().split('\n');
    return found.map(window => {
      const [, width, height] = /(\d+)x(\d+)/.exec(real.xdotool('getwindowgeometry', window)) ?? [];
      return [Number(width), Number(height)];
    });
  }

  return {
    ...real,
    site,
    touched,
    windowSizes,
    /** How often somebody has begun to speak with the workspace's own host. */
    workspaceKnocks: () => knocks,
    main,
    views: () => shown.views ?? missing('The views'),
    /** What is kept of the views' pages for the next start, as the disk has it. */
    typed: () => shown.typed?.() ?? missing('What was typed'),
    editorProtection: () => shown.editorProtection ?? missing('What keeps documents'),
    /** Null: the workspace is locked. */
    setEpoch,
    /** From now on the workspace's page begins as after windows that were lost again and again. */
    beginAtRest() {
      isAtRest = true;
    },
    ask,
    /** Shows an address in a view; answers its page once it has loaded. */
    async open(id: string, url: string, options = {}): Promise<Page> {
      const bounds = { x: 100, y: 100, width: 300, height: 200 };
      let failure = '';
      const stopHearing = desktop.pages.on('created', made => {
        made.on('did-fail-load', ({ message }) => {
          failure = message;
        });
        made.on('process-gone', reason => {
          failure = reason;
        });
      });
      await ask('create', { id, url, bounds, visible: true, ...options });
      stopHearing();
      const page = desktop.pages.all().at(-1) ?? missing('The page of the view');
      // Where it doesn't come, the test says why. Behind another page's thousands of requests it waits
      // for minutes on a busy computer.
      await expect
        .poll(() => page.isLoading() || page.url() || failure, { timeout: 180_000 })
        .toBe(url);
      return page;
    },
  };
}

function missing(what: string): never {
  throw new Error(`${what} is not there.`);
}
