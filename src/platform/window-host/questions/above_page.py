"""What the person is asked above a page, in the name of a site."""

from keyboard.keys import tell_unused
from letters import sized_look
from qt import QtCore, QtWidgets
from questions.labels import begin_at_start
from questions.look import BUTTONS
from questions.unread import ENTER, Unread

Buttons = QtWidgets.QDialogButtonBox
Button = Buttons.StandardButton
Type = QtCore.QEvent.Type
Alignment = QtCore.Qt.AlignmentFlag
AGREEING = (Buttons.ButtonRole.AcceptRole, Buttons.ButtonRole.YesRole)

LOOK = """
#shade { background: rgba(34, 37, 43, 0.3); }
#box { background: #ffffff; border-radius: 14px; }
#box QLabel, #box QScrollArea, #box QScrollArea > * { background: #ffffff; color: #22252b; }
#box QLabel, QLineEdit { font-size: 15px; }
QLineEdit {
  padding: 8px; border: 1px solid #6a6e78; border-radius: 8px; background: #ffffff; color: #22252b;
}
QLineEdit:focus { border: 2px solid #2f5fd0; padding: 7px; }
"""


class Asker(QtCore.QObject):
    """Has at most one question open above its page."""

    def __init__(self, page):
        super().__init__(page)
        self.page = page
        self.question = None

    def end_question(self):
        if self.question is not None:
            self.question.leave()
            self.question.deleteLater()
            self.question = None


class AbovePage(QtWidgets.QWidget):
    """Covers the view, so that no click waits for the page."""

    # What it takes in letters of the computer's own size.
    HEIGHT = 150

    def __init__(self, view, refuse):
        super().__init__(view)
        self.refuse = refuse
        self.setObjectName("shade")
        self.setAttribute(QtCore.Qt.WidgetAttribute.WA_StyledBackground)
        # What gets the keyboard.
        self.first = None
        view.installEventFilter(self)

    def ask(self, site, parts, buttons, first):
        self.first = first
        buttons.rejected.connect(self.refuse)
        unread = Unread(self)
        for button in buttons.buttons():
            if buttons.buttonRole(button) in AGREEING:
                button.installEventFilter(unread)
        main = first if first in buttons.buttons() else buttons.button(Button.Ok)
        main.setProperty("main", True)
        box = QtWidgets.QFrame(self, objectName="box")
        inside = QtWidgets.QVBoxLayout(box)
        inside.setContentsMargins(24, 20, 24, 20)
        inside.setSpacing(14)
        for part in (SiteName(site), *parts, buttons):
            inside.addWidget(part)
        begin_at_start(box)
        QtWidgets.QVBoxLayout(self).addWidget(box, 0, Alignment.AlignCenter)

        view = self.parent()
        view.lists.close()
        self.fit()
        self.show()
        # Whoever writes elsewhere is not to answer by chance.
        if view.has_keyboard():
            first.setFocus()

    def fit(self):
        size = self.parent().size()
        self.resize(size)
        look = sized_look(LOOK + BUTTONS, most=size.height() / self.HEIGHT)
        if look != self.styleSheet():
            self.setStyleSheet(look)

    def eventFilter(self, view, event):
        if event.type() == Type.Resize:
            self.fit()
        elif event.type() == Type.ChildAdded and event.child() is not self:
            self.raise_()  # The engine draws each new site in a widget of its own.
        return False

    def keyPressEvent(self, event):
        pressed = self.focusWidget()
        if event.key() == QtCore.Qt.Key.Key_Escape:
            self.refuse()
        elif event.key() in ENTER and isinstance(pressed, QtWidgets.QPushButton):
            pressed.click()  # By themselves buttons hear it in a dialog only.
        else:
            tell_unused(self.parent().page(), event)  # For the browser around it.

    def focusNextPrevChild(self, is_next):
        """Tab goes around in the question: the next Enter would be for something below it."""
        tab = QtCore.Qt.FocusPolicy.TabFocus
        parts = [part for part in self.findChildren(QtWidgets.QWidget) if part.isVisible()]
        stops = [part for part in parts if part.focusPolicy() & tab and part.isEnabled()]
        if self.focusWidget() not in stops:
            return False
        step = 1 if is_next else -1
        stops[(stops.index(self.focusWidget()) + step) % len(stops)].setFocus()
        return True

    def leave(self):
        if self.isAncestorOf(self.window().focusWidget()):
            self.parent().setFocus()
        self.hide()


def is_asked_above(view):
    return any(question.isVisible() for question in view.findChildren(AbovePage))


class SiteName(QtWidgets.QLabel):
    """Where there is no room the beginning goes: whose site it is stands at the end."""

    def __init__(self, name):
        super().__init__(name)
        self.name = name
        self.setStyleSheet("font-weight: bold")
        self.setMinimumWidth(1)
        if self.layoutDirection() == QtCore.Qt.LayoutDirection.RightToLeft:
            # Its letters go the other way, and would stand on the other side.
            self.setAlignment(Alignment.AlignRight | Alignment.AlignAbsolute)

    def sizeHint(self):
        return self.fontMetrics().size(0, self.name)

    def resizeEvent(self, event):
        super().resizeEvent(event)
        beginning = QtCore.Qt.TextElideMode.ElideLeft
        self.setText(self.fontMetrics().elidedText(self.name, beginning, self.width()))
