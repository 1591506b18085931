"""
The engine hears all pages in one row, so one that floods it holds up every other. Where it is late with
a small question of ours, the page from outside behind it rests until all that it sent is done. If that
takes long all the same, the page is ended. So is one for which the engine keeps ever more memory, as
for every permission that a page has asked about.
"""

import itertools
import time

from limits.drawing import Drawing
from limits.greedy_sites import GreedySites
from limits.open_files import OpenFiles
from limits.processes import let_go_on, let_rest, most_memory, own_memory, work_of
from pages.page import pages
from qt import QtCore, QtNetwork, QtWebEngineCore
from sessions.session import own_processes

BEAT_MS = 50
# While a page may be about to flood it, and for so many beats after.
CLOSE_BEAT_MS = 10
CLOSE_BEATS = 20
# All of its thread's own work, so that a busy or sleeping computer is not blamed on a page: in a beat,
# or an idle engine is asked nothing; with a question open, or no page has to rest; and in all while
# it was late, of which some is forgiven with every second.
LEAST_IN_BEAT = 0.01
LEAST_SECONDS = 0.005
MOST_SECONDS = 3
FORGIVEN_SHARE = 0.1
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


def look_closely():
    """A page from outside has asked for something, perhaps for the first of thousands."""
    for guard in guards:
        guard.look_closely()


def end():
    """A page that rests would outlive the program."""
    for guard in guards:
        guard.stop()


class FloodGuard(QtCore.QObject):
    """The question is to keep a cookie, in a session that no page shares."""

    def __init__(self, parent):
        super().__init__(parent)
        self.is_ready = False
        self.numbers = itertools.count()
        # How long this thread had worked when it asked what is still open, by the questions' numbers.
        self.asked = {}
        self.worked = 0
        self.last_beat = 0
        # What it worked while it was late.
        self.late = 0
        # What the process of each page had done when the engine was last free.
        self.work = {}
        # The process that rests.
        self.resting = None
        self.close_beats = 0
        self.most_memory = 0
        self.files = OpenFiles()
        self.sites = GreedySites()
        self.drawing = Drawing()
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

    def look_closely(self):
        self.close_beats = CLOSE_BEATS
        self._set_pace(CLOSE_BEAT_MS)

    def stop(self):
        self.beats.stop()
        self.go_on()
        self.drawing.end()

    def go_on(self):
        process, self.resting = self.resting, None
        if process is not None:
            let_go_on(process)

    def _set_pace(self, ms):
        if self.beats.interval() != ms:  # It would begin anew, and in a flood never end.
            self.beats.setInterval(ms)

    def _begin(self, first):
        first.deleteLater()
        self.is_ready = True
        self.beats.start()

    def _answered(self, cookie):
        """The engine has come to all that it was told before this question too."""
        answered = int(bytes(cookie.value()))
        self.asked = {number: at for number, at in self.asked.items() if number > answered}
        if not self.asked:
            self.go_on()

    def _beat(self):
        if not any(page.is_from_outside for page in pages.values()):
            self.asked.clear()
            self.stop()
            return
        self.drawing.look()
        self.sites.look()
        self.late = max(0, self.late - FORGIVEN_SHARE * self.beats.interval() / 1000)
        last, self.last_beat = self.last_beat, time.thread_time()
        # Behind one long step of the host's own the answer may only wait to be heard.
        step = min(self.last_beat - last, BEAT_MS / 1000)
        greedy = self.files.greediest(page for page in pages.values() if page.is_from_outside)
        if greedy is not None:
            greedy.once_free(greedy.process.fall, waits=False)
        if not self.asked and self.close_beats < 0 and step < LEAST_IN_BEAT:
            return
        self._bound_memory()
        self.worked += step
        waits = self.worked - next(iter(self.asked.values()), self.worked)
        if waits > LEAST_SECONDS:
            self.look_closely()
            self.late += step
            if self.late < MOST_SECONDS:
                self._let_rest()
            else:
                self.late = 0
                self._end_busiest()
        if not self.asked:
            self.work = self._work_of_pages()
        self.close_beats -= 1
        if self.close_beats < 0:
            self._set_pace(BEAT_MS)
        # Each time another: the engine may pass over what is as it was.
        number = next(self.numbers)
        self.asked[number] = self.worked
        question = QtNetwork.QNetworkCookie(b"asked", str(number).encode())
        self.cookies.setCookie(question, NOWHERE)
        # No page pays for what this took, the more the more pages there are.
        self.last_beat = time.thread_time()

    def _bound_memory(self):
        memory = own_memory()
        if memory and memory < most_memory():
            self.most_memory = most_memory()
        elif memory > self.most_memory:
            self.most_memory = memory + MORE_MEMORY
            self._end_busiest()

    def _let_rest(self):
        if self.resting in own_processes():
            self.go_on()  # One of our own pages has been loaded in it since.
        busiest = self._busiest()
        if self.resting is None and busiest is not None and not busiest.process.is_shared():
            process = busiest.renderProcessPid()
            if let_rest(process):
                self.resting = process

    def _end_busiest(self):
        busiest = self._busiest()
        if busiest is not None:
            busiest.once_free(busiest.process.fall, waits=False)

    def _busiest(self):
        """
        Returns the external page whose process has used the most CPU time, or None if the process of one of
        our own pages has used more. If an external page and one of our own share that process, it returns the
        external page.
        """
        done = {page: work - self.work.get(page, 0) for page, work in self._work_of_pages().items()}
        rank = lambda page: (done[page], done[page] > 0 and page.process.is_shared())
        busiest = max(done, key=rank, default=None)
        return busiest if busiest is not None and busiest.is_from_outside else None

    def _work_of_pages(self):
        processes = {page: page.renderProcessPid() for page in pages.values()}
        at_rest = self.drawing.resting  # Whoever let one of them go on would wake it.
        return {page: work_of(one) for page, one in processes.items() if one not in at_rest}
