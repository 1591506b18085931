"""What each system does in a way of its own lies in a folder of its name."""

import sys
from importlib import import_module
from importlib.util import find_spec

from wire import Refusal


def module_for(what):
    """Refuses where this system has none."""
    name = f"computer.{sys.platform}.{what}"
    if find_spec(name) is None:
        raise Refusal("unsupported")
    return import_module(name)
