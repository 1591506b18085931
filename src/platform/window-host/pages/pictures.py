"""Pictures of pages, and of what a page may be shown."""

import base64

from many_bytes import in_parts
from pages.page import pages
from qt import QtCore
from wire import Refusal, operation

# -1: as Qt thinks best.
QUALITY = {"PNG": -1, "JPEG": 92}


def bytes_from(picture, kind="PNG"):
    """None at all for a picture of nothing."""
    data = QtCore.QBuffer()
    data.open(QtCore.QIODevice.OpenModeFlag.WriteOnly)
    picture.save(data, kind, QUALITY[kind])
    return bytes(data.data())


@operation("page.picture")
def take_picture(page, format):
    view = pages[page].view
    picture = view.isVisible() and bytes_from(view.grab(), format)
    if not picture:
        raise Refusal("failed", "the page shows nothing")
    return in_parts(picture)


@operation("page.shareable")
def shareable_sources(page, request, width, height):
    found = []
    for name, source in pages[page].sharing.sources(request).items():
        picture = source.screen and source.screen.grabWindow(0)
        # As on Wayland, where the engine has none for a page either.
        if picture and picture.isNull():
            return []
        text = small(picture, width, height) if picture else ""
        found.append({"id": name, "label": source.label, "picture": text})
    return found


def small(picture, width, height):
    fit, smooth = QtCore.Qt.AspectRatioMode.KeepAspectRatio, QtCore.Qt.TransformationMode
    scaled = picture.scaled(width, height, fit, smooth.SmoothTransformation)
    return base64.b64encode(bytes_from(scaled)).decode()
