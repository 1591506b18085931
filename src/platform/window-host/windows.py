"""Windows, each filled by a page, and the views that stand above that page."""

import sys

from pages import Action, destroy_page, pages
from qt import QtCore, QtGui, QtWidgets
from wire import Later, Numbered, Refusal, operation, tell

Qt = QtCore.Qt
Hint = Qt.WindowType
State = Qt.WindowState
# A page that says nothing for so long cannot hold its window.
LEAVING_SECONDS = 10

windows = Numbered()
# The application's menu, and those of its actions that have shortcuts.
shared = {"menu": None, "actions": []}


class Window(QtWidgets.QWidget):
    def __init__(self, number, page):
        super().__init__()
        self.number = number
        self.page = page
        self.resizable = True
        self.told = None
        # Many changes come together: a maximized window moves, grows and changes its state.
        self.news = QtCore.QTimer(singleShot=True, interval=0)
        self.news.timeout.connect(self._tell_change)
        page.view.setParent(self)
        self.addActions(shared["actions"])

    def state(self):
        bounds = self.geometry()
        return {
            "bounds": {
                "x": bounds.x(),
                "y": bounds.y(),
                "width": bounds.width(),
                "height": bounds.height(),
            },
            "visible": self.isVisible(),
            "minimized": self.isMinimized(),
            "maximized": self.isMaximized(),
            "fullScreen": self.isFullScreen(),
            "focused": self.isActiveWindow(),
        }

    def _tell_change(self):
        state = self.state()
        if state != self.told:
            self.told = state
            tell("window.changed", window=self.number, state=state)

    def event(self, event):
        self.news.start()
        return super().event(event)

    def resizeEvent(self, _event):
        self.page.view.resize(self.size())

    def closeEvent(self, event):
        event.ignore()
        tell("window.closing", window=self.number)

    def focused_page(self):
        """The page that the person works in: a view or the window's own."""
        focus = self.focusWidget()
        for page in pages.values():
            if focus is not None and page.view.isAncestorOf(focus):
                return page
        return self.page

    def restore(self):
        """A maximized window that was minimized comes back maximized."""
        self.leave(State.WindowMinimized if self.isMinimized() else State.WindowMaximized)

    def leave(self, state):
        self.setWindowState(self.windowState() & ~state)
        self.show()

    def place(self, x, y, width, height):
        if not self.resizable:
            self.setFixedSize(width, height)
        self.setGeometry(x, y, width, height)


def share_actions(menu, actions):
    if shared["menu"] is not None:
        shared["menu"].deleteLater()  # Its actions leave the windows with it.
    shared.update(menu=menu, actions=[entry for entry in actions if not entry.shortcut().isEmpty()])
    for window in windows.values():
        window.addActions(shared["actions"])


def set_features(
    window,
    title=None,
    minimum=None,
    enabled=None,
    alwaysOnTop=None,
    hiddenFromCapture=None,
    **others,
):
    if title is not None:
        window.setWindowTitle(title)
    if minimum is not None:
        window.setMinimumSize(minimum["width"], minimum["height"])
    if "parent" in others:
        parent = others["parent"]
        stand_above(window, None if parent is None else windows[parent])
    if enabled is not None:
        window.setEnabled(enabled)
    if alwaysOnTop is not None:
        window.windowHandle().setFlag(Hint.WindowStaysOnTopHint, alwaysOnTop)
    if hiddenFromCapture is not None:
        hide_from_capture(window, hiddenFromCapture)


def stand_above(window, parent):
    """The window manager hears of it when the window is shown."""
    visible = window.isVisible()
    if visible:
        window.hide()
    window.windowHandle().setTransientParent(parent.windowHandle() if parent else None)
    if visible:
        window.show()


def hide_from_capture(window, hidden):
    if sys.platform != "win32":
        if hidden:
            raise Refusal("unsupported")
        return
    import ctypes

    only_on_screen = 0x11
    affinity = only_on_screen if hidden else 0
    if not ctypes.windll.user32.SetWindowDisplayAffinity(int(window.winId()), affinity):
        raise Refusal("failed")


