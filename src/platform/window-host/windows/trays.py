"""The program's icons near the clock."""

import base64

from qt import QtCore, QtGui, QtWidgets
from wire import Numbered, operation, tell

Tray = QtWidgets.QSystemTrayIcon
PRESSED = {Tray.ActivationReason.Context: "right", Tray.ActivationReason.MiddleClick: None}

trays = Numbered()


@operation("tray.create")
def create_tray(tray, picture, tooltip):
    made = trays[tray] = Tray(icon_from(**picture))
    made.setToolTip(tooltip)

    def activated(reason):
        button = PRESSED.get(reason, "left")
        if button is not None:
            tell("tray.pressed", tray=tray, button=button)

    made.activated.connect(activated)
    made.show()


@operation("tray.has-place")
def has_place():
    return Tray.isSystemTrayAvailable()


@operation("tray.set")
def set_tray(tray, picture=None, tooltip=None):
    if picture is not None:
        trays[tray].setIcon(icon_from(**picture))
    if tooltip is not None:
        trays[tray].setToolTip(tooltip)


@operation("tray.destroy")
def destroy_tray(tray):
    gone = trays.pop(tray)
    gone.hide()
    gone.deleteLater()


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
