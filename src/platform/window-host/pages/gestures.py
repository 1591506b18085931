"""When the person last did something in a document: the engine tells nobody."""

import math
import time

from qt import BINDING, QtCore, QtGui, QtWidgets

Type = QtCore.QEvent.Type
LEFT = QtCore.Qt.MouseButton.LeftButton
NO_KEYS = QtCore.Qt.KeyboardModifier.NoModifier
RECENT_SECONDS = 5


class Gestures(QtCore.QObject):
    def __init__(self):
        super().__init__()
        self.forget()

    def forget(self):
        self.last = self.taken = -math.inf

    def has_none(self):
        return self.last == -math.inf

    def is_recent(self):
        return time.monotonic() - self.last < RECENT_SECONDS

    def take(self):
        """Whether they did: one act counts once, however much the page makes of it."""
        is_new = self.is_recent() and self.last != self.taken
        self.taken = self.last
        return is_new

    def eventFilter(self, widget, event):
        kind = event.type()
        is_key = kind == Type.KeyPress and event.key() != QtCore.Qt.Key.Key_Escape
        if is_key or kind in (Type.MouseButtonPress, Type.TouchEnd):
            self.last = time.monotonic()
        if kind in (Type.MouseButtonPress, Type.MouseButtonDblClick):
            widget.window().pressed_at = event.globalPosition().toPoint()
        return False


def click_again(place):
    """Repeats the user's click at this place of the screen, because something else has swallowed it."""
    part = QtWidgets.QApplication.widgetAt(place)
    if part is None:
        return
    if part.focusPolicy() & QtCore.Qt.FocusPolicy.ClickFocus:
        part.setFocus(QtCore.Qt.FocusReason.MouseFocusReason)
    # Each click needs a timestamp. Without it, Chromium takes a later click at the same place for a double
    # click. That would select a word, which the next key replaces. With PyQt6, only QtTest can set the
    # timestamp.
    if BINDING == "PyQt6":
        from PyQt6.QtTest import QTest

        QTest.mouseClick(part, LEFT, pos=part.mapFromGlobal(place))
        return
    at = part.mapFromGlobal(place).toPointF(), place.toPointF()
    for kind, held in ((Type.MouseButtonPress, LEFT), (Type.MouseButtonRelease, QtCore.Qt.MouseButton.NoButton)):
        event = QtGui.QMouseEvent(kind, *at, LEFT, held, NO_KEYS)
        event.setTimestamp(int(time.monotonic() * 1000))
        QtCore.QCoreApplication.sendEvent(part, event)


def activate_window_at(place):
    """
    Activates the window at this position of the screen. Called after a click that has only closed an open
    list or menu: the window manager doesn't notice such a click, so the keys would still go to the previous
    window.
    """
    part = QtWidgets.QApplication.widgetAt(place)
    if part is not None and not part.isActiveWindow():
        part.window().raise_()
        part.activateWindow()