def middle_of_screen(width, height):
    free = QtGui.QGuiApplication.primaryScreen().availableGeometry()
    return free.x() + (free.width() - width) // 2, free.y() + (free.height() - height) // 2


@operation("window.create")
def create(
    window,
    page,
    width,
    height,
    frame,
    resizable,
    skipTaskbar,
    background,
    x=None,
    y=None,
    icon=None,
    **features,
):
    made = windows[window] = Window(window, pages[page])
    made.setWindowFlag(Hint.FramelessWindowHint, not frame)
    made.setWindowFlag(Hint.Tool, skipTaskbar)
    colour = QtGui.QColor(background)
    made.setAttribute(Qt.WidgetAttribute.WA_TranslucentBackground, colour.alpha() < 255)
    palette = made.palette()
    palette.setColor(QtGui.QPalette.ColorRole.Window, colour)
    made.setPalette(palette)
    if icon is not None:
        made.setWindowIcon(QtGui.QIcon(icon))
    if x is None or y is None:
        x, y = middle_of_screen(width, height)
    made.resizable = resizable
    made.place(x, y, width, height)
    made.winId()  # Gives the window its handle, which some features are set on.
    set_features(made, **features)
    return made.state()


@operation("window.do")
def act(window, action):
    entry = windows[window]
    entry.setAttribute(Qt.WidgetAttribute.WA_ShowWithoutActivating, action == "show-inactive")
    if action == "focus":
        entry.raise_()
        entry.activateWindow()
        entry.page.view.setFocus()
    else:
        {
            "show": entry.show,
            "show-inactive": entry.show,
            "hide": entry.hide,
            "raise": entry.raise_,
            "minimize": entry.showMinimized,
            "maximize": entry.showMaximized,
            "restore": entry.restore,
            "enter-full-screen": entry.showFullScreen,
            "leave-full-screen": lambda: entry.leave(State.WindowFullScreen),
        }[action]()
    return entry.state()


@operation("window.place")
def place(window, bounds):
    windows[window].place(**bounds)
    return windows[window].state()


@operation("window.set")
def set_window(window, **features):
    set_features(windows[window], **features)
    return windows[window].state()


@operation("window.drag")
def drag(window):
    windows[window].windowHandle().startSystemMove()


@operation("window.flash")
def flash(window, on):
    shortest = 1
    QtWidgets.QApplication.alert(windows[window], 0 if on else shortest)


@operation("window.ask-page")
def ask_page(window):
    page = windows[window].page
    page.end_leaving(False)
    page.leaving = later = Later()
    QtCore.QTimer.singleShot(LEAVING_SECONDS * 1000, lambda: later.answer(True))
    page.triggerAction(Action.RequestClose)
    return later


@operation("window.destroy")
def destroy(window):
    entry = windows.pop(window)
    for dialog in entry.findChildren(QtWidgets.QDialog):
        dialog.reject()  # Its answer is awaited.
    for page in pages.values():
        if page is not entry.page and page.view.parent() is entry:
            take_out(page.view)
    entry.hide()
    del pages[entry.page.number]
    destroy_page(entry.page)
    entry.deleteLater()


def take_out(view):
    view.hide()
    view.setParent(None)


@operation("view.add")
def add_view(window, page):
    view = pages[page].view
    if view.parent() is not windows[window]:
        view.setParent(windows[window])
        view.show()
    view.raise_()


@operation("view.remove")
def remove_view(page):
    take_out(pages[page].view)


@operation("view.place")
def place_view(page, bounds):
    pages[page].view.setGeometry(bounds["x"], bounds["y"], bounds["width"], bounds["height"])


@operation("view.show")
def show_view(page, visible):
    pages[page].view.setVisible(visible)
    # An unseen page would be slowed down.
    pages[page].setVisible(True)
