"""What is pressed before anybody can have read a question was meant for what stood there before."""

from qt import QtCore, QtWidgets

Type = QtCore.QEvent.Type
Key = QtCore.Qt.Key
ENTER = (Key.Key_Return, Key.Key_Enter)
ANSWERING = (*ENTER, Key.Key_Space)

# A page may have chosen the moment.
SOONEST_ANSWER_MS = 500
PRESSES = (
    Type.MouseButtonPress,
    Type.MouseButtonDblClick,
    Type.TouchBegin,
    Type.KeyPress,
    Type.Shortcut,
)


def keep_unread_from(dialog):
    """Whichever part of it that would reach; Escape closes it at once."""
    unread = Unread(dialog)
    for part in (dialog, *dialog.findChildren(QtWidgets.QWidget)):
        part.installEventFilter(unread)


class Unread(QtCore.QObject):
    """Keeps it from what this is installed on. A key that is still held counts as one press."""

    def __init__(self, question):
        super().__init__(question)
        self.since = QtCore.QElapsedTimer()
        self.since.start()
        self.released_at = None

    def eventFilter(self, part, event):
        kind = event.type()
        if kind == Type.Show and part.isWidgetType() and part.isWindow():
            self.since.start()
            # From the window on: a press on a part of it would move the keyboard there.
            part.windowHandle().installEventFilter(self)
        elif kind == Type.KeyRelease:
            self.released_at = event.timestamp() or None  # Keyboards on the screen may tell none.
        is_early = kind in PRESSES and not self.since.hasExpired(SOONEST_ANSWER_MS)
        if kind != Type.KeyPress:
            return is_early
        # On a busy computer Qt tells most repeats of a held key as if it had been let go and pressed.
        is_held = event.isAutoRepeat() or event.timestamp() == self.released_at
        return (is_held and event.key() in ANSWERING) or (is_early and event.key() != Key.Key_Escape)
