"""
The lists, suggestions, calendars and tips that a page opens, each in a window of its own. Those of a page
from outside could cover the address bar, or what says whose page fills the screen.
"""

from pages.gestures import activate_window_at, click_again
from pages.visibility import UNSEEN, is_on_screen
from qt import QtCore, QtGui, QtWidgets, is_deleted, soon
from questions.above_page import is_asked_above

Type = QtCore.QEvent.Type
PRESSES = (Type.MouseButtonPress, Type.MouseButtonDblClick)
# Newer engines first draw one as large as they wanted it, and end at much more.
MOST_PIXELS = 2**26


class PageLists(QtCore.QObject):
    """Keeps the lists of a page inside its view. Closes them when the user goes to another page or window."""

    def __init__(self, view):
        super().__init__(view)
        self.view = view
        # While the page fills the screen, the notice that shows its site. No list may cover this notice.
        self.notice = None
        # A list that must not open, because newer versions of Chromium crash when they draw so large a list.
        self.endless = None
        # Position of the pointer when the list opened. The end of that click must not choose anything in the
        # list.
        self.opened_at = None
        view.installEventFilter(self)
        QtWidgets.QApplication.instance().focusChanged.connect(self._close_if_unused)
        QtWidgets.QApplication.instance().focusWindowChanged.connect(self._close_if_unused)

    def keep_off(self, notice):
        self.notice = notice
        self.close()

    def close(self):
        """Closes the list that is open, because it would get every key that the user presses."""
        popup = self._open_list()
        if popup is not None:
            close_popup(popup)

    def is_opening(self):
        """Returns whether Qt has created the widget of a list or calendar, but has not given it a size yet."""
        only_direct = QtCore.Qt.FindChildOption.FindDirectChildrenOnly
        widgets = self.view.findChildren(QtWidgets.QWidget, options=only_direct)
        return any(widget.width() == 0 and widget is not self.view.focusProxy() for widget in widgets)

    def _close_if_unused(self, *_):
        """Called when the keyboard focus moves, perhaps from this page to another one or to a PIN card."""
        if self._open_list() is not None and not self.view.receives_keys():
            self.close()

    def _open_list(self):
        popup = QtWidgets.QApplication.activePopupWidget()
        return popup if popup is not None and popup.parent() is self.view else None

    def eventFilter(self, part, event):
        kind = event.type()
        if part is self.view:
            if kind in (Type.Move, Type.Resize):
                self.close()
        elif kind in (Type.Move, Type.Resize, Type.MouseMove):
            if part.width() * part.height() > MOST_PIXELS:
                self.endless = part
            self._place(part)
            # Ignores this event if `_place` has changed the size again, because Qt sends another event for
            # that.
            return part is self.endless or (kind == Type.Resize and event.size() != part.size())
        elif kind == Type.Show:
            self.opened_at = QtGui.QCursor.pos()
            if part is self.endless or not self._may_open(part):
                self.endless = None
                refuse_popup(part)
                return True
        elif kind in (*PRESSES, Type.MouseButtonRelease):
            return self._keeps(part, event)
        return False

    def _may_open(self, popup):
        """
        Returns whether the page may open a list, calendar or tip now. A list gets every key that the user
        presses, even in other programs. So a page could read a PIN by opening one while the user types it.
        """
        if not self._room(popup).intersects(popup.geometry()):
            return False
        if is_tip(popup):
            return is_on_screen(self.view)
        return self.view.receives_keys() and not is_asked_above(self.view)

    def _keeps(self, opened, event):
        """
        Returns whether the list must not get this mouse event: it is the release of the click that has opened
        the list, or a click outside of it.
        """
        kind, place = event.type(), event.globalPosition().toPoint()
        if kind == Type.MouseButtonPress:
            self.opened_at = None
        if self.opened_at is not None:
            way = (place - self.opened_at).manhattanLength()
            if way < QtWidgets.QApplication.startDragDistance():
                return True
        if (self._room(opened) & opened.geometry()).contains(place):
            return False
        if kind in PRESSES:
            is_own = self.view.isAncestorOf(QtWidgets.QApplication.widgetAt(place))
            # Chromium itself closes most lists when it gets the press. If we closed them, a press on the
            # field of the list would open the list again.
            if not is_own or is_scrolled(opened):
                soon(opened.close)  # Not at once, because Qt still uses the list while it handles the press.
            QtCore.QTimer.singleShot(0, lambda: pass_click_on(place))
        return True

    def _room(self, opened):
        everything = self.view.screen().virtualGeometry()
        if not self.view.page().is_from_outside:
            return everything
        room = QtCore.QRect(self.view.mapToGlobal(QtCore.QPoint()), self.view.size())
        if self.notice is not None:
            room.setTop(room.top() + self.notice.geometry().bottom() + 1)
        if is_tip(opened):  # Beside the pointer, it harms nobody below the page.
            everything.setTop(room.top())
            return everything
        return room

    def _place(self, opened):
        room, wanted = self._room(opened), opened.geometry()
        wanted.setSize(wanted.size().boundedTo(self.view.screen().size()))
        place = self._beside_field if is_scrolled(opened) else place_whole
        placed = place(wanted, room)
        if placed != opened.geometry():
            opened.setGeometry(placed)
        hole = QtGui.QRegion(room.translated(-placed.topLeft()))
        opened.windowHandle().setMask(QtGui.QRegion() if room.contains(placed) else hole)

    def _beside_field(self, wanted, room):
        """
        Returns the place for suggestions, which must not cover the text that the user types. They are shortened
        below the field, or shown above it.
        """
        placed = wanted & room
        caret = self.view.focusProxy().inputMethodQuery(QtCore.Qt.InputMethodQuery.ImCursorRectangle)
        if caret is None:  # The page has opened the suggestions of a field without the keyboard focus.
            return placed
        top = self.view.mapToGlobal(caret.topLeft()).y()
        if placed.height() < min(wanted.height(), top - room.top()):
            wanted.moveBottom(top - 1)
            placed = wanted & room
        return placed


