"""What only macOS does with a program and its windows."""

import sys

from computer.darwin.cocoa import send, tell_application
from pages.visibility import is_on_screen
from qt import QtCore
from wire import operation, tell

ROLES = {
    "hide": b"hide:",
    "hide-others": b"hideOtherApplications:",
    "show-all": b"unhideAllApplications:",
    "front": b"arrangeInFront:",
}

bounces = []


def watch_dock(application):
    """A click there makes the program active; with no window on the screen nobody would notice."""

    def changed(state):
        is_active = state == QtCore.Qt.ApplicationState.ApplicationActive
        if is_active and not any(map(is_on_screen, application.topLevelWidgets())):
            tell("app.recalled")

    if sys.platform == "darwin":
        application.applicationStateChanged.connect(changed)


@operation("app.badge")
def set_badge(count):
    if sys.platform == "darwin":
        QtCore.QCoreApplication.instance().setBadgeNumber(count)


@operation("app.activate")
def activate():
    if sys.platform == "darwin":
        tell_application(b"unhide:")
        tell_application(b"activateIgnoringOtherApps:", True)


@operation("app.bounce")
def bounce(on):
    if sys.platform != "darwin":
        return
    if on:
        until_the_person_comes = 0
        bounces.append(tell_application(b"requestUserAttention:", until_the_person_comes))
    elif bounces:
        tell_application(b"cancelUserAttentionRequest:", bounces.pop())


def hide_bars(on):
    """Until the pointer comes to where they are."""
    all_shown, dock, menu_bar = 0, 1 << 0, 1 << 2
    tell_application(b"setPresentationOptions:", dock | menu_bar if on else all_shown)


def hide_from_capture(view, hidden):
    """The window of a native view: nobody may read its picture, or every program."""
    nobody, everybody = 0, 1
    send(send(view, b"window"), b"setSharingType:", nobody if hidden else everybody)


def join_all_spaces(view, on):
    """The window of a native view: also over a program that fills the screen."""
    nowhere_else, every_space, over_full_screen = 0, 1 << 0, 1 << 8
    behaviour = every_space | over_full_screen if on else nowhere_else
    send(send(view, b"window"), b"setCollectionBehavior:", behaviour)
