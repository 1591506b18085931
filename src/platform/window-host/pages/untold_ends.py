"""
Where a document has loaded just as the next one sets out, the engine tells of that end alone. When
the next one has loaded, only its own document knows.
"""

import time

from pages.scripts import APART
from qt import QtCore

AGAIN_MS = 50
# Nor does the engine tell that it came to nothing, as where it was a file to be saved.
COMES_WITHIN_SECONDS = 30
# What its server has answered, once it has loaded; engines before 2023 do not keep that.
ANSWER = """document.readyState === 'complete' &&
  (performance.getEntriesByType('navigation')[0]?.responseStatus || 200)"""


class UntoldEnd:
    def __init__(self, page, tell_finished, tell_cancelled):
        self.page = page
        self.tell_finished = tell_finished
        self.tell_cancelled = tell_cancelled
        self.looks = QtCore.QTimer(page, singleShot=True, interval=AGAIN_MS)
        self.looks.timeout.connect(self.look)
        self.is_due = False
        self.since = 0

    def wait(self):
        self.is_due, self.since = True, time.monotonic()
        self.looks.start()

    def look(self):
        if not self.is_due:
            return
        self.page.take_note()
        if not self.page.is_leaving_document():
            self.page.runJavaScript(ANSWER, APART, self.hear)
        elif time.monotonic() - self.since < COMES_WITHIN_SECONDS:
            self.looks.start()
        else:
            self.is_due = False
            self.tell_cancelled()

    def hear(self, answer):
        if self.is_due and answer:
            self.is_due = False
            self.tell_finished(answer)
        elif self.is_due:
            self.looks.start()
