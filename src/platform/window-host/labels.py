"""How words stand in a box."""

from qt import QtCore, QtWidgets


def begin_at_start(box):
    """An address in Latin letters stands below its Hebrew question, not across from it."""
    side = QtCore.Qt.AlignmentFlag
    is_right = box.layoutDirection() == QtCore.Qt.LayoutDirection.RightToLeft
    start = side.AlignAbsolute | (side.AlignRight if is_right else side.AlignLeft)
    for label in box.findChildren(QtWidgets.QLabel):
        label.setAlignment(start | side.AlignTop)
