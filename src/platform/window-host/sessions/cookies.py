"""The cookies of a session: setting them, and telling every change of them."""

from qt import QtCore, QtNetwork
from wire import Later, tell

Cookie = QtNetwork.QNetworkCookie
SameSite = Cookie.SameSite
SAME_SITE = {"none": SameSite(1), "lax": SameSite(2), "strict": SameSite(3)}

# The engine removes an overwritten cookie and then adds the new one, which takes it a moment: a long
# one on a busy computer, and a session that seems lost closes the workspace.
OVERWRITE_MS = 1000
CHANGE_SECONDS = 5


class Cookies:
    def __init__(self, session, store):
        self.session = session
        self.store = store
        self.known = {}
        self.changes = []
        self.awaited = []
        self.cleared = None
        self.overwrite = QtCore.QTimer(singleShot=True, interval=OVERWRITE_MS)
        self.overwrite.timeout.connect(self._tell_changes)
        store.cookieAdded.connect(lambda cookie: self._changed(cookie, removed=False))
        store.cookieRemoved.connect(lambda cookie: self._changed(cookie, removed=True))
        # Without this the engine tells no changes at all.
        store.loadAllCookies()

    def set(self, url, facts):
        """Answers once the change is told; one that has expired only takes the old one away."""
        expires = facts["expires"]
        expired = expires is not None and expires <= QtCore.QDateTime.currentMSecsSinceEpoch()
        if expired and not self._has(url, facts["name"]):
            return None
        self.store.setCookie(_cookie_of(facts), url)
        return self._await(facts["name"], removed=expired)

    def remove(self, url, name):
        if not self._has(url, name):
            return None
        self.store.deleteCookie(Cookie(name.encode(), b""), url)
        return self._await(name, removed=True)

    def clear(self):
        if not self.known:
            return None
        self.cleared = Later(seconds=CHANGE_SECONDS)
        self.store.deleteAllCookies()
        return self.cleared

    def _has(self, url, name):
        host = "." + url.host()
        return any(
            known == name and (domain == url.host() or host.endswith("." + domain.lstrip(".")))
            for known, domain, _path in self.known
        )

    def _await(self, name, removed):
        later = Later(seconds=CHANGE_SECONDS)
        self.awaited.append((name, removed, later))
        return later

    def _changed(self, cookie, removed):
        facts = _facts_of(cookie)
        key = facts["name"], facts["domain"], facts["path"]
        # Newer engines tell one that was set to what it is as removed twice.
        if {"cookie": facts, "removed": True} in self.changes:
            removed = False
        if removed:
            self.known.pop(key, None)
        else:
            self.known[key] = facts
        self.changes.append({"cookie": facts, "removed": removed})
        if removed and not self._removes(facts["name"]):
            self.overwrite.start()
        else:
            self._tell_changes()

    def _removes(self, name):
        """The main side itself takes it away, so nothing will follow."""
        orders = [later for *what, later in self.awaited if what == [name, True]]
        return any(not later.has_ended() for later in [*orders, self.cleared] if later is not None)

    def _tell_changes(self):
        self.overwrite.stop()
        changes, self.changes = self.changes, []
        tell("cookies.changed", session=self.session, changes=changes)
        for change in changes:
            self._answer(change["cookie"]["name"], change["removed"])
        if self.cleared is not None and not self.known:
            self.cleared.answer()

    def _answer(self, name, removed):
        # A cookie that the engine refused was never told; nobody waits for it any more.
        self.awaited = [entry for entry in self.awaited if not entry[2].has_ended()]
        for entry in self.awaited:
            if entry[:2] == (name, removed):
                self.awaited.remove(entry)
                entry[2].answer()
                return


def _cookie_of(facts):
    cookie = Cookie(facts["name"].encode(), facts["value"].encode())
    cookie.setDomain(facts["domain"])
    cookie.setPath(facts["path"])
    cookie.setSecure(facts["secure"])
    cookie.setHttpOnly(facts["httpOnly"])
    cookie.setSameSitePolicy(SAME_SITE[facts["sameSite"]])
    if facts["expires"] is not None:
        cookie.setExpirationDate(QtCore.QDateTime.fromMSecsSinceEpoch(facts["expires"]))
    return cookie


def _facts_of(cookie):
    policy = cookie.sameSitePolicy()
    return {
        "name": bytes(cookie.name()).decode(errors="replace"),
        "value": bytes(cookie.value()).decode(errors="replace"),
        "domain": cookie.domain(),
        "path": cookie.path(),
        "secure": cookie.isSecure(),
        "httpOnly": cookie.isHttpOnly(),
        # The engine treats a cookie that says nothing as lax.
        "sameSite": next((word for word, value in SAME_SITE.items() if value == policy), "lax"),
        "expires": None if cookie.isSessionCookie() else cookie.expirationDate().toMSecsSinceEpoch(),
    }
