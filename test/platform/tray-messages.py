"""Notifications as messages of an icon that behaves as Qt documents it."""

import sys
import types
import unittest
from unittest import mock

sys.path.insert(0, sys.argv.pop(1))


class Icon:
    """Says that its message was pressed, never that it went."""

    MessageIcon = types.SimpleNamespace(NoIcon=0)
    isSystemTrayAvailable = supportsMessages = staticmethod(lambda: True)

    def __init__(self):
        self.message = None
        self.listed = []
        self.listeners = []
        self.messageClicked = types.SimpleNamespace(connect=self.listeners.append)

    def showMessage(self, title, body, _icon):
        self.message = (title, body) if title or body else None
        self.listed.append(self.message)

    def hide(self):
        self.message = None
        self.listed.clear()

    def show(self):
        pass

    def press(self):
        for listener in self.listeners:
            listener()


trays = {}


def place_icon():
    icon = Icon()
    trays[1] = types.SimpleNamespace(icon=icon)
    return icon


with mock.patch.dict(sys.modules, {"windows.trays": types.SimpleNamespace(Tray=Icon, trays=trays)}):
    from computer import notifications_tray

WORDS = {"silent": True, "urgency": "low", "stays": False, "buttons": [], "reply": None}


class TrayMessages(unittest.TestCase):
    def setUp(self):
        self.heard = []
        self.messages = notifications_tray.service(lambda *what: self.heard.append(what))
        trays.clear()

    def show(self, number):
        self.messages.show(number, title=f"Title {number}", body="Body", **WORDS)

    def test_tells_what_the_person_did(self):
        icon = place_icon()
        self.show(1)
        self.show(2)
        self.assertEqual(icon.message, ("Title 2", "Body"))
        icon.press()
        icon.press()
        self.assertEqual(self.heard, [(1, "closed"), (2, "pressed"), (2, "closed")])

    def test_takes_away_only_the_one_it_is_asked_for(self):
        icon = place_icon()
        self.show(1)
        self.show(2)
        self.messages.close(1)
        self.assertIsNotNone(icon.message)
        self.messages.close(2)
        self.assertEqual((icon.message, self.heard), (None, [(1, "closed"), (2, "closed")]))

    def test_leaves_no_words_in_the_list_that_windows_keeps(self):
        icon = place_icon()
        with mock.patch("sys.platform", "win32"):
            self.show(1)
            self.show(2)
            self.assertEqual(icon.listed, [("Title 2", "Body")])
            self.messages.close(2)
        self.assertEqual(icon.listed, [])

    def test_shows_none_without_an_icon(self):
        with self.assertRaises(notifications_tray.Refusal):
            self.show(1)


unittest.main()
