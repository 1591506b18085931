"""How large the host itself writes: the person has chosen that for the workspace's pages."""

import re

from qt import QtGui, QtWidgets
from wire import operation

Fonts = QtGui.QFontDatabase
# What they are in the computer's own size. Larger ones would leave a dialog no room for its buttons.
LEAST, MOST = 1, 2

chosen = {"size": 1}


@operation("app.letters")
def write(size):
    chosen["size"] = min(max(size, LEAST), MOST)
    font = Fonts.systemFont(Fonts.SystemFont.GeneralFont)
    font.setPixelSize(sized(QtGui.QFontInfo(font).pixelSize()))
    QtWidgets.QApplication.setFont(font)


def sized(pixels):
    return round(pixels * chosen["size"])


def sized_look(style, most=MOST):
    """`most`: what there is room for."""
    size = max(LEAST, min(chosen["size"], most))
    return re.sub(r"(\d+)px", lambda found: f"{round(int(found[1]) * size)}px", style)
