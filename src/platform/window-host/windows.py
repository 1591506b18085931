"""Windows, each filled by a page, and the views that stand above that page."""

import ctypes
import sys

import mac
from page_view import UNSEEN, is_on_screen
from pages import destroy_page, pages
from qt import QtCore, QtGui, QtWidgets
from wire import Numbered, Refusal, operation, tell

Qt = QtCore.Qt
Edge = Qt.Edge
Hint = Qt.WindowType
State = Qt.WindowState
# What Qt takes for no limit.
LARGEST = 0xFFFFFF
# More than a title bar takes: above the edge of a small screen nobody could reach it.
TITLE_HEIGHT = 40
# A window manager brings a window up a moment after it was asked for, seldom this late.
SOON_MS = 15
MOST_COMING_MS = 300
# Of a window without a frame.
EDGE_WIDTH = 6
# The states that a window may lack, and the buttons of its frame.
STATES = {
    "minimize": State.WindowMinimized,
    "maximize": State.WindowMaximized,
    "enter-full-screen": State.WindowFullScreen,
}
BUTTONS = {
    "minimize": Hint.WindowMinimizeButtonHint,
    "maximize": Hint.WindowMaximizeButtonHint,
    "close": Hint.WindowCloseButtonHint,
}

windows = Numbered()
# The application's menu, and those of its actions that have shortcuts.
shared = {"menu": None, "actions": []}


def bounds_of(rectangle):
    return dict(zip(("x", "y", "width", "height"), rectangle.getRect()))


class Window(QtWidgets.QWidget):
    def __init__(self, number, page, lacks):
        super().__init__()
        self.number = number
        self.page = page
        self.lacks = lacks
        self.resizable = True
        self.takes_input = True
        self.is_leaving = False
        self.last_press = QtCore.QElapsedTimer()
        # Where it stays if it cannot be moved. Its new size may come long before its new place.
        self.placed = None
        self.resized = QtCore.QTimer(singleShot=True, interval=500)
        self.resized.timeout.connect(self._note_place)
        # How it filled the screen before it was minimized or went to full screen: Qt forgets it.
        self.before_minimized = State.WindowNoState
        # For a moment the window system may call it a plain window, and then minimized once more.
        self.just_minimized = QtCore.QTimer(singleShot=True, interval=500)
        self.before_full_screen = State.WindowNoState
        self.before_simple_full_screen = None
        self.hidden_from_capture = False
        self.told = None
        # Many changes come together: a maximized window moves, grows and changes its state.
        self.news = QtCore.QTimer(singleShot=True, interval=0)
        self.news.timeout.connect(self._tell_change)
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
        return super().event(event)

    def changeEvent(self, event):
        if event.type() != QtCore.QEvent.Type.WindowStateChange:
            return
        before = event.oldState()
        is_new = not before & State.WindowMinimized and not self.just_minimized.isActive()
        if self.isMinimized() and is_new:
            self.before_minimized = before
            self.just_minimized.start()
        if any(self.windowState() & STATES[name] for name in self.lacks if name in STATES):
            QtCore.QTimer.singleShot(0, lambda: self._take_back(before))

    def _take_back(self, before):
        """The window manager asked nobody; but a child goes along when its parent is minimized."""
        parent = self.parentWidget()
        if parent is None or not parent.isMinimized():
            self.become(before)

    def moveEvent(self, _event):
        if "move" in self.lacks:
            QtCore.QTimer.singleShot(0, self._stay)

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
            self.resized.start()

    def grasped_edges(self):
        """Those of a window without a frame that the pointer holds."""
        has_frame = not self.windowFlags() & Hint.FramelessWindowHint
        if has_frame or self.fills_screen() or not self.resizable:
            return Edge(0)
        at, size = self.mapFromGlobal(QtGui.QCursor.pos()), self.size()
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

    def focused_page(self):
        """The page that the person works in: a view or the window's own."""
        focus = self.focusWidget()
        for page in pages.values():
            if focus is not None and page.view.isAncestorOf(focus):
                return page
        return self.page

    def paint_unseen(self):
        """Else a window that waits to be seen would come up blank, while its page begins to paint."""
        if not self.isVisible():
            self.setAttribute(UNSEEN)
            self.show()

    def come_up(self):
        if self.isMinimized():
            self.restore()
        self.come_on_screen()

    def come_on_screen(self):
        if self.testAttribute(UNSEEN):
            self.hide()
            self.setAttribute(UNSEEN, False)
        self.show()

    def is_wanted(self):
        return is_on_screen(self) and not self.is_leaving

    def is_coming(self):
        is_asked_for = self.is_wanted() and not self.isMinimized()
        return is_asked_for and not self.windowHandle().isExposed()

    def leave(self):
        self.is_leaving = True
        once_replaced(lambda: self.is_leaving and self.hide())

    def minimize(self):
        self.setWindowState(self.windowState() | State.WindowMinimized)

    def maximize(self):
        self.setWindowState(State.WindowMaximized)

    def zoom(self):
        (self.restore if self.isMaximized() else self.maximize)()

    def restore(self):
        self.become(self.before_minimized if self.isMinimized() else State.WindowNoState)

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

    def leave_simple_full_screen(self):
        if self.before_simple_full_screen is not None:
            geometry, flags = self.before_simple_full_screen
            self.before_simple_full_screen = None
            change_flags(self, flags)
            self.setGeometry(geometry)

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


