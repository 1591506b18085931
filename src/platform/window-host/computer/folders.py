"""Where the person's own folders lie: they may have moved them, and some systems name them anew."""

import os
from glob import glob

from qt import QtCore

Paths = QtCore.QStandardPaths
KINDS = {
    "documents": Paths.StandardLocation.DocumentsLocation,
    "downloads": Paths.StandardLocation.DownloadLocation,
}


def folders():
    return {name: Paths.writableLocation(kind) for name, kind in KINDS.items()}


def drives():
    """Memory sticks and the like, where the desktops of Linux lay them."""
    places = [*glob("/media/*/*"), *glob("/run/media/*/*")]
    return [place for place in places if os.path.ismount(place)]
