"""Notifications, shown by the desktop's own service."""

import html
import re

import bus
from qt import QtCore
from wire import Numbered, operation, tell

SERVICE = bus.service("org.freedesktop.Notifications")
URGENCY = {"low": 0, "normal": 1, "critical": 2}
PRESSED = "default"
REPLY = "inline-reply"
# Halves of characters, from a text that was cut, and what ends the whole connection.
UNSENDABLE = re.compile("[\0\ud800-\udfff]")


shown = Numbered()


def begin(_application):
    """Tells whether this desktop shows notifications; its service may start with the first one."""
    if not bus.session.offers(SERVICE):
        return False
    bus.session.listen(
        SERVICE, ActionInvoked=pressed, NotificationReplied=replied, NotificationClosed=closed
    )
    return True


def pressed(theirs, action):
    if action == PRESSED:
        answer(theirs, "pressed")
    elif action.isdecimal():
        answer(theirs, "button", button=int(action))


def replied(theirs, text):
    answer(theirs, "replied", text=text)


def closed(theirs, _reason):
    answer(theirs, "closed")
    shown.pop(number_of(theirs), None)


def answer(theirs, how, button=-1, text=""):
    number = number_of(theirs)
    if number is not None:
        tell("notification.answered", notification=number, how=how, button=button, text=text)


def number_of(theirs):
    """The service counts all programs' notifications."""
    return next((number for number, other in shown.items() if other == theirs), None)


@operation("notification.show")
def show(notification, title, body, silent, urgency, stays, buttons, reply):
    actions = [PRESSED, ""]
    for index, label in enumerate(buttons):
        actions += [str(index), sendable(label)]
    [abilities] = bus.session.call(SERVICE, "GetCapabilities")
    hints = {"urgency": ("y", URGENCY[urgency]), "suppress-sound": ("b", silent)}
    if reply is not None and REPLY in abilities:
        actions += [REPLY, ""]
        hints["x-kde-reply-placeholder-text"] = ("s", sendable(reply))
    [shown[notification]] = bus.session.call(
        SERVICE,
        "Notify",
        "susssasa{sv}i",
        QtCore.QCoreApplication.applicationName(),
        0,
        "",
        sendable(title),
        sendable(html.escape(body, quote=False) if "body-markup" in abilities else body),
        actions,
        hints,
        0 if stays else -1,
    )


def sendable(text):
    return UNSENDABLE.sub("\ufffd", text)


@operation("notification.close")
def close(notification):
    bus.session.call(SERVICE, "CloseNotification", "u", shown[notification])
