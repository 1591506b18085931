"""Key presses that can be a shortcut: the main side says whether the page may have them."""

import sys

from qt import QtCore, QtGui, is_deleted
from wire import ask, tell

Type = QtCore.QEvent.Type
Key = QtCore.Qt.Key
Reason = QtCore.Qt.FocusReason
UNCHOSEN = (Reason.ActiveWindowFocusReason, Reason.OtherFocusReason)
Modifier = QtCore.Qt.KeyboardModifier

IS_MAC = sys.platform == "darwin"
# Qt calls the Command key of a Mac Control, and the other way round.
CONTROL, META = Modifier.ControlModifier, Modifier.MetaModifier
if IS_MAC:
    CONTROL, META = META, CONTROL

# As pages know them.
NAMES = {
    Key.Key_Escape: "Escape",
    Key.Key_Tab: "Tab",
    Key.Key_Backtab: "Tab",
    Key.Key_Backspace: "Backspace",
    Key.Key_Return: "Enter",
    Key.Key_Enter: "Enter",
    Key.Key_Insert: "Insert",
    Key.Key_Delete: "Delete",
    Key.Key_Home: "Home",
    Key.Key_End: "End",
    Key.Key_PageUp: "PageUp",
    Key.Key_PageDown: "PageDown",
    Key.Key_Left: "ArrowLeft",
    Key.Key_Up: "ArrowUp",
    Key.Key_Right: "ArrowRight",
    Key.Key_Down: "ArrowDown",
    Key.Key_Menu: "ContextMenu",
    **{Key(Key.Key_F1.value + place): f"F{place + 1}" for place in range(24)},
}
WRITING = ("Tab", "Backspace", "Enter", "Delete")

# The keys by their numbers, which tell where a key lies, whatever is written on it.
PC_KEYS = """
Escape 1 2 3 4 5 6 7 8 9 0 Minus Equal Backspace
Tab Q W E R T Y U I O P BracketLeft BracketRight Enter
ControlLeft A S D F G H J K L Semicolon Quote Backquote
ShiftLeft Backslash Z X C V B N M Comma Period Slash ShiftRight NumpadMultiply
AltLeft Space CapsLock F1 F2 F3 F4 F5 F6 F7 F8 F9 F10 NumLock ScrollLock
Numpad7 Numpad8 Numpad9 NumpadSubtract Numpad4 Numpad5 Numpad6 NumpadAdd
Numpad1 Numpad2 Numpad3 Numpad0 NumpadDecimal - - IntlBackslash F11 F12
IntlRo Lang3 Lang4 Convert KanaMode NonConvert - NumpadEnter ControlRight NumpadDivide
"""
MAC_KEYS = """
A S D F H G Z X C V IntlBackslash B Q W E R Y T 1 2 3 4 6 5 Equal 9 7 Minus 8 0
BracketRight O U BracketLeft I P Enter L J Quote K Semicolon Backslash Comma Slash N M Period
Tab Space Backquote
"""
# On X11, eight numbers belong to nobody.
FIRST_KEY = 0 if IS_MAC else 1 if sys.platform == "win32" else 9
KEYS = dict(enumerate((MAC_KEYS if IS_MAC else PC_KEYS).split(), FIRST_KEY))


class KeyFilter(QtCore.QObject):
    def __init__(self, page):
        super().__init__(page)
        self.page = page
        self.composing = False
        # Their release is as little the page's as their press was.
        self.kept = set()

    def eventFilter(self, part, event):
        kind = event.type()
        if kind == Type.KeyPress:
            return self.keeps(event)
        if kind == Type.KeyRelease and number_of(event) in self.kept:
            self.kept.remove(number_of(event))
            return True
        # The window that comes back gives it the keyboard as before, and the main side orders so: nobody
        # has chosen the page.
        is_chosen = kind == Type.FocusIn and event.reason() not in UNCHOSEN
        if is_chosen or kind == Type.MouseButtonPress:
            tell("page.focused", page=self.page.number)
        if kind == Type.FocusIn:
            if event.reason() == Reason.PopupFocusReason:
                QtCore.QTimer.singleShot(0, lambda: focus_anew(part))
            if sys.platform == "linux":
                QtCore.QTimer.singleShot(0, lambda: take_input(part))
        if kind == Type.InputMethod:
            was_composing, self.composing = self.composing, event.preeditString() != ""
            # X11 writes the two letters of an Arabic key even with Ctrl held, over all that is marked.
            is_typed = bool(event.commitString()) and not was_composing
            # As it is now: Qt itself takes note of it with the next press that it hears of.
            held = QtGui.QGuiApplication.queryKeyboardModifiers()
            return sys.platform == "linux" and is_typed and is_chord(held)
        return False

    def keeps(self, event):
        press = press_of(event)
        if press is None or ask(
            "page.key", page=self.page.number, composing=self.composing, **press
        ):
            return False
        self.kept.add(number_of(event))
        return True


def is_chord(held):
    return bool(held & (CONTROL | META | Modifier.AltModifier))


def focus_anew(part):
    """After a menu of the page the engine would miss that the keyboard goes elsewhere next."""
    if not is_deleted(part) and part.hasFocus():
        part.clearFocus()
        part.setFocus()


def take_input(part):
    """Newer Qt hands the page by itself what an input method writes, and the filter would miss it."""
    if not is_deleted(part) and part.hasFocus():
        part.window().windowHandle().focusObjectChanged.emit(part)


def tell_unused(page, event):
    press = press_of(event)
    if press is not None:
        report_unused_key(page, press)


def report_unused_key(page, press):
    tell("page.unused-key", page=page.number, composing=False, **press)


def press_of(event):
    """None for plain writing, and for a key that does nothing by itself."""
    key, held = key_of(event), event.modifiers()
    if key is None or (not is_chord(held) and (len(key) == 1 or key in WRITING)):
        return None
    return {
        "key": key,
        "code": code_of(event, key),
        "control": bool(held & CONTROL),
        "alt": bool(held & Modifier.AltModifier),
        "shift": bool(held & Modifier.ShiftModifier),
        "meta": bool(held & META),
    }


def key_of(event):
    """None for one that does nothing by itself, such as Shift."""
    if event.key() in NAMES:
        return NAMES[event.key()]
    if not 0x20 <= event.key() <= sys.maxunicode:
        return None
    # With Ctrl held, the event's own text is no letter.
    letter = chr(event.key())
    return letter if event.modifiers() & Modifier.ShiftModifier else letter.lower()


def code_of(event, key):
    place = KEYS.get(number_of(event), "-")
    if place == "-":
        return key if key in NAMES.values() else ""
    if len(place) > 1:
        return place
    return f"Digit{place}" if place.isdigit() else f"Key{place}"


def press_key(part, key, text, held=Modifier.NoModifier):
    """In the person's place."""
    for kind in (Type.KeyPress, Type.KeyRelease):
        QtCore.QCoreApplication.sendEvent(part, QtGui.QKeyEvent(kind, key, held, text))


def number_of(event):
    return event.nativeVirtualKey() if IS_MAC else event.nativeScanCode()
