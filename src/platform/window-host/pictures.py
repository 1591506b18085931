"""Pictures as they cross the pipe: in base64."""

import base64

from many_bytes import in_parts
from page import pages
from qt import QtCore, QtGui
from screen_sharing import first_display
from wire import Refusal, operation

# -1: as Qt thinks best.
QUALITY = {"PNG": -1, "JPEG": 92}


def icon_from(parts, template):
    icon = QtGui.QIcon()
    whole = QtCore.Qt.AspectRatioMode.IgnoreAspectRatio
    smooth = QtCore.Qt.TransformationMode.SmoothTransformation
    for part in parts:
        image = QtGui.QPixmap()
        image.loadFromData(base64.b64decode(part["png"]), "PNG")
        size = QtCore.QSize(part["width"], part["height"])
        if image.size() != size:
            image = image.scaled(size, whole, smooth)
        image.setDevicePixelRatio(part["scaleFactor"])
        icon.addPixmap(image)
    icon.setIsMask(template)
    return icon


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


@operation("displays.shareable")
def shareable_screens(width, height):
    screen, name = first_display()
    picture = screen.grabWindow(0)
    if picture.isNull():  # As on Wayland, where the engine has none for a page either.
        return []
    fit, smooth = QtCore.Qt.AspectRatioMode.KeepAspectRatio, QtCore.Qt.TransformationMode
    small = picture.scaled(width, height, fit, smooth.SmoothTransformation)
    label = screen.model() or screen.name()
    text = base64.b64encode(bytes_from(small)).decode()
    return [{"id": name, "label": label, "picture": text}]
