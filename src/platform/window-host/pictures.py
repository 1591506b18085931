"""Pictures as they cross the pipe: PNG in base64."""

import base64

from pages import pages
from qt import QtCore, QtGui
from wire import Refusal, operation


def icon_from(parts, template):
    icon = QtGui.QIcon()
    smooth = QtCore.Qt.TransformationMode.SmoothTransformation
    for part in parts:
        image = QtGui.QPixmap()
        image.loadFromData(base64.b64decode(part["png"]), "PNG")
        size = QtCore.QSize(part["width"], part["height"])
        if image.size() != size:
            image = image.scaled(size, transformMode=smooth)
        image.setDevicePixelRatio(part["scaleFactor"])
        icon.addPixmap(image)
    icon.setIsMask(template)
    return icon


@operation("page.picture")
def take_picture(page):
    data = QtCore.QBuffer()
    data.open(QtCore.QIODevice.OpenModeFlag.WriteOnly)
    if not pages[page].view.grab().save(data, "PNG"):
        raise Refusal("failed", "the page shows nothing")
    return base64.b64encode(bytes(data.data())).decode()
