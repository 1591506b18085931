"""
How much each site may keep on the disk: whoever has too much loses that. The engine would give it more than
half of the disk and has no setting for it, but tells on a page of its own what each site has.
"""

import collections
import json
import shutil

from limits.allowances import MOST_STORED
from qt import QtCore, QtNetwork, QtWebEngineCore, soon
from sessions.clearing import KINDS, Clearing
from sessions.session import sessions

# However full the disk is. Above that no site may have more than is still free.
LEAST_ALLOWED = MOST_STORED // 5
# They are looked at when so much of the disk was filled, by whomever. That is asked at every twentieth call.
STEP = MOST_STORED // 10
CALLS = 20
# Also after a minute: a little may come with every run.
FIRST_LOOK = 1200
LONGEST_LOOK_MS = 30_000
COUNTED = ",".join(KINDS[kind] for kind in ("databases", "workers", "caches"))

# Older engines count by host.
ASK = """import('chrome://quota-internals/quota_internals_browser_proxy.js').then(async module => {
  const engine = module.QuotaInternalsBrowserProxy.getInstance();
  const { entries } = await engine.retrieveBucketsTable();
  const known = new Set();
  const ofHost = async (host, type) => {
    if (known.has(host + type)) return 0;
    known.add(host + type);
    return (await engine.getHostUsageForInternals(host, type)).hostUsage;
  };
  const kept = [];
  for (const { storageKey, host, type, usage } of entries) {
    kept.push([storageKey, Number(usage ?? await ofHost(host, type))]);
  }
  console.log(JSON.stringify(kept));
})"""


class GreedySites:
    """Of all sessions that lie on the disk."""

    def __init__(self):
        self.calls = 0
        self.free = 0

    def look(self):
        self.calls += 1
        kept = [session for session in sessions.values() if session.folder is not None]
        if self.calls % CALLS != 0 or not kept:
            return
        free = shutil.disk_usage(kept[0].folder).free
        self.free = max(self.free, free)
        is_due = self.free - free > STEP or self.calls == FIRST_LOOK
        if is_due and any(session.clearings for session in kept):
            self.calls -= CALLS  # What is being cleared is still there: this look comes again.
        elif is_due:
            self.free = free
            for session in kept:
                Look(session)


class Look(QtWebEngineCore.QWebEnginePage):
    def __init__(self, session):
        super().__init__(session.profile, session.profile)
        self.session = session
        session.clearings.add(self)
        self.loadFinished.connect(lambda _: self.runJavaScript(ASK))
        self.load(QtCore.QUrl("chrome://quota-internals"))
        soon(self.end, LONGEST_LOOK_MS)

    def javaScriptConsoleMessage(self, _level, text, _line, _source):
        if text.startswith("["):
            judge(self.session, json.loads(text))
            soon(self.end)

    def end(self):
        if self in self.session.clearings:
            self.session.clearings.remove(self)
            self.deleteLater()


def judge(session, kept):
    sizes = collections.Counter()
    for key, size in kept:
        sizes[owner_of(key)] += size
    free = shutil.disk_usage(session.folder).free
    most = min(MOST_STORED, max(free, LEAST_ALLOWED))
    greedy = {site for site, size in sizes.items() if size > most}
    if not greedy:
        return
    for page in session.pages:
        if site_of(page.url().host()) in greedy:
            page.once_free(page.process.fall, waits=False)
    Clearing(session, [order_to_clear(key) for key, _ in kept if owner_of(key) in greedy])


def order_to_clear(key):
    # What a frame keeps within a page of another site; only newer engines have that apart.
    if "^" in key:
        return "Storage.clearDataForStorageKey", {"storageKey": key, "storageTypes": COUNTED}
    return "Storage.clearDataForOrigin", {"origin": key, "storageTypes": COUNTED}


def owner_of(key):
    """The page's site stands behind the frame's own address."""
    return site_of(QtCore.QUrl(key.split("^0")[-1]).host())


def site_of(host):
    """As somebody has registered it, with all names below."""
    parts = host.split(".")
    names = [".".join(parts[begin:]) for begin in range(len(parts) - 2, 0, -1)]
    return next((name for name in names if not parts[-1].isdigit() and is_owned(name)), host)


def is_owned(name):
    """Nobody has all of `co.il`, and no cookie is for it."""
    cookie = QtNetwork.QNetworkCookie(b"asked", b"")
    cookie.setDomain(f".{name}")
    place = QtCore.QUrl(f"https://any.{name}/")
    return QtNetwork.QNetworkCookieJar().setCookiesFromUrl([cookie], place)
