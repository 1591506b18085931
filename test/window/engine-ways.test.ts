/*
 * Asks the engine for the names of its signals, methods and settings and holds them against two
 * lists kept here, what the host decides and what is left to the engine. A name in neither list
 * fails the first test, so something new in the engine has to be thought about and entered. The
 * other tests look into the host's files for the words that are said to decide. They search the
 * plain text, so they show that a word is there, not that it works.
 */
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { HOST_FOLDER, playedHost } from './real-desktop.ts';

/**
 * What the engine tells and asks about pages, and what can be set there, by the file of the window host
 * that decides it. After a colon stands the word by which it does, where that is another.
 */
const DECIDED = {
  'files/downloads.py': 'setDownloadPath:setDownloadDirectory',
  'files/printing.py': 'PrintElementBackgrounds',
  'limits/greedy_sites.py': 'quotaRequested:MOST_STORED',
  'main.py': `fileSystemAccessRequested:FileSystemAccess
    registerProtocolHandlerRequested:NavigatorContentUtils`,
  'pages/clipboard.py': 'JavascriptCanAccessClipboard JavascriptCanPaste',
  'pages/operations.py':
    'loadFinished JavascriptCanOpenWindows PlaybackRequiresUserGesture PluginsEnabled',
  'pages/page.py': `AutoLoadIconsForPage ErrorPageEnabled certificateError chooseFiles
    javaScriptAlert javaScriptConfirm javaScriptConsoleMessage javaScriptPrompt loadProgress
    loadingChanged navigationRequested newWindowRequested printRequested printRequestedByFrame
    proxyAuthenticationRequired recentlyAudibleChanged urlChanged windowCloseRequested`,
  'pages/permissions.py': `ClipboardReadWrite:other Geolocation LocalFontsAccess:other
    MediaAudioCapture MediaAudioVideoCapture MediaVideoCapture MouseLock Notifications
    featurePermissionRequested`,
  'pages/process.py': 'renderProcessPidChanged renderProcessTerminated',
  'pages/screen_sharing.py': 'DesktopAudioVideoCapture DesktopVideoCapture desktopMediaRequested',
  'pages/titles.py': 'titleChanged',
  'pages/view.py':
    'childEvent contextMenuEvent dragEnterEvent event:ToolTipChange hideEvent showEvent',
  'questions/logins.py': 'authenticationRequired',
  'sessions/client_hints.py': 'clientHints',
  'sessions/requests.py': 'setUrlRequestInterceptor',
  'sessions/session.py': `ScreenCaptureEnabled cookieStore downloadRequested setHttpCacheType
    setHttpUserAgent setPersistentPermissionsPolicy setPersistentStoragePath setSpellCheckEnabled
    setSpellCheckLanguages`,
  'windows/full_screen.py': 'FullScreenSupportEnabled fullScreenRequested',
};

/** What is left to the engine, by why that is right. */
const LEFT = {
  'It is switched off.': `AllowGeolocationOnInsecureOrigins AllowRunningInsecureContent
    AllowWindowActivationFromJavaScript BackForwardCacheEnabled DnsPrefetchEnabled
    FocusOnNavigationEnabled ForceDarkMode HyperlinkAuditingEnabled LocalContentCanAccessRemoteUrls
    PreferCSSMarginsForPrinting PrintHeaderAndFooter ScrollAnimatorEnabled SpatialNavigationEnabled
    TouchEventsApiEnabled TouchIconsEnabled TrimAccessibilityIdentifiers XSSAuditingEnabled`,
  'Sites need it, and it harms nobody else.': `AutoLoadImages JavascriptEnabled
    LinksIncludedInFocusChain LocalStorageEnabled PdfViewerEnabled ReadingFromCanvasEnabled
    ShowScrollBars setPersistentCookiesPolicy`,
  'A page that draws for too long is put to rest.': 'Accelerated2dCanvasEnabled WebGLEnabled',
  'Sites learn no more by it than from any browser.': 'setHttpAcceptLanguage',
  'A site that looks otherwise is none of our business.': `setDefaultTextEncoding setFontFamily
    setFontSize setImageAnimationPolicy`,
  'No page from outside comes from a file.': 'LocalContentCanAccessFileUrls',
  'The proxy is all that calls have to go by.': 'WebRTCPublicInterfacesOnly',
  'The cache lies in memory.': 'setCachePath setHttpCacheMaximumSize',
  'Another that is decided comes before it, or in its place.': `NavigateOnDropEnabled
    acceptAsNewWindow acceptNavigationRequest closeEvent createStandardContextMenu createWindow
    dragLeaveEvent dragMoveEvent dropEvent loadStarted permissionRequested
    setUnknownUrlSchemePolicy`,
  'It only tells something, and nothing here goes by it.': `_q_aboutToDelete audioMutedChanged
    clearHttpCacheCompleted contentsSizeChanged findTextFinished iconChanged iconUrlChanged
    lifecycleStateChanged linkHovered pdfPrintingFinished printFinished recommendedStateChanged
    scrollPositionChanged selectionChanged visibleChanged zoomFactorChanged`,
  'One answer is for all who have asked.': 'featurePermissionRequestCanceled',
  'No page moves its window.': 'geometryChangeRequested',
  'No site is shown a certificate of the person.': 'clientCertificateStore selectClientCertificate',
  'No site shows notifications.': 'setNotificationPresenter setPushServiceEnabled',
  'A site that hears of no passkey in its time asks in another way.': 'webAuthUxRequested',
  'There are none but its own.': 'extensionManager',
};

