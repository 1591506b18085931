"""How Qt draws its own boxes."""

from language import spoken
from qt import QtCore, QtWidgets

Hint = QtWidgets.QStyle.StyleHint
Contents = QtWidgets.QStyle.ContentsType
TextFormat = QtCore.Qt.TextFormat
# For which Qt leaves room.
TICKS = 20


class Style(QtWidgets.QProxyStyle):
    def polish(self, part):
        """Qt would draw as HTML whatever looks so, and load what that names: pages and files bring it."""
        if isinstance(part, QtWidgets.QLabel) and part.textFormat() == TextFormat.AutoText:
            part.setTextFormat(TextFormat.PlainText)
        return super().polish(part)

    def styleHint(self, hint, option=None, widget=None, answer=None):
        if hint == Hint.SH_DialogButtonBox_ButtonsHaveIcons:
            return 0  # Beside a picture Qt cuts off what a button says in Hebrew or Arabic.
        if hint == Hint.SH_UnderlineShortcut and are_letters_joined():
            return 0
        return super().styleHint(hint, option, widget, answer)

    def drawControl(self, kind, option, painter, widget=None):
        # Else Qt draws a path in a list as it does the words around it.
        painter.setLayoutDirection(option.direction)
        super().drawControl(kind, option, painter, widget)

    def sizeFromContents(self, kind, option, size, widget=None):
        """Qt forgets that the column for ticks grows with the letters, and would shorten the words."""
        found = super().sizeFromContents(kind, option, size, widget)
        if kind == Contents.CT_MenuItem:
            found.setWidth(found.width() + max(0, found.height() - TICKS))
        return found


def are_letters_joined():
    """A line below one tears an Arabic word apart, or passes for a part of the letter."""
    return spoken["locale"].language() == QtCore.QLocale.Language.Arabic
