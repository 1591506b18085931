"""Where the person's own folders lie: they may have moved them, and some systems name them anew."""

from qt import QtCore

Paths = QtCore.QStandardPaths
KINDS = {
    "documents": Paths.StandardLocation.DocumentsLocation,
    "downloads": Paths.StandardLocation.DownloadLocation,
}


def folders():
    return {name: Paths.writableLocation(kind) for name, kind in KINDS.items()}
