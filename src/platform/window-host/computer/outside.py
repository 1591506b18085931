"""The computer's other programs, which open files and addresses."""

import contextlib
import glob
import os
import sys

from addresses import text_of
from qt import QtCore, QtGui
from wire import Later, operation

# Seconds that the program for files may take to come.
LONGEST_START = 30


@operation("outside.open")
def open_outside(url):
    address = QtCore.QUrl(url)
    # Elsewhere Qt itself hears whether there was a program. The person's browser is theirs to choose.
    is_web = address.scheme() in ("http", "https")
    opener = not is_web and QtCore.QStandardPaths.findExecutable("gio")
    if sys.platform != "linux" or not opener:
        return open_by_qt(address)
    return HandOver(opener, address.toLocalFile() if address.isLocalFile() else url).later


def open_by_qt(address):
    """The program may inherit whatever is open here, and a page lives for as long as anybody has its pipe."""
    for file in map(int, glob.glob("*", root_dir="/proc/self/fd")):
        if file > 2:
            with contextlib.suppress(OSError):  # Closed meanwhile.
                os.set_inheritable(file, False)
    return QtGui.QDesktopServices.openUrl(address)


class HandOver(QtCore.QProcess):
    """
    Starts the program that the person's desktop has for a file or an address, and ends well only if
    it did.
    """

    def __init__(self, opener, what):
        super().__init__(QtCore.QCoreApplication.instance())
        self.later = Later()
        # The program that opens the file inherits them and keeps them as long as it runs.
        self.setStandardInputFile(self.nullDevice())
        self.setStandardOutputFile(self.nullDevice())
        self.setStandardErrorFile(self.nullDevice())
        # Told before the end, if there is one: then nobody knows whether the file is open.
        self.errorOccurred.connect(lambda _: self.later.refuse("failed"))
        self.finished.connect(self.end)
        self.start(opener, ["open", what])

    def end(self, code, _):
        self.later.answer(code == 0)
        self.deleteLater()


@operation("outside.show-in-folder")
def show_in_folder(path):
    def open_folder():
        folder = QtCore.QUrl.fromLocalFile(os.path.dirname(path))
        return open_by_qt(folder)

    if sys.platform != "linux":
        return open_folder()
    try:
        from computer.linux import bus
    except ImportError:
        return open_folder()
    later = Later(LONGEST_START)
    files = bus.service("org.freedesktop.FileManager1")
    ended = lambda reply: later.answer(reply is not None or open_folder())
    address = text_of(QtCore.QUrl.fromLocalFile(path))
    bus.session.begin(files, "ShowItems", "ass", [address], "", ended=ended)
    return later
