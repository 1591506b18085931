"""The colour that the person chose for what stands out on their computer."""

import sys

from qt import QtGui
from wire import tell


def accent():
    if sys.platform not in ("win32", "darwin"):
        return ""
    roles = QtGui.QPalette.ColorRole
    role = getattr(roles, "Accent", roles.Highlight)  # Came with Qt 6.6.
    return QtGui.QGuiApplication.palette().color(role).name()[1:] + "ff"


def watch(application):
    if accent():
        application.paletteChanged.connect(lambda _: tell("accent.changed", colour=accent()))
