"""Ctrl and an arrow, and Alt and a letter, in a text. On a Mac, Option goes by words and writes signs."""

from keyboard.keys import CONTROL, IS_MAC
from pages.scripts import APART, run_in_every_document
from qt import QtCore

ARROWS = (QtCore.Qt.Key.Key_Left, QtCore.Qt.Key.Key_Right)

WRITE_NOTHING = """addEventListener('keypress', event => {
  if (event.altKey && !event.ctrlKey && !event.metaKey) event.preventDefault();
}, true);"""


def prepare(profile):
    if not IS_MAC:
        run_in_every_document(profile, WRITE_NOTHING, APART, frames=True)


class WordSteps(QtCore.QObject):
    """
    Qt would have the engine go to the next word or the one before, which in Hebrew and Arabic is the wrong
    way. By itself the engine goes where the arrow points.
    """

    def eventFilter(self, _part, event):
        is_order = event.type() == QtCore.QEvent.Type.ShortcutOverride and not IS_MAC
        return is_order and event.key() in ARROWS and bool(event.modifiers() & CONTROL)
