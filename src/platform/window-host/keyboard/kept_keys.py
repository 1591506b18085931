"""
Who types a PIN without looking types it also while a curtain stands before what is to go. The curtain
keeps the keys, and they go to the window that comes after it.
"""

import json

from keyboard.keys import press_key
from pages.scripts import APART
from pages.view import View
from qt import QtCore, QtWidgets, soon
from wire import operation

Application = QtWidgets.QApplication
# The system may take its time to give a new window the keyboard.
PATIENCE_MS = 2000


@operation("window.type")
def type_keys(keys):
    KeptKeys(json.loads(keys))


class KeptKeys(QtCore.QObject):
    def __init__(self, keys):
        super().__init__(Application.instance())
        self.keys = keys
        Application.instance().focusChanged.connect(self.look)
        soon(self.deleteLater, PATIENCE_MS)
        self.look()

    def look(self, *_):
        part = Application.focusWidget()
        # One that has just gone may have the keyboard for a moment longer.
        if part is None or not part.isVisible() or not isinstance(part.parent(), View):
            return
        keys, self.keys = self.keys, []
        # Only then has the page drawn what it was told before.
        part.parent().page().runJavaScript("0", APART, lambda _: type_into(part, keys))


def type_into(part, keys):
    for key, text in keys:
        press_key(part, key, text)
