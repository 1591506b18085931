"""Downloads: the main side says where each one goes, or that it goes nowhere."""

import contextlib
import itertools
import os

from addresses import text_of
from qt import QtWebEngineCore
from wire import Numbered, ask, operation, tell

State = QtWebEngineCore.QWebEngineDownloadRequest.DownloadState
ENDS = {
    State.DownloadCompleted: "completed",
    State.DownloadCancelled: "cancelled",
    State.DownloadInterrupted: "interrupted",
}

downloads = Numbered()
# The engine numbers them anew in every session.
numbers = itertools.count(1)


def take_download(session, request):
    """The engine keeps nothing of a request that nobody accepts."""
    known = session.downloads.get(request.id())
    if known is not None:
        known.take(request)
        return
    page = session.files.page_behind(request.url())
    site = page and session.files.site_behind(request.url(), page)
    may_come = session.files.may_come(page, site)
    if may_come is False:
        return
    number = next(numbers)
    used = page or session.files.page_in_use()
    path = ask(
        "session.download",
        session=session.number,
        download=number,
        page=used and used.number,
        url=text_of(request.url()),
        name=request.suggestedFileName(),
        type=request.mimeType(),
    )
    if path is None:
        tell("download.ended", download=number, how="cancelled")
        return
    download = Download(number, path, session)
    downloads[number] = session.downloads[request.id()] = download
    if may_come is None:
        download.is_held = True
        page.downloads.ask(download, site)
    download.take(request)


class Download:
    """The engine tries some times more by itself when one breaks off, each time by a new request."""

    def __init__(self, number, path, session):
        self.number = number
        self.path = path
        self.session = session
        self.request = None
        self.how = None
        # The person has still to let it come.
        self.is_held = False

    def take(self, request):
        self.request = request
        request.setDownloadDirectory(os.path.dirname(self.path))
        request.setDownloadFileName(os.path.basename(self.path))
        for news in (request.receivedBytesChanged, request.totalBytesChanged):
            news.connect(self.tell_progress)
        request.stateChanged.connect(self.change)
        request.accept()
        if self.is_held:
            request.pause()
            # A lock breaks it off like the others, and whoever wanted it hears so.
            self.tell_progress()

    def has_ended(self):
        return self.number not in downloads

    def let_come(self):
        self.is_held = False
        self.request.resume()
        if self.how is not None:  # A small one has come whole meanwhile.
            self.tell_end()

    def tell_progress(self):
        received, total = self.request.receivedBytes(), self.request.totalBytes()
        tell("download.progress", download=self.number, received=received, total=total)

    def change(self, state):
        if state in ENDS and self.how is None:
            self.how = ENDS[state]
            if not self.is_held:
                self.tell_end()

    def tell_end(self):
        tell("download.ended", download=self.number, how=self.how)
        if self.how != "interrupted":
            downloads.pop(self.number, None)
            self.session.downloads.pop(self.request.id(), None)
            self.request.deleteLater()  # Else the engine remembers it as long as its session.

    def go_on(self):
        """Where it broke off."""
        self.how = None
        self.request.resume()

    def cancel(self):
        self.is_held = False
        if self.how is None:
            self.request.cancel()
            return
        # The engine leaves what has come of it.
        for file in (self.path, self.path + ".download"):
            with contextlib.suppress(OSError):
                os.remove(file)
        self.how = "cancelled"
        self.tell_end()


@operation("download.cancel")
def cancel(download):
    downloads[download].cancel()


@operation("download.go-on")
def go_on(download):
    downloads[download].go_on()
