"""
The one place that knows which Qt binding is there. KELVORA_QT names it, PySide6 or PyQt6; else it is
the first of them that is whole.
"""

import ctypes
import os
import sys
from importlib import import_module
from importlib.machinery import PathFinder

import surroundings  # Before Qt.

BINDINGS = ("PySide6", "PyQt6")
MODULES = {
    "QtCore",
    "QtGui",
    "QtNetwork",
    "QtPdf",
    "QtPrintSupport",
    "QtWebChannel",
    "QtWebEngineCore",
    "QtWebEngineWidgets",
    "QtWidgets",
}


def choose():
    named = os.environ.get("KELVORA_QT")
    if named and named not in BINDINGS:
        raise ImportError(f"KELVORA_QT names neither {' nor '.join(BINDINGS)}")
    # In the order of the path: the system's before what the person installed for another program.
    found = (binding for folder in sys.path for binding in BINDINGS if is_whole(binding, folder))
    whole = named or next(found, None)
    if whole is None:
        raise ImportError(f"neither {' nor '.join(BINDINGS)} is there with all its parts")
    return whole


def is_whole(binding, folder):
    """Looked for, not loaded: a process can't have two."""
    package = PathFinder.find_spec(binding, [folder])
    folders = package and package.submodule_search_locations
    # Python loads the first of the name, also where that has only some of the parts.
    is_first = bool(folders) and package.origin == PathFinder.find_spec(binding).origin
    return is_first and all(PathFinder.find_spec(module, folders) for module in MODULES)


def __getattr__(name):
    """Loads what is asked for: the web engine takes ten times the memory of all others."""
    if name not in MODULES:
        raise AttributeError(name)
    return import_module(f"{BINDING}.{name}")


BINDING = choose()
QtCore = import_module(f"{BINDING}.QtCore")

if BINDING == "PySide6":
    from PySide6.QtCore import Signal, Slot
    from shiboken6 import getCppPointer, isValid

    def refuse_login(authenticator):
        """Only a null one refuses, and no call makes it so: it is a pointer and nothing else."""
        ctypes.c_void_p.from_address(getCppPointer(authenticator)[0]).value = None

    def is_deleted(thing):
        return not isValid(thing)

else:
    from PyQt6.QtCore import pyqtSignal as Signal, pyqtSlot as Slot
    from PyQt6.sip import assign, isdeleted as is_deleted

    def refuse_login(authenticator):
        """Only a null one refuses: one left as it came counts as an empty login."""
        assign(authenticator, type(authenticator)())


def soon(method, ms=0):
    """Unless what the method belongs to is deleted by then, at which PySide6 does not look."""
    QtCore.QTimer.singleShot(ms, lambda: is_deleted(method.__self__) or method())
