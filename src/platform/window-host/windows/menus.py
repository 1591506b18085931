"""Menus, and what their rows do."""

import unicodedata

from computer.darwin.cocoa import tell_application
from language import is_right_to_left
from pages.gestures import activate_window_at
from pages.page import Action
from qt import QtCore, QtGui, QtWidgets
from windows import mac
from windows.operations import share_actions
from windows.window import Window, windows
from wire import Later, operation, tell

Key = QtCore.Qt.Key
NO_MODIFIER = QtCore.Qt.KeyboardModifier.NoModifier
PAGE_ROLES = {
    "undo": Action.Undo,
    "redo": Action.Redo,
    "cut": Action.Cut,
    "copy": Action.Copy,
    "paste": Action.Paste,
    "select-all": Action.SelectAll,
}

about = {"version": "", "box": None}
# Python would clear away a menu that nothing else holds, and end the host if that is just drawn.
popped_up = set()


class Menu(QtWidgets.QMenu):
    """Walked through like those of the pages: also by Home, End and the first letter."""

    def mousePressEvent(self, event):
        super().mousePressEvent(event)
        if not self.isVisible():
            activate_window_at(event.globalPosition().toPoint())

    def keyPressEvent(self, event):
        wanted = self.wanted_by(event)
        if wanted is None:
            return super().keyPressEvent(event)
        # Step by step: Qt would open an inner menu that it is sent to.
        for _ in self.actions():
            if self.activeAction() == wanted:
                break
            super().keyPressEvent(QtGui.QKeyEvent(event.type(), Key.Key_Down, NO_MODIFIER))

    def wanted_by(self, event):
        """None: the key is Qt's own."""
        rows = [row for row in self.actions() if row.isEnabled() and not row.isSeparator()]
        if event.key() in (Key.Key_Home, Key.Key_End):
            return rows[0 if event.key() == Key.Key_Home else -1] if rows else None
        letter = plain(event.text())
        at = rows.index(self.activeAction()) + 1 if self.activeAction() in rows else 0
        begins = (row for row in rows[at:] + rows[:at] if plain(row.text()).startswith(letter))
        return next(begins, None) if letter.isalnum() else None


def plain(text):
    """Without case, and without the marks that nobody types to find a row."""
    letters = unicodedata.normalize("NFKD", text)
    return "".join(letter for letter in letters if not unicodedata.combining(letter)).casefold()


def fill(menu, items):
    if is_right_to_left(text_of(items)):
        menu.setLayoutDirection(QtCore.Qt.LayoutDirection.RightToLeft)
    choices = QtGui.QActionGroup(menu)
    for item in items:
        if item["kind"] == "separator":
            menu.addSeparator()
        elif item["kind"] == "menu":
            inner = Menu(item["label"], menu)
            inner.setEnabled(item["enabled"])
            menu.addMenu(inner)
            fill(inner, item["items"])
        elif item["kind"] == "role":
            role = item["role"]
            action = add_action(menu, item)
            action.triggered.connect(lambda _, role=role: play_role(role))
        else:
            add_item(menu, item, choices)
    return menu


def text_of(items):
    return "".join(item.get("label", "") for item in items)


def add_action(menu, item):
    action = menu.addAction(item["label"])
    # Qt would move some to the system's own menu on macOS, by their English words.
    action.setMenuRole(QtGui.QAction.MenuRole.NoRole)
    return action


def add_item(menu, item, choices):
    action = add_action(menu, item)
    action.setEnabled(item["enabled"])
    if "mark" in item:
        action.setCheckable(True)
        if item["mark"] == "radio":
            action.setActionGroup(choices)
        action.setChecked(item.get("checked", False))
    if "shortcut" in item:
        action.setShortcut(QtGui.QKeySequence(item["shortcut"]))
        action.setShortcutContext(QtCore.Qt.ShortcutContext.ApplicationShortcut)
    number = item["item"]
    action.triggered.connect(lambda: tell("menu.chosen", item=number))


def play_role(role):
    if role in mac.ROLES:
        tell_application(mac.ROLES[role])
    elif role == "about":
        show_about()
    else:
        play_window_role(role)


def play_window_role(role):
    window = QtWidgets.QApplication.activeWindow()
    if not isinstance(window, Window):
        return
    if role == "minimize":
        window.minimize()
    elif role == "zoom":
        window.zoom()
    elif role == "close":
        window.close()
    else:
        window.focused_page().triggerAction(PAGE_ROLES[role])


def show_about():
    name = QtWidgets.QApplication.applicationDisplayName()
    about["box"] = box = QtWidgets.QMessageBox(text=name, informativeText=about["version"])
    box.open()


@operation("menu.about")
def set_about(version):
    about["version"] = version


@operation("menu.application")
def set_application_menu(items):
    """Seen on macOS alone; elsewhere every window holds its shortcuts."""
    bar = fill(QtWidgets.QMenuBar(), items)
    menus = bar.findChildren(QtWidgets.QMenu)
    share_actions(bar, [action for menu in menus for action in menu.actions()])


@operation("menu.popup")
def pop_up(window, items):
    later = Later()
    menu = fill(Menu(), items)
    popped_up.add(menu)

    def closed():
        popped_up.remove(menu)
        later.answer()
        menu.deleteLater()

    # The chosen row is told just after the menu has closed.
    menu.aboutToHide.connect(lambda: QtCore.QTimer.singleShot(0, closed))
    place = None if window is None else windows[window].menu_place
    menu.popup(place or QtGui.QCursor.pos())
    return later
