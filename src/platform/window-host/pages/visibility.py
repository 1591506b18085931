"""Whether a page or window is on the screen."""

from qt import QtCore

# Set on a window whose page already paints although the window is not shown yet.
UNSEEN = QtCore.Qt.WidgetAttribute.WA_DontShowOnScreen


def is_on_screen(widget):
    """Returns True also if other windows cover the widget."""
    return widget.isVisible() and not widget.window().testAttribute(UNSEEN)
