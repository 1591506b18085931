"""
What the person drags out of a page. The engine hands on whatever local file the page only names,
and the page where it is dropped would read it.
"""

import os
import re

from qt import QtCore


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
    made = re.escape(QtCore.QCoreApplication.applicationName()) + "-[A-Za-z]{6}"
    is_temporary = os.path.dirname(folder) == QtCore.QDir.tempPath()
    return is_temporary and re.fullmatch(made, os.path.basename(folder)) is not None
