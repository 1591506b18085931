"""Notifications as messages of the program's icon near the clock, which every system shows."""

import sys

import cocoa
from menus import Tray, trays
from wire import Refusal


class Messages:
    """The icon has one at a time, and says of it only that it was pressed."""

    def __init__(self, answered):
        self.answered = answered
        self.shown = None
        self.icon = None

    def show(self, notification, title, body, **_):
        icon = next(iter(trays.values()), None)
        if icon is None or not Tray.isSystemTrayAvailable():
            raise Refusal("unsupported")
        self.end()
        if icon is not self.icon:
            icon.messageClicked.connect(self.pressed)
            self.icon = icon
        icon.showMessage(title, body, Tray.MessageIcon.NoIcon)
        self.shown = notification

    def close(self, notification):
        if notification != self.shown:
            return
        if sys.platform == "darwin":
            kept = cocoa.objc().objc_getClass(b"NSUserNotificationCenter")
            centre = cocoa.send(kept, b"defaultUserNotificationCenter")
            cocoa.send(centre, b"removeAllDeliveredNotifications")
        elif self.icon in trays.values():
            # One without words takes the last one away.
            self.icon.showMessage("", "", Tray.MessageIcon.NoIcon)
        self.end()

    def pressed(self):
        if self.shown is not None:
            self.answered(self.shown, "pressed")
            self.end()

    def end(self):
        if self.shown is not None:
            self.answered(self.shown, "closed")
            self.shown = None


def service(answered):
    return Messages(answered) if Tray.supportsMessages() else None
