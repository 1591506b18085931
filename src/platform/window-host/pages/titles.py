"""A page may change its own title without an end, and nothing else would be heard any more."""

from qt import QtCore

# So many are told at once, in so long a time.
MOST, REST_MS = 10, 100


class PageTitles:
    def __init__(self, page, tell):
        self.page = page
        self.tell = tell
        self.told = [""]
        self.rest = QtCore.QTimer(page, singleShot=True, interval=REST_MS)
        self.rest.timeout.connect(self._tell_last)
        page.titleChanged.connect(lambda _: self._tell_new())

    def _tell_new(self):
        title = self.page.title()
        if title != self.told[-1] and len(self.told) <= MOST:
            self.told.append(title)
            self.tell(title)
            if not self.rest.isActive():
                self.rest.start()

    def _tell_last(self):
        del self.told[:-1]
        self._tell_new()
