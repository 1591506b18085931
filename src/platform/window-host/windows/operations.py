"""What the main side does with windows."""

import sys

from computer.clipboard import forget_marked
from pages.operations import destroy_page
from pages.page import pages
from qt import QtCore, QtGui, QtWidgets, is_deleted, soon
from windows import mac
from windows.views import take_out
from windows.window import TITLE_HEIGHT, Hint, Window, change_flags, hide_from_capture
from windows.window import make_room_for_full_ones, once_replaced, shared, windows
from wire import Later, operation

Qt = QtCore.Qt
# What Qt takes for no limit.
LARGEST = 0xFFFFFF
# The buttons of a frame.
BUTTONS = {
    "minimize": Hint.WindowMinimizeButtonHint,
    "maximize": Hint.WindowMaximizeButtonHint,
    "close": Hint.WindowCloseButtonHint,
}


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
    for dialog in window.findChildren(QtWidgets.QDialog):
        dialog.setEnabled(True)  # It stays in front of whatever comes above the window now.


def stay_on_top(window, on):
    others = window.windowFlags() & ~Hint.WindowStaysOnTopHint
    change_flags(window, others | Hint.WindowStaysOnTopHint if on else others)


def stay_in_all_spaces(window, on):
    if sys.platform == "darwin":
        mac.join_all_spaces(int(window.winId()), on)


FEATURES = {
    "title": Window.set_title,
    "minimum": set_minimum,
    "maximum": set_maximum,
    "parent": stand_above,
    "enabled": set_enabled,
    "alwaysOnTop": stay_on_top,
    "onAllSpaces": stay_in_all_spaces,
    "hiddenFromCapture": hide_from_capture,
}


def set_features(window, features):
    for name, value in features.items():
        FEATURES[name](window, value)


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
    if x is None or y is None:
        x, y, width, height = middle_of_screen(width, height, frame and resizable)
    made.resizable = resizable
    made.place(x, y, width, height)
    made.winId()  # Gives the window its handle, which some features are set on.
    set_features(made, features)
    if waits:
        soon(made.paint_unseen)
    return made.state()


def close_popups():
    """Closes menus and lists. While one is open, it gets all keys, and no other window becomes active."""
    while (popup := QtWidgets.QApplication.activePopupWidget()) is not None:
        if not popup.close():
            break


@operation("window.do")
def act(window, action):
    entry = windows[window]
    if action in entry.lacks:
        return entry.state()
    entry.setAttribute(Qt.WidgetAttribute.WA_ShowWithoutActivating, action == "show-inactive")
    if action in ("show", "show-inactive"):
        entry.is_leaving = False
    if action == "focus":
        if not entry.isActiveWindow():
            close_popups()
        entry.raise_()
        entry.activateWindow()
        entry.focused_page().view.take_keyboard()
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


@operation("window.settle")
def settle():
    later = Later()
    once_replaced(later.answer)
    return later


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
    make_room_for_full_ones()
    for dialog in entry.findChildren(QtWidgets.QDialog):
        dialog.reject()  # Its answer is awaited.
    for page in pages.values():
        if page is not entry.page and page.view.parent() is entry:
            take_out(page.view)
    destroy_page(entry.page)
    entry.is_leaving = False  # It may be gone before it would have been hidden.
    # One that it stands above may have taken it along by then.
    once_replaced(lambda: is_deleted(entry) or entry.deleteLater())
    forget_marked()


def delete_all():
    for widget in QtWidgets.QApplication.topLevelWidgets():
        if isinstance(widget, Window):
            widget.deleteLater()
