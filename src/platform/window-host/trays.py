"""The program's icons near the clock."""

from pictures import icon_from
from qt import QtWidgets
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
