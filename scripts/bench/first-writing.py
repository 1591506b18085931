"""Waits until writing stands in the middle of the screen, and says so."""

import sys
import time

try:
    from PySide6.QtGui import QGuiApplication
except ImportError:
    from PyQt6.QtGui import QGuiApplication

EMPTY_WINDOW_COLOURS = 8

application = QGuiApplication(sys.argv)
screen = application.primaryScreen()
middle = screen.geometry().adjusted(400, 250, -400, -250)
print("ready", flush=True)
while True:
    picture = screen.grabWindow(0, middle.x(), middle.y(), middle.width(), middle.height())
    image = picture.toImage()
    rows, columns = range(0, image.height(), 8), range(0, image.width(), 2)
    if len({image.pixel(x, y) for y in rows for x in columns}) > EMPTY_WINDOW_COLOURS:
        print("writing", flush=True)
        sys.exit()
    time.sleep(0.005)
