"""Waits until the middle of the screen is empty, then until writing stands there; says both."""

import sys
import time

sys.path.append(sys.path[0] + "/../../src/platform/window-host")
from qt import QtGui

EMPTY_WINDOW_COLOURS = 8

application = QtGui.QGuiApplication(sys.argv)
screen = application.primaryScreen()
middle = screen.geometry().adjusted(400, 250, -400, -250)


def shows_writing():
    picture = screen.grabWindow(0, middle.x(), middle.y(), middle.width(), middle.height())
    image = picture.toImage()
    rows, columns = range(0, image.height(), 8), range(0, image.width(), 2)
    return len({image.pixel(x, y) for y in rows for x in columns}) > EMPTY_WINDOW_COLOURS


while shows_writing():  # A program that ended just now.
    time.sleep(0.1)
print("ready", flush=True)
last_moment = time.monotonic() + 60
while not shows_writing():
    if time.monotonic() > last_moment:
        sys.exit("No window showed writing.")
    time.sleep(0.005)
print("writing", flush=True)