def share_actions(menu, actions):
    if shared["menu"] is not None:
        shared["menu"].deleteLater()  # Its actions leave the windows with it.
    shared.update(menu=menu, actions=[entry for entry in actions if not entry.shortcut().isEmpty()])
    for window in windows.values():
        window.addActions(shared["actions"])


def set_minimum(window, size):
    if window.resizable:
        window.setMinimumSize(size["width"], size["height"])


def set_maximum(window, size):
    if window.resizable:
        window.setMaximumSize(size["width"] or LARGEST, size["height"] or LARGEST)


def stand_above(window, parent):
    visible, bounds = window.isVisible(), window.geometry()
    flags = window.windowFlags()
    if flags & Hint.WindowType_Mask != Hint.Tool:
        # Window managers keep only dialogs and tools above another window.
        kind = Hint.Window if parent is None else Hint.Dialog
        flags = flags & ~Hint.WindowType_Mask | kind
    if parent is not None:
        # Its first page gives a window a new handle, with which the windows above it would be lost.
        windows[parent].page.runJavaScript("")
    window.setParent(None if parent is None else windows[parent], flags)
    window.setGeometry(bounds)
    window.winId()
    if visible:
        window.show()


def set_enabled(window, enabled):
    """Qt takes the windows above it along, though they are what the person is to use."""
    window.takes_input = enabled
    window.setEnabled(enabled)
    for other in windows.values():
        if other.parentWidget() is window:
            other.setEnabled(other.takes_input)


def stay_on_top(window, on):
    others = window.windowFlags() & ~Hint.WindowStaysOnTopHint
    change_flags(window, others | Hint.WindowStaysOnTopHint if on else others)


def change_flags(window, flags):
    """Without taking the window away for a moment, as Qt's widgets would."""
    window.overrideWindowFlags(flags)
    window.windowHandle().setFlags(flags)


def hide_from_capture(window, hidden):
    if sys.platform == "win32":
        only_on_screen = 0x11
        affinity = only_on_screen if hidden else 0
        ctypes.windll.user32.SetWindowDisplayAffinity(int(window.winId()), affinity)
    elif sys.platform == "darwin":
        mac.hide_from_capture(int(window.winId()), hidden)
    elif hidden:
        raise Refusal("unsupported")
    window.hidden_from_capture = hidden


FEATURES = {
    "title": Window.setWindowTitle,
    "minimum": set_minimum,
    "maximum": set_maximum,
    "parent": stand_above,
    "enabled": set_enabled,
    "alwaysOnTop": stay_on_top,
    "hiddenFromCapture": hide_from_capture,
}


def set_features(window, features):
    for name, value in features.items():
        FEATURES[name](window, value)


def free_around(bounds):
    """What windows may cover of the screen that the bounds lie on."""
    screens = QtGui.QGuiApplication
    return (screens.screenAt(bounds.center()) or screens.primaryScreen()).availableGeometry()


def below_title(bounds):
    """Where a window without a frame reaches the top, one with a title bar cannot stand."""
    missing = max(0, free_around(bounds).y() + TITLE_HEIGHT - bounds.y())
    return bounds.y() + missing, max(bounds.height() - missing, 1)


def middle_of_screen(width, height, has_title):
    free = QtGui.QGuiApplication.primaryScreen().availableGeometry()
    if has_title and width < free.width():
        height = min(height, free.height() - 2 * TITLE_HEIGHT)
    # One that is larger begins where the person can reach it.
    x = free.x() + max(0, free.width() - width) // 2
    return x, free.y() + max(0, free.height() - height) // 2, width, height