def pass_click_on(place):
    activate_window_at(place)
    click_again(place)


def close_popup(popup):
    """
    Closes a list. Sends it an Escape key press first, so that the page notices that its list was closed.
    """
    escape = QtCore.Qt.Key.Key_Escape, QtCore.Qt.KeyboardModifier.NoModifier
    QtCore.QCoreApplication.sendEvent(popup, QtGui.QKeyEvent(Type.KeyPress, *escape))
    popup.close()


def refuse_popup(popup):
    """
    Prevents a popup that Qt is about to show. Hiding it isn't enough, because Qt would open its window
    nevertheless and give it the keyboard focus.
    """
    flags = popup.windowFlags()
    popup.overrideWindowFlags(QtCore.Qt.WindowType.Tool)  # Only a `Popup` takes the keyboard.
    popup.setAttribute(UNSEEN)
    popup.hide()

    def close():
        if not is_deleted(popup):
            close_popup(popup)
        if not is_deleted(popup):  # The next list of the page may use it again.
            popup.overrideWindowFlags(flags)
            popup.setAttribute(UNSEEN, False)

    QtCore.QTimer.singleShot(0, close)


def is_tip(opened):
    return opened.windowType() == QtCore.Qt.WindowType.ToolTip


def is_scrolled(opened):
    """As suggestions are: Qt draws them, and nothing else but tips."""
    return isinstance(opened, QtWidgets.QFrame) and not is_tip(opened)


def place_whole(wanted, room):
    """The engine draws all of it. Where there is less room, what the person points to is seen."""
    pointer = QtGui.QCursor.pos()
    x = place_along(wanted.x(), wanted.width(), room.x(), room.width(), pointer.x())
    y = place_along(wanted.y(), wanted.height(), room.y(), room.height(), pointer.y())
    return QtCore.QRect(QtCore.QPoint(x, y), wanted.size())


def place_along(start, length, room, room_length, pointer):
    spare = room_length - length
    if spare >= 0:
        return min(max(start, room), room + spare)
    return room + round(spare * min(max((pointer - room) / room_length, 0), 1))
