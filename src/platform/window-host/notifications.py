"""Notifications. What shows them lies in a module for each system."""

import sys
from importlib import import_module

from wire import Refusal, operation, tell


class System:
    service = None


def begin(_application):
    """Tells whether this computer shows any."""
    System.service = import_module(f"notifications_{sys.platform}").service(answered)
    return System.service is not None


def answered(notification, how, button=-1, text=""):
    tell("notification.answered", notification=notification, how=how, button=button, text=text)


@operation("notification.show")
def show(notification, **words):
    if System.service is None:
        raise Refusal("unsupported")
    System.service.show(notification, **words)


@operation("notification.close")
def close(notification):
    System.service.close(notification)