/**
 * Run by Python, with the folder that holds `qt` as its first argument. `signals` begins at
 * `methodOffset`, which leaves out what a class inherits. `own` goes over `vars(kind)`, since
 * `and` yields its right side when `dir(kind)` is not empty, and so leaves out inherited names
 * too. The patterns pick methods by name: `setFontSize` is taken, while `setAttribute` is passed
 * over because the attributes are listed one by one at the end, together with the permissions a
 * page can ask for.
 */
const ASK = `
import json, re, sys
sys.path.insert(0, sys.argv[1])
from qt import QtCore, QtWebEngineCore as Core, QtWebEngineWidgets as Widgets
Page, Profile, Settings = Core.QWebEnginePage, Core.QWebEngineProfile, Core.QWebEngineSettings
View = Widgets.QWebEngineView
def signals(kind):
    about = kind.staticMetaObject
    methods = map(about.method, range(about.methodOffset(), about.methodCount()))
    return [bytes(one.name()).decode() for one in methods if one.methodType() == one.MethodType.Signal]
def own(kind, pattern):
    return [name for name in dir(kind) and vars(kind) if re.match(pattern, name)]
print(json.dumps([
    *signals(Page), *signals(View), *signals(Profile),
    *own(Page, "accept|choose|create|javaScript"), *own(View, "create|.*[eE]vent$"),
    *own(Profile, "set[A-Z]|.*(Hints|Manager|Store)$"), *own(Settings, "set(?!Attribute)[A-Z]"),
    *(one.name for kind in (Settings.WebAttribute, Page.Feature) for one in kind),
]))`;
/**
 * The first word is the program and the rest are its arguments, which `execFileSync` takes apart
 * from each other.
 */
const [python, ...words] = playedHost(ASK);
/**
 * The lists run over several lines, so a line break with its indentation parts two names as one
 * space does. A list has to begin and end with a name, or an empty word would come out.
 */
const wordsOf = (names: string) => names.split(/\s+/);

test('the engine does nothing of which nobody has thought', () => {
  const names = execFileSync(python, words, { encoding: 'utf8' });
  // One list has files as its keys and the other has reasons, so neither overwrites an entry of
  // the other. The part before the colon is the engine's name: 'quotaRequested:MOST_STORED' is
  // known as 'quotaRequested'.
  const known = new Set(
    Object.values({ ...DECIDED, ...LEFT })
      .flatMap(wordsOf)
      .map(word => word.split(':')[0]),
  );
  // Compared with an empty list, so that a failure shows the names themselves. A listed name that
  // this engine does not have passes.
  expect(JSON.parse(names).filter((name: string) => !known.has(name))).toEqual([]);
});

test.each(Object.entries(DECIDED))('%s decides what it is said to', (file, names) => {
  const text = readFileSync(join(HOST_FOLDER, file), 'utf8');
  // Here the part after the colon counts: 'quotaRequested:MOST_STORED' looks for 'MOST_STORED' in
  // the file, and a name without a colon looks for itself.
  const words = wordsOf(names).map(word => word.split(':').at(-1) ?? '');
  expect(words.filter(word => !text.includes(word))).toEqual([]);
});
