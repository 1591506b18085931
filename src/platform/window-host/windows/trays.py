"""The program's icons near the clock."""

import base64

from computer.this_system import module_for
from qt import QtCore, QtGui, QtWidgets
from wire import Later, Numbered, Refusal, operation, tell

Tray = QtWidgets.QSystemTrayIcon
PRESSED = {Tray.ActivationReason.Context: "right", Tray.ActivationReason.MiddleClick: None}

trays = Numbered()
# A panel that takes longer has no place for them now.
ANSWER_MS = 2000


def once_panel_answers(run):
    try:
        module_for("panel").once_it_answers(run)
    except (ImportError, Refusal):
        run()


class NearClock:
    """One icon. It comes with what was last said of it, once the desktop's panel can take it."""

    def __init__(self, number, picture, tooltip):
        self.number = number
        self.picture = picture
        self.tooltip = tooltip
        self.icon = None
        self.is_gone = False
        once_panel_answers(self.come)

    def come(self):
        if self.is_gone:
            return
        self.icon = Tray(self.picture)
        self.icon.setToolTip(self.tooltip)
        self.icon.activated.connect(self.activated)
        self.icon.show()

    def activated(self, reason):
        button = PRESSED.get(reason, "left")
        if button is not None:
            tell("tray.pressed", tray=self.number, button=button)

    def set_picture(self, picture):
        self.picture = picture
        if self.icon:
            self.icon.setIcon(picture)

    def set_tooltip(self, tooltip):
        self.tooltip = tooltip
        if self.icon:
            self.icon.setToolTip(tooltip)

    def go(self):
        self.is_gone = True
        if self.icon:
            self.icon.hide()
            self.icon.deleteLater()


@operation("tray.create")
def create_tray(tray, picture, tooltip):
    trays[tray] = NearClock(tray, icon_from(**picture), tooltip)


@operation("tray.has-place")
def has_place():
    later = Later()
    once_panel_answers(lambda: later.has_ended() or later.answer(Tray.isSystemTrayAvailable()))
    QtCore.QTimer.singleShot(ANSWER_MS, lambda: later.answer(False))
    return later


@operation("tray.set")
def set_tray(tray, picture=None, tooltip=None):
    if picture is not None:
        trays[tray].set_picture(icon_from(**picture))
    if tooltip is not None:
        trays[tray].set_tooltip(tooltip)


@operation("tray.destroy")
def destroy_tray(tray):
    trays.pop(tray).go()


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
