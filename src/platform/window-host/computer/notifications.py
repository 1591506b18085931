"""Notifications, shown by the system's own service or else by the program's icon near the clock."""

import sys

from computer import notifications_tray
from computer.this_system import module_for
from wire import Refusal, operation, tell


class System:
    service = None


def begin(_application):
    """Tells whether this computer shows any."""
    if sys.platform == "linux":
        System.service = module_for("notifications").service(answered)
    System.service = System.service or notifications_tray.service(answered)
    return System.service is not None


def answered(notification, how, button=-1, text=""):
    tell("notification.answered", notification=notification, how=how, button=button, text=text)


@operation("notification.show")
def show(notification, **words):
    if System.service is None:
        raise Refusal("unsupported")
    return System.service.show(notification, **words)


@operation("notification.close")
def close(notification):
    System.service.close(notification)
