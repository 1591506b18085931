"""
What the person drags out of a page. The engine hands on whatever local file the page only names,
and the page where it is dropped would read it.
"""

import contextlib
import os
import re
import shutil
import time

from qt import QtCore

# After so long the program where a picture was dropped has read it.
READ_SECONDS = 60


def drop_named_files(data):
    urls = data.urls()
    kept = [url for url in urls if not url.isLocalFile() or is_picture(url)]
    if kept:
        data.setUrls(kept)
    else:
        data.removeFormat("text/uri-list")


def is_picture(url):
    """The engine has written it, in a folder made for this drag."""
    folder = os.path.dirname(QtCore.QDir.cleanPath(url.toLocalFile()))
    return os.path.dirname(folder) == QtCore.QDir.tempPath() and is_made(os.path.basename(folder))


def is_made(folder):
    made = re.escape(QtCore.QCoreApplication.applicationName()) + "-[A-Za-z]{6}"
    return re.fullmatch(made, folder) is not None


def begin():
    """A picture goes with its page, but stays where a host has ended by itself."""
    for seconds in (0, READ_SECONDS):
        QtCore.QTimer.singleShot(seconds * 1000, clear_left)


def clear_left():
    newest = time.time() - READ_SECONDS
    with contextlib.suppress(OSError), os.scandir(QtCore.QDir.tempPath()) as entries:
        for entry in entries:
            if is_made(entry.name) and entry.stat(follow_symlinks=False).st_mtime < newest:
                shutil.rmtree(entry.path, ignore_errors=True)  # Follows no link.
