"""The one place that knows which Qt binding is there: PySide6, else PyQt6."""

try:
    from PySide6 import QtCore, QtDBus, QtGui, QtNetwork, QtPdf, QtPrintSupport, QtWidgets
    from PySide6 import QtWebChannel, QtWebEngineCore, QtWebEngineWidgets
    from PySide6.QtCore import Signal, Slot
except ImportError:
    from PyQt6 import QtCore, QtDBus, QtGui, QtNetwork, QtPdf, QtPrintSupport, QtWidgets
    from PyQt6 import QtWebChannel, QtWebEngineCore, QtWebEngineWidgets
    from PyQt6.QtCore import pyqtSignal as Signal, pyqtSlot as Slot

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
]
