"""Sessions: what pages share of storage, cookies, proxy and request rules."""

from cookies import Cookies
from downloads import take_download
from qt import QtCore, QtWebEngineCore
from wire import Numbered, Refusal, ask, operation

Profile = QtWebEngineCore.QWebEngineProfile
ResourceType = QtWebEngineCore.QWebEngineUrlRequestInfo.ResourceType
FRAME_TYPES = {
    ResourceType.ResourceTypeMainFrame: "main-frame",
    ResourceType.ResourceTypeSubFrame: "sub-frame",
}

sessions = Numbered()


class Session:
    """A profile of the engine with all that must live as long as it."""

    def __init__(self, number, folder):
        self.number = number
        # The application owns the profile, for it has to outlive its pages.
        application = QtCore.QCoreApplication.instance()
        if folder is None:
            self.profile = Profile(application)
        else:
            self.profile = Profile(f"session-{number}", application)
            self.profile.setPersistentStoragePath(folder)
            self.profile.setCachePath(folder + "/cache")
        self.cookies = Cookies(number, self.profile.cookieStore())
        self.requests = None
        self.pages = set()
        self.profile.downloadRequested.connect(lambda request: take_download(number, request))


class Requests(QtWebEngineCore.QWebEngineUrlRequestInterceptor):
    """Asks the main side about every request, WebSocket handshakes and workers' included."""

    def __init__(self, session):
        super().__init__()
        self.session = session

    def interceptRequest(self, request):
        url = request.requestUrl()
        if url.scheme() == "data":
            return
        verdict = ask(
            "session.request",
            session=self.session.number,
            url=url.toString(),
            method=bytes(request.requestMethod()).decode(),
            type=FRAME_TYPES.get(request.resourceType(), "other"),
            initiator=self.initiator_of(request),
        )
        if verdict["cancel"]:
            request.block(True)
            return
        for name, value in verdict["headers"].items():
            request.setHttpHeader(name.encode(), value.encode())

    def initiator_of(self, request):
        """The engine names none for what the main side loads, but neither for an opaque origin."""
        named = request.initiator()
        if not named.isEmpty():
            # For a WebSocket it is the page's whole address.
            return named.resolved(QtCore.QUrl("/")).toString().rstrip("/")
        is_own = request.resourceType() == ResourceType.ResourceTypeMainFrame and any(
            page.own_load == request.requestUrl() for page in self.session.pages
        )
        return "" if is_own else "null"


@operation("session.create")
def create(session, folder):
    sessions[session] = Session(session, folder)


@operation("session.watch-requests")
def watch_requests(session):
    entry = sessions[session]
    entry.requests = Requests(entry)
    entry.profile.setUrlRequestInterceptor(entry.requests)


@operation("session.clear")
def clear(session, what):
    profile = sessions[session].profile
    if what == "cookies":
        profile.cookieStore().deleteAllCookies()
    elif what == "cache":
        profile.clearHttpCache()
    else:
        raise Refusal("unsupported")


@operation("session.spelling")
def set_spelling(session, languages):
    profile = sessions[session].profile
    profile.setSpellCheckLanguages(languages)
    profile.setSpellCheckEnabled(bool(languages))


@operation("cookies.set")
def set_cookie(session, url, cookie):
    return sessions[session].cookies.set(QtCore.QUrl(url), cookie)


@operation("cookies.remove")
def remove_cookie(session, url, name):
    return sessions[session].cookies.remove(QtCore.QUrl(url), name)
