"""Where a page is seen."""

from addresses import text_of
from files.dragged_data import drop_named_files
from keyboard.keys import KeyFilter
from files.print_dialog import PrintDialog
from keyboard.pdf_reading import PdfReading
from keyboard.text_keys import WordSteps
from limits.allowances import MOST_LETTERS, MOST_SELECTED, Allowance
from pages.gestures import Gestures, click_again
from pages.lists import PageLists
from pages.scripts import APART
from pages.visibility import UNSEEN, is_on_screen
from qt import QtCore, QtGui, QtWebEngineCore, QtWebEngineWidgets, QtWidgets, soon
from questions.above_page import AbovePage
from wire import tell

Reason = QtCore.Qt.FocusReason
Type = QtCore.QEvent.Type
OPENED = (QtCore.Qt.WindowType.Popup, QtCore.Qt.WindowType.ToolTip)

Edit = QtWebEngineCore.QWebEngineContextMenuRequest.EditFlag
EDITS = {
    "cut": Edit.CanCut,
    "copy": Edit.CanCopy,
    "paste": Edit.CanPaste,
    "select-all": Edit.CanSelectAll,
}

# The engine lays it out anew at every move of the pointer, and no window answers meanwhile.
ENDLESS_TIP = 100_000
CUT_TIPS = f"""for (const one of document.querySelectorAll('[title]')) {{
  if (one.title.length > {MOST_LETTERS}) one.title = one.title.slice(0, {MOST_LETTERS});
}}"""