@operation("window.create")
def create(
    window,
    page,
    width,
    height,
    frame,
    resizable,
    lacks,
    skipTaskbar,
    background,
    waits,
    x=None,
    y=None,
    icon=None,
    **features,
):
    made = windows[window] = Window(window, pages[page], lacks)
    made.setWindowFlag(Hint.FramelessWindowHint, not frame)
    made.setWindowFlag(Hint.Tool, skipTaskbar)
    if frame and lacks:
        # The frame has only what is named here, once anything is.
        for part in (Hint.CustomizeWindowHint, Hint.WindowTitleHint, Hint.WindowSystemMenuHint):
            made.setWindowFlag(part)
        for name, button in BUTTONS.items():
            made.setWindowFlag(button, name not in lacks)
    colour = QtGui.QColor(background)
    made.setAttribute(Qt.WidgetAttribute.WA_TranslucentBackground, colour.alpha() < 255)
    palette = made.palette()
    palette.setColor(QtGui.QPalette.ColorRole.Window, colour)
    made.setPalette(palette)
    if icon is not None:
        made.setWindowIcon(QtGui.QIcon(icon))
    if x is None or y is None:
        x, y, width, height = middle_of_screen(width, height, frame and resizable)
    made.resizable = resizable
    made.place(x, y, width, height)
    made.winId()  # Gives the window its handle, which some features are set on.
    set_features(made, features)
    if waits:
        QtCore.QTimer.singleShot(0, made.paint_unseen)
    return made.state()


@operation("window.do")
def act(window, action):
    entry = windows[window]
    if action in entry.lacks:
        return entry.state()
    entry.setAttribute(Qt.WidgetAttribute.WA_ShowWithoutActivating, action == "show-inactive")
    if action in ("show", "show-inactive"):
        entry.is_leaving = False
    if action == "focus":
        entry.raise_()
        entry.activateWindow()
        entry.page.view.setFocus()
    else:
        {
            "show": entry.come_up,
            "show-inactive": entry.come_on_screen,
            "hide": entry.leave,
            "raise": entry.raise_,
            "minimize": entry.minimize,
            "maximize": entry.maximize,
            "restore": entry.restore,
            "enter-full-screen": entry.enter_full_screen,
            "leave-full-screen": entry.leave_full_screen,
            "enter-simple-full-screen": entry.enter_simple_full_screen,
            "leave-simple-full-screen": entry.leave_simple_full_screen,
        }[action]()
    return entry.state()


@operation("window.place")
def place(window, bounds):
    windows[window].place(**bounds)
    return windows[window].state()


@operation("window.set")
def set_window(window, **features):
    set_features(windows[window], features)
    return windows[window].state()


@operation("window.drag")
def drag(window):
    entry = windows[window]
    is_held = QtWidgets.QApplication.mouseButtons() & Qt.MouseButton.LeftButton
    edges = entry.grasped_edges()
    if not edges and entry.pressed_twice() and "maximize" not in entry.lacks:
        entry.zoom()
    elif not is_held:
        pass  # Let go already: the window would follow the pointer until the next press.
    elif edges:
        entry.windowHandle().startSystemResize(edges)
    elif "move" not in entry.lacks:
        entry.windowHandle().startSystemMove()


@operation("window.flash")
def flash(window, on):
    shortest = 1
    QtWidgets.QApplication.alert(windows[window], 0 if on else shortest)


@operation("window.destroy")
def destroy(window):
    entry = windows.pop(window)
    for dialog in entry.findChildren(QtWidgets.QDialog):
        dialog.reject()  # Its answer is awaited.
    for page in pages.values():
        if page is not entry.page and page.view.parent() is entry:
            take_out(page.view)
    del pages[entry.page.number]
    destroy_page(entry.page)
    entry.is_leaving = False  # It may be gone before it would have been hidden.
    once_replaced(entry.deleteLater)


def delete_all():
    for widget in QtWidgets.QApplication.topLevelWidgets():
        if isinstance(widget, Window):
            widget.deleteLater()


def take_out(view):
    view.hide()
    view.setParent(None)


@operation("view.add")
def add_view(window, page):
    view = pages[page].view
    if view.parent() is not windows[window]:
        view.setParent(windows[window])
        view.show_if_wanted()
    view.raise_()


@operation("view.remove")
def remove_view(page):
    take_out(pages[page].view)


@operation("view.place")
def place_view(page, bounds):
    pages[page].view.setGeometry(bounds["x"], bounds["y"], bounds["width"], bounds["height"])


@operation("view.show")
def show_view(page, visible):
    view = pages[page].view
    view.is_wanted = visible
    if view.parent() is not None:
        view.show_if_wanted()
