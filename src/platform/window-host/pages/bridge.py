"""The channel between the main side and a page's bridge scripts."""

from pages.scripts import APART, PAGE, run_in_every_document
from qt import QtCore, QtWebChannel, Signal, Slot
from wire import tell

WORLDS = {"page": PAGE, "apart": APART}


class Bridge(QtCore.QObject):
    """The end of the channel that the scripts speak to."""

    said = Signal(str)

    def __init__(self, page):
        super().__init__(page)
        self.page = page

    @Slot(str)
    def call(self, text):
        tell("page.said", page=self.page.number, text=text)

    def open(self, scripts):
        channel = QtWebChannel.QWebChannel(self.page)
        channel.registerObject("bridge", self)
        self.page.setWebChannel(channel, APART)
        numbers = self.metaObject()
        for script in scripts:
            text = script["text"].replace("%CALL%", str(numbers.indexOfMethod("call(QString)")))
            text = text.replace("%SAID%", str(numbers.indexOfMethod("said(QString)")))
            run_in_every_document(self.page, text, WORLDS[script["world"]])