class View(QtWebEngineWidgets.QWebEngineView):
    """In a window, or as a view above its page."""

    def __init__(self, page):
        super().__init__()
        self.gestures = Gestures()
        self.pdf_reading = PdfReading(page)
        self.word_steps = WordSteps()
        # It had the keyboard when the engine last made a new part.
        self.loses_keyboard = False
        # Before the page has heard of the first, some more may come.
        self.endless_tips = Allowance(at_once=5, a_second=0.1)
        # To make one and take it away again holds up all windows for a moment too.
        self.needless_dialogs = Allowance(at_once=10, a_second=1)
        self.setPage(page)
        self.lists = PageLists(self)
        self.is_wanted = True
        self.throttled = True
        self.keys = None
        # Where it stands when it does not fill its window.
        self.placed = QtCore.QRect()

    def ask_keys(self, on):
        parts = self.findChildren(QtWidgets.QWidget)
        if self.keys is not None:
            for part in parts:
                part.removeEventFilter(self.keys)
        self.keys = KeyFilter(self.page()) if on else None
        if on:
            for part in parts:
                part.installEventFilter(self.keys)

    def event(self, event):
        """Qt would lay out whatever a page has written as its tip."""
        if event.type() == Type.ToolTipChange:
            tip = self.toolTip()
            if len(tip) > MOST_LETTERS:
                self.setToolTip(tip[:MOST_LETTERS])
            if len(tip) > ENDLESS_TIP:
                self._end_tips()
        return super().event(event)

    def _end_tips(self):
        """A page that goes on all the same is ended."""
        if self.page().process.is_gone:
            return
        if self.endless_tips.suffices():
            self.page().runJavaScript(CUT_TIPS, APART)
        else:
            soon(self._end_page)

    def _end_page(self):
        page = self.page()
        if page.is_from_outside and not page.process.is_gone:
            self.refuse_dialogs()
            page.once_free(page.process.fall, waits=False)

    def refuse_dialogs(self, but=()):
        """A page that goes while it waits for one would take the whole program along."""
        for dialog in self.findChildren(QtWidgets.QDialog):
            if not isinstance(dialog, but):
                dialog.reject()

    def childEvent(self, event):
        if event.added():
            self.loses_keyboard = self.has_keyboard()
        elif event.removed():
            # The part of the site before takes it along, unless the person is elsewhere by now.
            # Not within this step: the next part is still to come.
            soon(self._take_keyboard_back)
        elif event.polished():
            # Never sooner: one of ours is not wholly made yet when it is added.
            self._take_in(event.child())

    def adopt(self, dialog):
        """
        Makes the page the parent of this dialog. The constructor must not do that, because PySide6 would crash
        in `childEvent`. If the user types in another window or program by now, the dialog doesn't take the focus.
        """
        if not self.isActiveWindow():
            dialog.setAttribute(QtCore.Qt.WidgetAttribute.WA_ShowWithoutActivating)
        dialog.setParent(self, dialog.windowFlags())
        self._take_in(dialog)

    def _take_in(self, part):
        """
        Called for every widget that Qt WebEngine creates in this view. These are the lists and dialogs of the
        page, and for each new site a widget that gets the key presses.
        """
        part.installEventFilter(self.gestures)
        if not part.isWindow():  # Dialogs handle Escape themselves.
            part.installEventFilter(self.pdf_reading)
            part.installEventFilter(self.word_steps)
            self.keep_unseen_apart()
        if self.keys is not None:
            part.installEventFilter(self.keys)
        if part.windowType() in OPENED:
            part.installEventFilter(self.lists)
        elif part.isWindow():
            part.setMaximumSize(self.screen().size())
        if isinstance(part, QtWidgets.QDialog):
            # Only one dialog may be open, because a page could open any number of them.
            is_asking = any(dialog.isVisible() for dialog in self.findChildren(QtWidgets.QDialog))
            is_for_colour = isinstance(part, QtWidgets.QColorDialog)
            may_open = self.is_used() if is_for_colour else self.can_be_used()
            if is_asking or not may_open:
                part.setAttribute(UNSEEN)
                soon(part.reject)
                if not self.needless_dialogs.suffices():
                    soon(self._end_page)
            if is_for_colour:
                # Qt WebEngine doesn't wait for the answer, so the user can go on working in the workspace.
                part.setWindowModality(QtCore.Qt.WindowModality.NonModal)

    def focusNextPrevChild(self, is_next):
        """The page has no further stop. Where nothing else takes the keyboard, it begins again there."""
        part = self.window().focusWidget()
        # Nobody pressed Tab: the site before goes, and the next one takes its place.
        if part is not None and not part.isVisible():
            return False
        has_next = super().focusNextPrevChild(is_next)
        if part is not None and self.window().focusWidget() == part:
            part.clearFocus()
            part.setFocus(Reason.TabFocusReason if is_next else Reason.BacktabFocusReason)
        return has_next

    def _take_keyboard_back(self):
        if self.loses_keyboard and self.window().focusWidget() is None:
            self.setFocus()

    def place(self, bounds):
        self.placed = bounds
        window = self.window()
        if window is self or window.filled_by is not self:
            self.setGeometry(bounds)

    def take_keyboard(self, pressed=False):
        """For the page, or for what is asked above it, which nobody answers by a press on the page."""
        asked = [other for other in self.findChildren(AbovePage) if not other.isHidden()]
        (asked[-1].first if asked else self).setFocus()
        if pressed and not asked:
            # As the person has pressed the window there, before the view was in its place.
            click_again(self.window().pressed_at)

    def show_if_wanted(self):
        """In its window, which may not be shown yet."""
        self.setVisible(self.is_wanted)
        self.page().setVisible(self.is_wanted or not self.throttled)

    def has_keyboard(self):
        """In its window. Before its first page the engine has no part in it to take the keys."""
        focus = self.window().focusWidget()
        return focus is self or self.isAncestorOf(focus)

    def can_be_used(self):
        """Returns whether the page is on the screen, and no PIN card or other dialog blocks its window."""
        return is_on_screen(self) and self.isEnabled() and not self.window().isMinimized()

    def is_used(self):
        """
        Returns whether the page has the keyboard focus of its window. Otherwise a dialog that the page opens
        would get the keys that the user presses in another page.
        """
        return self.can_be_used() and self.has_keyboard()

    def receives_keys(self):
        """
        Returns whether the keys that the user presses go to this page, or to a list that the page has opened.
        `isActiveWindow` alone isn't enough, because it doesn't change while a list is open.
        """
        focused = QtGui.QGuiApplication.focusWindow()
        own = self.window().windowHandle()
        is_in_front = focused in (None, own) or focused.type() == QtCore.Qt.WindowType.Popup
        return self.is_used() and self.isActiveWindow() and is_in_front

    def setVisible(self, visible):
        """
        When the view is hidden, gives its keyboard focus to the window's own page. Otherwise Qt would give it
        to any widget. Does the same if no widget has the focus, because Qt deletes the focused one when a
        page crashes.
        """
        window = self.window()
        if not visible and window is not self and (self.has_keyboard() or window.focusWidget() is None):
            window.page.view.setFocus()
        super().setVisible(visible)

    def keep_unseen_apart(self):
        """What Qt draws a page on is a window too, by which newer ones tell screen readers of unseen pages."""
        kind = QtCore.Qt.WindowType.Window if is_on_screen(self) else QtCore.Qt.WindowType.Popup
        for window in QtGui.QGuiApplication.topLevelWindows():
            if window.title() == "Offscreen":
                if window.property("page") is None:
                    window.setProperty("page", self.page().number)
                if window.property("page") == self.page().number:
                    window.setFlags(kind)

    def showEvent(self, event):
        self.keep_unseen_apart()
        if self.page().pulse.rests:  # Qt would show the page too.
            QtWidgets.QWidget.showEvent(self, event)
        else:
            super().showEvent(event)

    def hideEvent(self, event):
        self.keep_unseen_apart()
        self.lists.close()
        if not event.spontaneous():  # Hide events are spontaneous when the window is minimized.
            # While the page is hidden, the user can't see which page a dialog belongs to.
            self.refuse_dialogs(but=PrintDialog)
        if self.throttled:
            super().hideEvent(event)
        else:  # `QWebEngineView` would hide the page for a moment, and the page would stop its video.
            QtWidgets.QWidget.hideEvent(self, event)

    def throttle(self, on):
        self.throttled = on
        self.page().show_if_seen()

    def dragEnterEvent(self, event):
        if isinstance(event.source(), View):  # Else it comes from another program, or from ours.
            drop_named_files(event.mimeData())
        if event.mimeData().hasUrls() and not event.mimeData().urls():
            event.ignore()  # The engine would end at a list of none.
        else:
            super().dragEnterEvent(event)

    def contextMenuEvent(self, event):
        """Opens no menu if the page has delayed the user's click, because the menu would get all keys."""
        if not self.receives_keys():
            return
        request = self.lastContextMenuRequest()
        self.window().menu_place = event.globalPos()
        tell(
            "page.context-menu",
            page=self.page().number,
            x=event.pos().x(),
            y=event.pos().y(),
            selection=request.selectedText()[:MOST_SELECTED],
            editable=request.isContentEditable(),
            edits=[name for name, flag in EDITS.items() if flag in request.editFlags()],
            link=text_of(request.linkUrl()),
            suggestions=request.spellCheckerSuggestions(),
        )
