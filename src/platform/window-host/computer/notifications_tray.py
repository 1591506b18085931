"""Notifications as messages of the program's icon near the clock, which every system shows."""

import sys

from computer.darwin import cocoa
from windows.trays import Tray, trays
from wire import Refusal


class Messages:
    """The icon has one at a time, and says of it only that it was pressed."""

    def __init__(self, answered):
        self.answered = answered
        self.shown = None
        self.icon = None

    def show(self, notification, title, body, **_):
        icon = next(icons(), None)
        if icon is None or not Tray.isSystemTrayAvailable():
            raise Refusal("unsupported")
        self.close(self.shown)
        if icon is not self.icon:
            icon.messageClicked.connect(self.pressed)
            self.icon = icon
        icon.showMessage(title, body, Tray.MessageIcon.NoIcon)
        self.shown = notification

    def close(self, notification):
        if notification is not None and notification == self.shown:
            if self.icon in icons():
                take_away_from(self.icon)
            self.end()

    def pressed(self):
        if self.shown is not None:
            self.answered(self.shown, "pressed")
            self.end()

    def end(self):
        self.answered(self.shown, "closed")
        self.shown = None


def icons():
    return (tray.icon for tray in trays.values() if tray.icon)


def take_away_from(icon):
    """Also what has left the screen: the system's list would still show its words."""
    if sys.platform == "win32":
        # The list holds what an icon said for as long as it stands there.
        icon.hide()
        icon.show()
    elif sys.platform == "darwin":
        centre = cocoa.class_named(b"NSUserNotificationCenter")
        kept = cocoa.send(centre, b"defaultUserNotificationCenter")
        cocoa.send(kept, b"removeAllDeliveredNotifications")
    else:
        icon.showMessage("", "", Tray.MessageIcon.NoIcon)


def service(answered):
    return Messages(answered) if Tray.supportsMessages() else None
