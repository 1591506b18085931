"""Stands where windows are to go whose host has no time for it: a host that hangs draws nothing.

Each line it reads is a curtain's number with its place and colour, or with null: it goes again. Each
line it writes is what was typed before one, for whatever stands there after it.
"""

import json
import os
import sys
import threading

from computer.darwin.cocoa import tell_application
from own_input import take_input
from qt import QtCore, QtGui, Signal
from surroundings import start_words

Hint = QtCore.Qt.WindowType
# A lock gives the host less. Elsewhere the person goes on in other programs while it hangs.
KEYBOARD_MS = 5000


class Curtain(QtGui.QRasterWindow):
    def __init__(self, x, y, width, height, colour):
        super().__init__()
        self.typed = []
        # What is to go may be seen through nothing.
        self.colour = QtGui.QColor(QtGui.QColor(colour).rgb())
        # A tool tip stands before all others at once: no window manager is asked.
        self.setFlags(Hint.ToolTip | Hint.WindowStaysOnTopHint | Hint.WindowDoesNotAcceptFocus)
        self.setGeometry(x, y, width, height)
        self.show()
        # Whoever types a PIN blindly would type it into what is to go.
        self.setKeyboardGrabEnabled(True)
        QtCore.QTimer.singleShot(KEYBOARD_MS, lambda: self.setKeyboardGrabEnabled(False))

    def keyPressEvent(self, event):
        if event.text():
            self.typed.append([event.key(), event.text()])

    def paintEvent(self, _event):
        painter = QtGui.QPainter(self)
        painter.fillRect(QtCore.QRect(0, 0, self.width(), self.height()), self.colour)
        painter.end()


class Orders(QtCore.QObject):
    came = Signal(str)

    def __init__(self):
        super().__init__()
        self.curtains = {}
        self.input = take_input()
        self.came.connect(self.follow, QtCore.Qt.ConnectionType.QueuedConnection)

    def read(self):
        for line in self.input:
            self.came.emit(line.decode())
        os._exit(0)

    def follow(self, line):
        number, place = json.loads(line)
        before = self.curtains.pop(number, None)
        if before is not None:
            before.destroy()
            if before.typed:
                print(json.dumps(before.typed), flush=True)
        if place is not None:
            self.curtains[number] = Curtain(**place)


# It says nothing, and Qt would wait where the desktop's service for screen readers hangs.
os.environ["AT_SPI_BUS_ADDRESS"] = "unix:path=/dev/null"
application = QtGui.QGuiApplication(start_words())
application.setQuitOnLastWindowClosed(False)
if sys.platform == "darwin":
    no_icon_in_dock = 1
    tell_application(b"setActivationPolicy:", no_icon_in_dock)
orders = Orders()
threading.Thread(target=orders.read, daemon=True).start()
application.exec()
