"""How words stand in a box."""

import html

from qt import QtCore, QtGui, QtWidgets

# Lines that are read with ease, as many times as wide as their letters are high.
WIDTH = 23


class Words(QtWidgets.QLabel):
    def __init__(self, text):
        # As plain text, lines in Hebrew and Arabic would not begin below each other.
        paragraph = f'<p style="white-space: pre-wrap">{html.escape(text)}</p>'
        super().__init__(paragraph, wordWrap=True)
        self.setTextFormat(QtCore.Qt.TextFormat.RichText)

    def sizeHint(self):
        width = WIDTH * QtGui.QFontInfo(self.font()).pixelSize()
        return QtCore.QSize(width, self.heightForWidth(width))


def begin_at_start(box):
    """An address in Latin letters stands below its Hebrew question, not across from it."""
    side = QtCore.Qt.AlignmentFlag
    is_right = box.layoutDirection() == QtCore.Qt.LayoutDirection.RightToLeft
    start = side.AlignAbsolute | (side.AlignRight if is_right else side.AlignLeft)
    for label in box.findChildren(QtWidgets.QLabel):
        label.setAlignment(start | side.AlignTop)
