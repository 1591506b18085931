"""Removing what the pages of a session have stored, while they live."""

import json

from pages import kept_histories
from qt import QtCore, QtWebEngineCore, soon
from sessions.session import Profile, sessions
from wire import Later, operation

SECONDS = 30
KINDS = {
    "cookies": "cookies",
    "local": "local_storage",
    "databases": "indexeddb,websql,file_systems",
    "workers": "service_workers",
    "caches": "cache_storage",
}
# The engine loses what it is asked before it listens: so it is first asked for its name, until it
# answers.
ASK = """if (!globalThis.isAsked) {
  globalThis.isAsked = true;
  const ask = (id, method, params = {}) =>
    InspectorFrontendHost.sendMessageToBackend(JSON.stringify({ id, method, params }));
  const orders = %s;
  let awaited = 1e6;
  let outcome = 'cleared';
  const knocks = setInterval(() => ask(awaited, 'Browser.getVersion'), 100);
  DevToolsAPI.dispatchMessage = message => {
    const { id, error } = typeof message === 'string' ? JSON.parse(message) : message;
    if (id !== awaited) return;
    clearInterval(knocks);
    if (error) outcome = 'failed';
    awaited += 1;
    if (orders.length > 0) ask(awaited, ...orders.shift());
    else console.log(outcome);
  };
}"""


class Clearing(QtWebEngineCore.QWebEnginePage):
    """Only the engine's tools for developers can do that; they open no port and see an empty page."""

    def __init__(self, session, orders):
        self.own_profile = Profile(QtCore.QCoreApplication.instance())
        super().__init__(self.own_profile, self.own_profile)
        self.session = session
        self.later = Later(SECONDS)
        self.empty = QtWebEngineCore.QWebEnginePage(session.profile, session.profile)
        self.loadFinished.connect(lambda _: self.runJavaScript(ASK % json.dumps(orders)))
        self.empty.setDevToolsPage(self)
        session.clearings.add(self)
        soon(self.end, SECONDS * 1000)

    def javaScriptConsoleMessage(self, _level, text, _line, _source):
        if text == "cleared":
            self.later.answer()
        elif text == "failed":
            self.later.refuse("failed", "the engine could not clear it")
        else:
            return
        soon(self.end)

    def end(self):
        if self in self.session.clearings:
            self.session.clearings.remove(self)
            self.empty.setDevToolsPage(None)
            for part in (self.empty, self, self.own_profile):
                part.deleteLater()


@operation("session.clear-stored")
def clear_stored(session, origin, kinds):
    kept_histories.forget(sessions[session])
    what = {"origin": origin or "*", "storageTypes": ",".join(KINDS[kind] for kind in kinds)}
    return Clearing(sessions[session], [("Storage.clearDataForOrigin", what)]).later


@operation("session.clear-cache")
def clear_cache(session):
    """The engine's plain call would cut its open pages off from the net."""
    return Clearing(sessions[session], [("Network.clearBrowserCache", {})]).later
