"""Keeps a picture of the whole screen in a file: python3 screen-picture.py FILE."""

import contextlib
import os
import signal
import sys
import threading

sys.path.append(sys.path[0] + "/../src/platform/window-host")
from qt import QtCore, QtGui


def take(path):
    """Replaces the file whole, so that a viewer never opens half a picture."""
    part = path + ".part"
    if QtGui.QGuiApplication.primaryScreen().grabWindow(0).save(part, "PNG"):
        os.replace(part, path)


def end(path):
    """Leaves no picture behind."""
    signal.sigwait({signal.SIGTERM})
    for file in (path + ".part", path):
        with contextlib.suppress(FileNotFoundError):
            os.remove(file)
    os._exit(0)


os.umask(0o077)  # The screen may show a recovery key.
# In a thread of its own: its display may end at the same moment, and Qt then ends all of this at once.
signal.pthread_sigmask(signal.SIG_BLOCK, {signal.SIGTERM})
threading.Thread(target=end, args=sys.argv[1:], daemon=True).start()
application = QtGui.QGuiApplication(sys.argv)
timer = QtCore.QTimer(interval=1000)
timer.timeout.connect(lambda: take(sys.argv[1]))
timer.start()
application.exec()
