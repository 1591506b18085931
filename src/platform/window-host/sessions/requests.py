"""What the pages of a session ask of the net, and whether they may."""

from addresses import origin_of, text_of
from limits import flood_guard
from limits.allowances import Allowance, is_too_long
from qt import QtCore, QtWebEngineCore
from sessions.session import sessions
from wire import ask, operation

ResourceType = QtWebEngineCore.QWebEngineUrlRequestInfo.ResourceType
FRAME_TYPES = {
    ResourceType.ResourceTypeMainFrame: "main-frame",
    ResourceType.ResourceTypeSubFrame: "sub-frame",
}


class Requests(QtWebEngineCore.QWebEngineUrlRequestInterceptor):
    """Asks the main side about every request, WebSocket handshakes and workers' included."""

    def __init__(self, session):
        super().__init__()
        self.session = session
        # Enough for a page with a thousand pictures, or a map that is dragged about: one that was
        # refused stays away. Each holds up all pages for a moment.
        self.allowance = Allowance(at_once=1000, a_second=200)

    def interceptRequest(self, request):
        url = request.requestUrl()
        if url.scheme() == "data":
            return
        if self.is_too_much(request):
            request.block(True)
            return
        if url.scheme() == "question" or text_of(url) == self.session.login["greeting"]:
            return
        if request.resourceType() in FRAME_TYPES:
            self.session.files.note(text_of(url), text_of(request.firstPartyUrl()))
        method = bytes(request.requestMethod()).decode()
        if request.resourceType() == ResourceType.ResourceTypeMainFrame:
            for page in self.session.pages:
                page.hear_request(url, method)
        verdict = ask(
            "session.request",
            session=self.session.number,
            url=text_of(url),
            method=method,
            type=FRAME_TYPES.get(request.resourceType(), "other"),
            initiator=self.initiator_of(request),
        )
        if verdict["cancel"]:
            request.block(True)
            return
        if "redirect" in verdict:
            request.redirect(QtCore.QUrl(verdict["redirect"]))
            return
        for name, value in verdict["headers"].items():
            request.setHttpHeader(name.encode(), value.encode())
        if self.session.client_hints is not None:
            self.session.client_hints.set_header(request)

    def is_too_much(self, request):
        """Told without asking anybody: a page could fill the computer's memory with the questions."""
        # What goes to another page altogether was allowed already, and may be the person's own wish.
        is_page = request.resourceType() == ResourceType.ResourceTypeMainFrame
        if is_page or not self.session.is_for_outside():
            return False
        flood_guard.look_closely()
        site = request.firstPartyUrl().host()
        return not self.allowance.suffices(site) or is_too_long(text_of(request.requestUrl()))

    def initiator_of(self, request):
        """The engine names none for what the main side loads, but neither for an opaque origin."""
        if not request.initiator().isEmpty():
            return origin_of(request.initiator())
        is_own = request.resourceType() == ResourceType.ResourceTypeMainFrame and any(
            page.own_load == request.requestUrl() for page in self.session.pages
        )
        return "" if is_own else "null"


@operation("session.watch-requests")
def watch_requests(session):
    entry = sessions[session]
    entry.requests = Requests(entry)
    entry.profile.setUrlRequestInterceptor(entry.requests)
