"""A window, which a page fills."""

import ctypes
import sys

from computer.displays import bounds_of
from files.print_dialog import PrintDialog
from keyboard.keys import tell_unused
from pages.page import pages
from pages.visibility import UNSEEN, is_on_screen
from qt import QtCore, QtGui, QtWidgets, soon
from windows import mac
from wire import Numbered, Refusal, tell

Edge = QtCore.Qt.Edge
Hint = QtCore.Qt.WindowType
State = QtCore.Qt.WindowState
# More than a title bar takes: above the edge of a small screen nobody could reach it.
TITLE_HEIGHT = 40
# A window manager brings a window up a moment after it was asked for, seldom this late.
SOON_MS = 15
MOST_COMING_MS = 300
# Of a window without a frame.
EDGE_WIDTH = 6
# Those that a window may lack.
STATES = {
    "minimize": State.WindowMinimized,
    "maximize": State.WindowMaximized,
    "enter-full-screen": State.WindowFullScreen,
}

windows = Numbered()
# The application's menu, and those of its actions that have shortcuts.
shared = {"menu": None, "actions": []}


class Window(QtWidgets.QWidget):
    def __init__(self, number, page, lacks):
        super().__init__()
        self.number = number
        self.page = page
        self.lacks = lacks
        self.title = ""
        self.resizable = True
        self.takes_input = True
        self.is_leaving = False
        self.last_press = QtCore.QElapsedTimer()
        # When its page tells of a press, a quick hand has the pointer somewhere else.
        self.pressed_at = QtCore.QPoint()
        # Where a menu was last asked for: by a key, the pointer is somewhere else.
        self.menu_place = None
        # Where it stays if it cannot be moved. Its new size may come long before its new place.
        self.placed = None
        self.resized = QtCore.QTimer(singleShot=True, interval=500)
        self.resized.timeout.connect(self._note_place)
        # How it filled the screen before it was minimized or went to full screen: Qt forgets it.
        self.before_minimized = State.WindowNoState
        self.was_minimized = False
        # For a moment the window system may call it a plain window, and then minimized once more.
        self.just_minimized = QtCore.QTimer(singleShot=True, interval=500)
        # It was wanted again before the window system had put it away.
        self.comes_back = False
        self.before_full_screen = State.WindowNoState
        self.before_simple_full_screen = None
        self.hidden_from_capture = False
        self.told = None
        # Many changes come together: a maximized window moves, grows and changes its state.
        self.news = QtCore.QTimer(singleShot=True, interval=0)
        self.news.timeout.connect(self._tell_change)
        # A view, in place of all that the page draws.
        self.filled_by = None
        # How it stood before: a lock in the middle of a film is to leave it there.
        self.before_filled = {}
        page.view.setParent(self)
        self.addActions(shared["actions"])

    def state(self):
        """For an answer or as news: the main side knows it from then on."""
        self.told = {
            "bounds": bounds_of(self.geometry()),
            "visible": self.is_wanted(),
            "minimized": self.isMinimized(),
            "maximized": self.isMaximized(),
            "fullScreen": self.isFullScreen(),
            "focused": self.is_wanted() and self.isActiveWindow(),
            **self.before_filled,
        }
        return self.told

    def _tell_change(self):
        before = self.told
        if self.state() != before:
            tell("window.changed", window=self.number, state=self.told)

    def event(self, event):
        self.news.start()
        handle = self.windowHandle()
        if event.type() == QtCore.QEvent.Type.WinIdChange and handle is not None:
            # The first page on the screen gives the window a new handle, which fills nothing yet
            # and knows no smaller place to come back to.
            if self.isMaximized():
                handle.setGeometry(self.normalGeometry())
            handle.setWindowStates(self.windowState())
            if self.hidden_from_capture:
                hide_from_capture(self, True)
            self.keep_unseen_apart()
        return super().event(event)

    def changeEvent(self, event):
        if event.type() != QtCore.QEvent.Type.WindowStateChange:
            return
        before = event.oldState()
        if self.isMinimized() and not before & State.WindowMinimized:
            if not self.just_minimized.isActive():
                self.before_minimized = before
                self.was_minimized = True
                self.comes_back = False
                self.just_minimized.start()
            elif self.comes_back:
                soon(self.come_up)
        if any(self.windowState() & STATES[name] for name in self.lacks if name in STATES):
            QtCore.QTimer.singleShot(0, lambda: self._take_back(before))

    def _take_back(self, before):
        """The window manager asked nobody; but a child goes along when its parent is minimized."""
        parent = self.parentWidget()
        if parent is None or not parent.isMinimized():
            self.become(before)

    def moveEvent(self, _event):
        if "move" in self.lacks:
            soon(self._stay)

    def _stay(self):
        """One that changes its size too was not moved: it grows, or fills the screen."""
        if not self.fills_screen() and self.size() == self.placed.size():
            self.setGeometry(self.placed)

    def _note_place(self):
        if not self.fills_screen():
            self.placed = self.geometry()

    def fills_screen(self):
        return self.isMaximized() or self.isFullScreen()

    def resizeEvent(self, _event):
        if self.number in windows:  # Else its page is gone, and it stays for a last moment.
            self.page.view.resize(self.size())
            self.lay_filling_view()
            self.resized.start()

    def grasped_edges(self):
        """Those of a window without a frame that the person has pressed."""
        has_frame = not self.windowFlags() & Hint.FramelessWindowHint
        if has_frame or self.fills_screen() or not self.resizable:
            return Edge(0)
        at, size = self.mapFromGlobal(self.pressed_at), self.size()
        distances = {
            Edge.LeftEdge: at.x(),
            Edge.TopEdge: at.y(),
            Edge.RightEdge: size.width() - at.x(),
            Edge.BottomEdge: size.height() - at.y(),
        }
        edges = Edge(0)
        for edge, distance in distances.items():
            if distance <= EDGE_WIDTH:
                edges |= edge
        return edges

    def pressed_twice(self):
        """As on the system's own title bars, the second press fills the screen."""
        is_second = self.last_press.isValid() and not self.last_press.hasExpired(
            QtWidgets.QApplication.doubleClickInterval()
        )
        self.last_press.invalidate() if is_second else self.last_press.start()
        return is_second

    def closeEvent(self, event):
        event.ignore()
        if "close" not in self.lacks:
            tell("window.closing", window=self.number)

    def hideEvent(self, event):
        if event.spontaneous():  # As when it is minimized.
            return
        for dialog in self.findChildren(PrintDialog):
            dialog.reject()
        self.setWindowTitle("")
        self.keep_unseen_apart()

    def showEvent(self, event):
        if is_on_screen(self) and not event.spontaneous():
            self.windowHandle().removeEventFilter(self)
            self.windowHandle().setFlags(self.windowFlags())
            self.setWindowTitle(self.title)

    def set_title(self, title):
        """Any program can list the titles, which may name a site: one that a lock has covered tells none."""
        self.title = title
        if is_on_screen(self):
            self.setWindowTitle(title)

    def keep_unseen_apart(self):
        """What a lock has covered goes on: other programs could read it, and write into it."""
        if not is_on_screen(self):
            self.windowHandle().installEventFilter(self)
            if sys.platform == "linux":
                # Qt tells screen readers of every window but these.
                self.windowHandle().setFlags(Hint.Popup)

    def eventFilter(self, _handle, event):
        """No hand has pressed or typed what comes to a window that is not seen."""
        return isinstance(event, (QtGui.QInputEvent, QtGui.QDropEvent))

    def keyPressEvent(self, event):
        """The engine hands on what a page does nothing with."""
        page = self.focused_page()
        page.view.pdf_reading.take_unused(event)
        if page is not self.page:
            tell_unused(page, event)

    def focused_page(self):
        """The page that the person works in: a view or the window's own."""
        for page in pages.values():
            if page.view.window() is self and page.view.has_keyboard():
                return page
        return self.page

    def paint_unseen(self):
        """Else a window that waits to be seen would come up blank, while its page begins to paint."""
        if not self.isVisible():
            self.setAttribute(UNSEEN)
            self.show()

    def come_up(self):
        self.comes_back = True
        if self.isMinimized():
            self.restore()
        self.come_on_screen()

    def come_on_screen(self):
        if self.testAttribute(UNSEEN):
            self.hide()
            self.setAttribute(UNSEEN, False)
        if self.was_minimized and not self.isVisible() and not self.isMinimized():
            self._come_up_plain()
        self.show()

    def _come_up_plain(self):
        """Once the window manager brought it back, Qt on X11 still asks for it minimized the next time."""
        self.was_minimized = False
        if QtGui.QGuiApplication.platformName() == "xcb":
            states = self.windowHandle().windowStates()
            self.windowHandle().setWindowStates(states ^ State.WindowFullScreen)
            self.windowHandle().setWindowStates(states)

    def is_wanted(self):
        return is_on_screen(self) and not self.is_leaving

    def is_coming(self):
        is_asked_for = self.is_wanted() and not self.isMinimized()
        return is_asked_for and not self.windowHandle().isExposed()

    def leave(self):
        self.is_leaving = True
        once_replaced(lambda: self.is_leaving and self.hide())

    def minimize(self):
        self.comes_back = False
        self.setWindowState(self.windowState() | State.WindowMinimized)

    def maximize(self):
        self.setWindowState(State.WindowMaximized)

    def zoom(self):
        (self.restore if self.fills_screen() else self.maximize)()

    def restore(self):
        self.become(self.before_minimized if self.isMinimized() else State.WindowNoState)

    def can_be_filled(self):
        return self.filled_by is None and "enter-full-screen" not in self.lacks

    def fill_with(self, view):
        before, self.filled_by = self.filled_by, view
        kept = ("bounds", "maximized", "fullScreen")
        self.before_filled = {name: self.told[name] for name in kept} if view else {}
        if before is self.page.view:
            before.lower()  # Its views lie above it.
        elif before is not None:
            before.setGeometry(before.placed)
        self.lay_filling_view()

    def lay_filling_view(self):
        if self.filled_by is not None:
            self.filled_by.setGeometry(self.rect())
            self.filled_by.raise_()

    def is_full_or_minimized(self):
        return self.isFullScreen() or self.isMinimized()

    def enter_full_screen(self):
        if not self.isFullScreen():
            self.before_full_screen = self.windowState() & ~State.WindowMinimized
            self.setWindowState(State.WindowFullScreen)

    def leave_full_screen(self):
        if self.isFullScreen():
            self.become(self.before_full_screen)

    def enter_simple_full_screen(self):
        if self.before_simple_full_screen is None:
            self.before_simple_full_screen = self.geometry(), self.windowFlags()
            change_flags(self, self.windowFlags() | Hint.FramelessWindowHint)
            self.setGeometry(self.screen().geometry())
            make_room_for_full_ones()

    def leave_simple_full_screen(self):
        if self.before_simple_full_screen is not None:
            geometry, flags = self.before_simple_full_screen
            self.before_simple_full_screen = None
            change_flags(self, flags)
            self.setGeometry(geometry)
            make_room_for_full_ones()

    def become(self, state):
        self.resized.stop()  # It still has the size that it leaves.
        self.setWindowState(state)
        self.activateWindow()

    def place(self, x, y, width, height):
        asked_for = QtCore.QRect(x, y, width, height)
        has_title = not self.windowFlags() & Hint.FramelessWindowHint
        if has_title:
            y, height = below_title(asked_for)
        if not self.resizable:
            self.setFixedSize(width, height)
        self.placed = QtCore.QRect(x, y, width, height)
        if self.isMaximized():  # Else newer Qt keeps the place for later.
            self.setWindowState(self.windowState() & ~State.WindowMaximized)
        if self.geometry() == self.placed and not self.screen().geometry().contains(self.placed):
            # Across displays, a window manager may have heeded its size alone. Qt would ask only once.
            self.setGeometry(self.placed.translated(0, 1))
        self.setGeometry(self.placed)
        # Beside its title bar there is no room left: only the window manager lays both exactly.
        if has_title and self.resizable and asked_for.contains(free_around(asked_for)):
            self.maximize()


