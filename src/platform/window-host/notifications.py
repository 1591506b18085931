"""Notifications, shown by the desktop's own service."""

import html

import bus
from qt import QtCore, Slot
from wire import Numbered, Refusal, operation, tell

SERVICE = "org.freedesktop.Notifications"
PATH = "/org/freedesktop/Notifications"
URGENCY = {"low": 0, "normal": 1, "critical": 2}
PRESSED = "default"
REPLY = "inline-reply"


def ask(method, *arguments):
    return bus.call(bus.session(), SERVICE, PATH, SERVICE, method, *arguments)


class Notifications(QtCore.QObject):
    """Knows which of the service's numbers belong to ours."""

    def __init__(self, parent):
        super().__init__(parent)
        self.shown = Numbered()
        bus.listen(bus.session(), PATH, SERVICE, "ActionInvoked", self.pressed)
        bus.listen(bus.session(), PATH, SERVICE, "NotificationReplied", self.replied)
        bus.listen(bus.session(), PATH, SERVICE, "NotificationClosed", self.closed)

    def number_of(self, shown):
        return next((number for number, other in self.shown.items() if other == shown), None)

    def tell(self, shown, how, button=-1, text=""):
        number = self.number_of(shown)
        if number is not None:
            tell("notification.answered", notification=number, how=how, button=button, text=text)

    @Slot("uint", str)
    def pressed(self, shown, action):
        if action == PRESSED:
            self.tell(shown, "pressed")
        elif action.isdecimal():
            self.tell(shown, "button", button=int(action))

    @Slot("uint", str)
    def replied(self, shown, text):
        self.tell(shown, "replied", text=text)

    @Slot("uint", "uint")
    def closed(self, shown, _reason):
        self.tell(shown, "closed")
        self.shown.pop(self.number_of(shown), None)


class Service:
    notifications = None


def begin(application):
    """Tells whether this desktop shows notifications; its service may start with the first one."""
    if not bus.is_offered(bus.session(), SERVICE):
        return False
    Service.notifications = Notifications(application)
    return True


@operation("notification.show")
def show(notification, title, body, silent, urgency, stays, buttons, reply):
    if Service.notifications is None:
        raise Refusal("unsupported")
    actions = [PRESSED, ""]
    for index, label in enumerate(buttons):
        actions += [str(index), label]
    [abilities] = ask("GetCapabilities")
    hints = {"urgency": bus.typed(URGENCY[urgency], "UChar"), "suppress-sound": silent}
    if reply is not None and REPLY in abilities:
        actions += [REPLY, ""]
        hints["x-kde-reply-placeholder-text"] = reply
    [shown] = ask(
        "Notify",
        QtCore.QCoreApplication.applicationName(),
        bus.typed(0, "UInt"),
        "",
        title,
        html.escape(body, quote=False) if "body-markup" in abilities else body,
        bus.typed(actions, "QStringList"),
        hints,
        0 if stays else -1,
    )
    Service.notifications.shown[notification] = shown


@operation("notification.close")
def close(notification):
    ask("CloseNotification", bus.typed(Service.notifications.shown[notification], "UInt"))
