"""The one place that knows which Qt binding is there: PySide6, else PyQt6."""

import ctypes

try:
    from PySide6 import QtCore, QtDBus, QtGui, QtNetwork, QtPdf, QtPrintSupport, QtWidgets
    from PySide6 import QtWebChannel, QtWebEngineCore, QtWebEngineWidgets
    from PySide6.QtCore import Signal, Slot
    from shiboken6 import getCppPointer, isValid

    def refuse_login(authenticator):
        """Only a null one refuses, and no call makes it so: it is a pointer and nothing else."""
        ctypes.c_void_p.from_address(getCppPointer(authenticator)[0]).value = None

    def is_deleted(thing):
        return not isValid(thing)

except ImportError:
    from PyQt6 import QtCore, QtDBus, QtGui, QtNetwork, QtPdf, QtPrintSupport, QtWidgets
    from PyQt6 import QtWebChannel, QtWebEngineCore, QtWebEngineWidgets
    from PyQt6.QtCore import pyqtSignal as Signal, pyqtSlot as Slot
    from PyQt6.sip import assign, isdeleted as is_deleted

    def refuse_login(authenticator):
        """Only a null one refuses: one left as it came counts as an empty login."""
        assign(authenticator, QtNetwork.QAuthenticator())


__all__ = [
    "QtCore",
    "QtDBus",
    "QtGui",
    "QtNetwork",
    "QtPdf",
    "QtPrintSupport",
    "QtWebChannel",
    "QtWebEngineCore",
    "QtWebEngineWidgets",
    "QtWidgets",
    "Signal",
    "Slot",
    "is_deleted",
    "refuse_login",
]