def once_replaced(run):
    """Runs it when what takes the window's place is seen, else the desktop would shine through."""
    waited = QtCore.QElapsedTimer()
    waited.start()

    def look():
        is_one_coming = any(window.is_coming() for window in windows.values())
        if is_one_coming and not waited.hasExpired(MOST_COMING_MS):
            QtCore.QTimer.singleShot(SOON_MS, look)
        else:
            run()

    QtCore.QTimer.singleShot(SOON_MS, look)


def make_room_for_full_ones():
    """The menu bar and the Dock of macOS would lie above them."""
    if sys.platform == "darwin":
        mac.hide_bars(any(window.before_simple_full_screen for window in windows.values()))


def change_flags(window, flags):
    """Without taking the window away for a moment, as Qt's widgets would."""
    window.overrideWindowFlags(flags)
    window.windowHandle().setFlags(flags)
    window.keep_unseen_apart()


def hide_from_capture(window, hidden):
    if sys.platform == "win32":
        only_on_screen = 0x11
        handle, affinity = ctypes.c_void_p(int(window.winId())), only_on_screen if hidden else 0
        if not ctypes.windll.user32.SetWindowDisplayAffinity(handle, affinity):
            raise ctypes.WinError()
    elif sys.platform == "darwin":
        mac.hide_from_capture(int(window.winId()), hidden)
    elif hidden:
        raise Refusal("unsupported")
    window.hidden_from_capture = hidden


def free_around(bounds):
    """What windows may cover of the screen that the bounds lie on."""
    screens = QtGui.QGuiApplication
    return (screens.screenAt(bounds.center()) or screens.primaryScreen()).availableGeometry()


def below_title(bounds):
    """Where a window without a frame reaches the top, one with a title bar cannot stand."""
    missing = max(0, free_around(bounds).y() + TITLE_HEIGHT - bounds.y())
    return bounds.y() + missing, max(bounds.height() - missing, 1)
