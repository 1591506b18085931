"""Notifications as the desktop's own service shows them."""

import html
import re

from computer.linux import bus
from qt import QtCore
from wire import Later, Numbered

SERVICE = bus.service("org.freedesktop.Notifications")
URGENCY = {"low": 0, "normal": 1, "critical": 2}
PRESSED = "default"
REPLY = "inline-reply"
# The first one may have to start the service.
MOST_SECONDS = 30
# Halves of characters, from a text that was cut, and what ends the whole connection.
UNSENDABLE = re.compile("[\0\ud800-\udfff]")


class Notifications:
    """Knows which of the service's numbers belong to ours."""

    def __init__(self, answered):
        self.answered = answered
        self.shown = Numbered()
        # What the service has yet to show, with whoever waits for that.
        self.coming = {}
        bus.session.listen(
            SERVICE,
            gone=self.gone,
            ActionInvoked=self.pressed,
            NotificationReplied=self.replied,
            NotificationClosed=self.closed,
        )

    def show(self, notification, **words):
        self.coming[notification] = later = Later(MOST_SECONDS)

        def notify(reply):
            if reply is None or later.has_ended():
                stand(None)
            else:
                message = message_of(*reply, **words)
                bus.session.begin(SERVICE, "Notify", "susssasa{sv}i", *message, ended=stand)

        def stand(reply):
            self.coming.pop(notification, None)
            if reply is None:
                later.refuse("unsupported")
            elif later.has_ended():
                # Taken back meanwhile, as a lock does: nobody is to read it any more.
                bus.session.begin(SERVICE, "CloseNotification", "u", *reply)
            else:
                [self.shown[notification]] = reply
                later.answer()

        bus.session.begin(SERVICE, "GetCapabilities", ended=notify)
        return later

    def close(self, notification):
        if notification in self.coming:
            self.coming.pop(notification).refuse("gone")
        else:
            bus.session.begin(SERVICE, "CloseNotification", "u", self.shown[notification])

    def pressed(self, shown, action):
        if action == PRESSED:
            self.tell(shown, "pressed")
        elif action.isdecimal():
            self.tell(shown, "button", button=int(action))

    def replied(self, shown, text):
        self.tell(shown, "replied", text=text)

    def closed(self, shown, _reason):
        self.tell(shown, "closed")
        self.shown.pop(self.number_of(shown), None)

    def gone(self):
        """The next service counts from the beginning."""
        for shown in list(self.shown.values()):
            self.closed(shown, None)

    def tell(self, shown, how, **more):
        number = self.number_of(shown)
        if number is not None:
            self.answered(number, how, **more)

    def number_of(self, shown):
        return next((number for number, other in self.shown.items() if other == shown), None)


def service(answered):
    """None where the desktop shows no notifications; its service may start with the first one."""
    return Notifications(answered) if bus.session.offers(SERVICE) else None


def message_of(abilities, title, body, silent, urgency, stays, buttons, reply):
    actions = [PRESSED, ""]
    for index, label in enumerate(buttons):
        actions += [str(index), sendable(label)]
    hints = {"urgency": ("y", URGENCY[urgency]), "suppress-sound": ("b", silent)}
    if reply is not None and REPLY in abilities:
        actions += [REPLY, ""]
        hints["x-kde-reply-placeholder-text"] = ("s", sendable(reply))
    return (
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
