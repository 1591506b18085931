"""At each line that it reads: says when the screen first looked as it then stays for so many ms."""

import sys
import time

sys.path.append(sys.path[0] + "/../../src/platform/window-host")
from qt import QtCore, QtGui

# So much may still change: the caret blinks, and a clock goes on.
LIKE = 0.99
LONGEST_SECONDS = 30

application = QtGui.QGuiApplication(sys.argv)
screen = application.primaryScreen()


def look():
    picture = screen.grabWindow(0).toImage().scaled(280, 180)
    grey = picture.convertToFormat(QtGui.QImage.Format.Format_Grayscale8)
    pixels = QtCore.QBuffer()
    pixels.open(QtCore.QIODevice.OpenModeFlag.WriteOnly)
    grey.save(pixels, "BMP")
    return bytes(pixels.data())


def are_alike(one, other):
    return sum(a == b for a, b in zip(one, other)) > LIKE * len(one)


print("ready", flush=True)
for line in sys.stdin:
    quiet_seconds = int(line) / 1000
    begin = changed = time.time()
    pictures = [(begin, look())]
    while time.time() < min(changed + quiet_seconds, begin + LONGEST_SECONDS):
        picture = look()
        if not are_alike(picture, pictures[-1][1]):
            changed = time.time()
            pictures.append((changed, picture))
        time.sleep(0.005)
    last = pictures[-1][1]
    print(round(1000 * next(at for at, picture in pictures if are_alike(picture, last))), flush=True)
