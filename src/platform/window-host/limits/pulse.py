"""Whether a page's process still answers; the engine itself tells nobody."""

from pages.scripts import APART
from qt import QtCore
from questions.alerts import open_questions

BEAT_MS = 5000
# The person has sent the page elsewhere, and waits.
SOON_MS = 1000
# Counted, not timed: a computer that slept or had no time for anybody made no beats meanwhile.
MOST_MISSED = 3


class Pulse(QtCore.QObject):
    def __init__(self, page, tell):
        super().__init__(page)
        self.page = page
        self.tell = tell
        self.knock = None
        self.missed = 0
        # It was let rest, and will not answer before there is another document.
        self.rests = False
        self.beats = QtCore.QTimer(self, interval=BEAT_MS)
        self.beats.setTimerType(QtCore.Qt.TimerType.VeryCoarseTimer)
        self.beats.timeout.connect(self._beat)

    def begin(self):
        """There is another document, perhaps in another process: an old question gets no answer."""
        self._answered()
        self.beats.start()

    def hurry(self):
        if self.beats.isActive() and not self.is_silent():
            self.beats.setInterval(SOON_MS)

    def is_silent(self):
        return self.missed >= MOST_MISSED

    def end(self):
        self._answered()
        self.beats.stop()

    def give_up(self):
        self.rests, self.knock = True, object()
        if not self.is_silent():
            self.missed = MOST_MISSED
            self.tell(False)

    def _beat(self):
        if not self.page.isVisible() or open_questions(self.page.view):
            return
        if self.knock is None:
            self.knock = knock = object()
            self.page.runJavaScript("0", APART, lambda _: self.knock is knock and self._answered())
            return
        self.missed += 1
        if self.missed == MOST_MISSED:
            self.tell(False)

    def _answered(self):
        if self.is_silent():
            self.tell(True)
        self.knock, self.missed, self.rests = None, 0, False
        self.beats.setInterval(BEAT_MS)
