"""
The engine hears all pages in one row, so one that floods it holds up every other. Where it has long
worked and still not come to a small question of ours, the page from outside behind it is ended. So is
one for which it keeps ever more memory, as for every permission that a page has asked about.
"""

import itertools
import time

from page import pages
from processes import most_memory, own_memory, work_of
from qt import QtCore, QtNetwork, QtWebEngineCore

BEAT_MS = 250
# Of its thread's own work, so that a busy or sleeping computer is not blamed on a page.
MOST_SECONDS = 1.5
# Above what was there when the last page fell: its memory is given back only in time.
MORE_MEMORY = 2**30
NOWHERE = QtCore.QUrl("https://nowhere.invalid")

guards = []


def watch():
    """From now on there is a page from outside."""
    if not guards:
        guards.append(FloodGuard(QtCore.QCoreApplication.instance()))
    elif guards[0].is_ready:
        guards[0].beats.start()


class FloodGuard(QtCore.QObject):
    """The question is to keep a cookie, in a session that no page shares."""

    def __init__(self, parent):
        super().__init__(parent)
        self.is_ready = False
        self.asked = itertools.count()
        # When it was asked what it has not answered.
        self.asked_at = None
        self.is_late = False
        # What the process of each page had done when the engine was asked.
        self.work = {}
        self.most_memory = 0
        self.beats = QtCore.QTimer(self, interval=BEAT_MS)
        self.beats.timeout.connect(self._beat)
        self.profile = QtWebEngineCore.QWebEngineProfile(self)
        self.cookies = self.profile.cookieStore()
        self.cookies.cookieAdded.connect(self._answered)
        self.cookies.loadAllCookies()
        # The engine keeps none before some page has loaded.
        first = QtWebEngineCore.QWebEnginePage(self.profile, self)
        first.loadFinished.connect(lambda _loaded: self._begin(first))
        first.load(QtCore.QUrl("about:blank"))

    def _begin(self, first):
        first.deleteLater()
        self.is_ready = True
        self.beats.start()

    def _answered(self, _cookie):
        self.asked_at = None

    def _beat(self):
        if all(page.token is not None for page in pages.values()):
            self.asked_at = None
            self.beats.stop()
            return
        self._bound_memory()
        now = time.thread_time()
        if self.asked_at is None:
            self.asked_at, self.is_late = now, False
            self.work = work_of_pages()
        elif self.is_late:
            self.asked_at, self.is_late = now, False
            self._end_busiest()
        else:
            # Behind one long step of the host's own the answer may only wait to be heard.
            self.is_late = now - self.asked_at > MOST_SECONDS
        # Each time another: the engine may pass over what is as it was.
        question = QtNetwork.QNetworkCookie(b"asked", str(next(self.asked)).encode())
        self.cookies.setCookie(question, NOWHERE)

    def _bound_memory(self):
        memory = own_memory()
        if memory and memory < most_memory():
            self.most_memory = most_memory()
        elif memory > self.most_memory:
            self.most_memory = memory + MORE_MEMORY
            self._end_busiest()

    def _end_busiest(self):
        """Where that is a page of our own, no other has to pay for it."""
        done = {page: work - self.work.get(page, 0) for page, work in work_of_pages().items()}
        busiest = max(done, key=done.get, default=None)
        if busiest is not None and busiest.token is None:
            busiest.once_free(busiest.fall)


def work_of_pages():
    return {page: work_of(page.renderProcessPid()) for page in pages.values()}
