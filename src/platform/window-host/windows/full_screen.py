"""
Lets a page fill the screen, for example with a video. An external page could imitate the app's own windows
there and ask for the PIN. So a notice shows the site's name at first, whenever the user types, clicks or taps,
and while the pointer is at the upper edge.
"""

from addresses import host_of
from keyboard.keys import press_of
from language import texts
from pages.page import Action, Setting
from pages.scripts import APART
from qt import QtCore, QtWidgets, soon
from questions.above_page import SiteName

Type = QtCore.QEvent.Type
Key = QtCore.Qt.Key
NOTICE_MS = 5000
PRESSES = (Type.MouseButtonPress, Type.MouseButtonDblClick, Type.TouchBegin)
SETTLED_MS = 500
# From the upper edge, in pixels.
NEAR = 4
DISTANCE = 24
# Leaves full screen, also if the page enters it only later, for example because it is hidden now.
LEAVE = """{
  const events = ['fullscreenchange', 'fullscreenerror'];
  const leave = () => {
    for (const name of events) document.removeEventListener(name, leave);
    if (document.fullscreenElement) document.exitFullscreen().catch(() => {});
  };
  if (document.fullscreenElement) leave();
  else for (const name of events) document.addEventListener(name, leave);
}"""


class FullScreen(QtCore.QObject):
    def __init__(self, page):
        super().__init__(page)
        self.page = page
        self.is_on = False
        # Of a page from outside.
        self.notice = None
        # One that comes back from the taskbar passes for a plain window for a moment.
        self.settling = QtCore.QTimer(self, singleShot=True, interval=SETTLED_MS)
        self.settling.timeout.connect(self._follow_window)
        # Its window filled the screen before.
        self.was_full = False
        page.settings().setAttribute(Setting.FullScreenSupportEnabled, True)
        page.fullScreenRequested.connect(self._wanted)

    def _wanted(self, request):
        view, window = self.page.view, self.page.view.window()
        if not request.toggleOn():
            request.accept()
            self._end()
        elif view.receives_keys() and window.can_be_filled():
            request.accept()
            self._begin(host_of(request.origin()) or host_of(self.page.url()), window)
        else:
            # The window stays as it is. Qt wouldn't tell Chromium about `reject()`, and Chromium would then
            # ignore all later requests of the page.
            request.accept()
            self.page.runJavaScript(LEAVE, APART)

    def _begin(self, site, window):
        self.was_full = window.isFullScreen()
        self.is_on = True
        # Shows no notice for the user's own videos. Their pages are treated like external ones, but have the
        # host name of the workspace.
        if self.page.is_from_outside and site != host_of(window.page.url()):
            self.notice = Notice(self.page.view, site, self.leave)
            self.page.view.lists.keep_off(self.notice)
        window.fill_with(self.page.view)
        window.enter_full_screen()
        for part in self._heard():
            part.installEventFilter(self)

    def leave(self):
        """At once, though the page may hang."""
        if self.is_on:
            self._end()
            self.page.triggerAction(Action.ExitFullScreen)

    def _end(self):
        if not self.is_on:
            return
        self.is_on = False
        if self.notice is not None:
            self.notice.deleteLater()
            self.notice = None
            self.page.view.lists.keep_off(None)
        for part in self._heard():
            part.removeEventFilter(self)
        window = self.page.view.window()
        window.fill_with(None)
        if not self.was_full:
            window.leave_full_screen()

    def _follow_window(self):
        if self.is_on and not self.page.view.window().is_full_or_minimized():
            self.leave()

    def _follow_keyboard(self):
        """As to the address, which the person would not see."""
        if not self.page.view.has_keyboard():
            self.leave()

    def _heard(self):
        view = self.page.view
        return [view.window(), view, *view.findChildren(QtWidgets.QWidget)]

    def eventFilter(self, part, event):
        if not self.is_on:
            return False
        if event.type() == Type.Hide and part is self.page.view and not event.spontaneous():
            self.leave()
        elif event.type() == Type.WindowStateChange:
            self.settling.start()
        elif event.type() == Type.FocusOut:
            soon(self._follow_keyboard)  # It comes back within the step when a list has closed.
        elif event.type() == Type.KeyPress:
            if event.key() == Key.Key_Escape:
                self.leave()
                return True
            if self.notice is not None and press_of(event) is None and event.text():
                self.notice.come()
        elif self.notice is not None:
            is_at_edge = event.type() == Type.MouseMove and event.position().y() < NEAR
            # What an input method writes is typed too, but arrives without a key press.
            if is_at_edge or event.type() in (*PRESSES, Type.InputMethod):
                self.notice.come()
        return False


class Notice(QtWidgets.QFrame):
    def __init__(self, view, site, leave):
        super().__init__(view, autoFillBackground=True)
        self.setFrameShape(QtWidgets.QFrame.Shape.StyledPanel)
        self.going = QtCore.QTimer(self, singleShot=True, interval=NOTICE_MS)
        self.going.timeout.connect(self.hide)
        inside = QtWidgets.QHBoxLayout(self)
        back = QtWidgets.QPushButton(texts["back"], self)
        # The page goes on hearing the keys.
        back.setFocusPolicy(QtCore.Qt.FocusPolicy.NoFocus)
        back.clicked.connect(leave)
        for part in (SiteName(site), QtWidgets.QLabel(texts["fullScreen"]), back):
            inside.addWidget(part)
        view.installEventFilter(self)
        self.come()

    def come(self):
        self.adjustSize()
        self.move((self.parent().width() - self.width()) // 2, DISTANCE)
        self.show()
        self.raise_()
        self.going.start()

    def eventFilter(self, _view, event):
        if event.type() == Type.Resize and self.isVisible():
            self.come()
        return False
