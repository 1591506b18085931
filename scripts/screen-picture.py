"""Keeps a picture of the whole screen in a file: python3 screen-picture.py FILE."""

import os
import signal
import sys

sys.path.append(sys.path[0] + "/../src/platform/window-host")
from qt import QtCore, QtGui


def take(path):
    """Replaces the file whole, so that a viewer never opens half a picture."""
    part = path + ".part"
    if QtGui.QGuiApplication.primaryScreen().grabWindow(0).save(part, "PNG"):
        os.replace(part, path)


os.umask(0o077)  # The screen may show a recovery key.
signal.signal(signal.SIGTERM, signal.SIG_DFL)
application = QtGui.QGuiApplication(sys.argv)
timer = QtCore.QTimer(interval=1000)
timer.timeout.connect(lambda: take(sys.argv[1]))
timer.start()
application.exec()
