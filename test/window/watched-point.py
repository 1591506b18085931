"""Says each colour that a point of the screen takes: watched-point.py X Y."""

import sys
import time

sys.path.append(sys.path[0] + "/../../src/platform/window-host")
from qt import QtGui

application = QtGui.QGuiApplication(sys.argv)
screen = application.primaryScreen()
x, y = map(int, sys.argv[1:3])
before = None
while True:
    image = screen.grabWindow(0, x, y, 1, 1).toImage()
    if image.isNull():
        sys.exit()  # The display has gone, and nobody ends whom a killed run left behind.
    colour = image.pixelColor(0, 0).name()
    if colour != before:
        print(colour, flush=True)
        before = colour
    application.processEvents()  # Else it keeps something of every picture.
    time.sleep(0.002)
