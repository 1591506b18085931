"""
Whether the system lets the program hear and see: on macOS and Windows the person says it. How that is
asked lies in a module for each.
"""

import sys
from importlib import import_module

from wire import Refusal, operation


def system():
    if sys.platform not in ("darwin", "win32"):
        raise Refusal("unsupported")
    return import_module(f"computer.{sys.platform}.device_access")


@operation("device.access")
def access(kind):
    return system().access(kind)


@operation("device.ask")
def ask_person(kind):
    return system().ask_person(kind)
