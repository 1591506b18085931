"""Downloads: the main side says where each one goes, or that it goes nowhere."""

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
    # Never ask the request for its page: the engine ends where the frame that wanted it is gone.
    if not session.may_download():
        request.cancel()
        return
    number = next(numbers)
    path = ask(
        "session.download",
        session=session.number,
        download=number,
        page=session.page_in_use(),
        url=text_of(request.url()),
        name=request.suggestedFileName(),
        type=request.mimeType(),
    )
    if path is None:
        request.cancel()
        tell("download.ended", download=number, how="cancelled")
        return
    downloads[number] = request
    request.setDownloadDirectory(os.path.dirname(path))
    request.setDownloadFileName(os.path.basename(path))
    for news in (request.receivedBytesChanged, request.totalBytesChanged):
        news.connect(lambda: _tell_progress(number, request))
    request.stateChanged.connect(lambda state: _tell_end(number, state))
    request.accept()


def _tell_progress(number, request):
    received, total = request.receivedBytes(), request.totalBytes()
    tell("download.progress", download=number, received=received, total=total)


def _tell_end(number, state):
    if state in ENDS and downloads.pop(number, None):
        tell("download.ended", download=number, how=ENDS[state])


@operation("download.cancel")
def cancel(download):
    downloads[download].cancel()
