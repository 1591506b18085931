"""Files that somebody prints into. An older one stays until the new one is whole."""

import contextlib
import os
import shutil

from qt import QtCore

END = b"%%EOF"


def write_file(path, data):
    file = QtCore.QSaveFile(path)
    is_open = len(data) > 0 and file.open(QtCore.QIODevice.OpenModeFlag.WriteOnly)
    # Older ones would keep what a full disk has taken of it.
    return is_open and file.write(data) == len(data) and file.flush() and file.commit()


class DrawnFile:
    """Qt draws it straight into the file that it is told: one beside the older one."""

    def __init__(self, path):
        self.path = os.path.realpath(path)
        self.beside = f"{self.path}.{os.urandom(3).hex()}"
        with open(self.beside, "xb"):
            if os.path.exists(self.path):  # Nobody else may read the new one either.
                shutil.copymode(self.path, self.beside)

    def end(self, is_drawn):
        """Answers whether it has its place."""
        with contextlib.suppress(OSError):
            if is_drawn and is_whole(self.beside):
                os.replace(self.beside, self.path)
                return True
        with contextlib.suppress(OSError):
            os.remove(self.beside)
        return False


def is_whole(path):
    """On a full disk Qt ends a file in the middle, and says nothing."""
    with open(path, "rb") as file:
        file.seek(max(os.path.getsize(path) - len(END) - 2, 0))
        return END in file.read()
