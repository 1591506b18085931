"""
A page from outside that asks to stay, as for what was typed in it. The engine holds up every window
until it has the answer, so it hears no at once, and the person is asked above the page.
"""

import json

from above_page import AbovePage, Asker, Button, Buttons, words
from page_scripts import APART
from page_view import is_on_screen
from qt import QtWidgets


class PageLeaving(Asker):
    def __init__(self, page):
        super().__init__(page)
        # Does again what the main side last sent the page away with.
        self.way = None
        # The person leaves all the same.
        self.is_free = False
        # Where a click leads: the engine names it only once the page lets go.
        self.link = ""
        page.linkHovered.connect(self.point)

    def point(self, url):
        self.link = url

    def send(self, go):
        """Sends the page elsewhere."""
        self.way = go
        go()

    def begin(self):
        """It goes."""
        self.end_question()
        self.way, self.is_free = None, False

    def ask(self):
        """A page that goes by itself, again and again, asks nobody."""
        way, self.way = self.way or self.follow(self.link), None
        if self.question is None and way and is_on_screen(self.page.view):
            self.question = LeavingQuestion(self.page, way)

    def follow(self, link):
        """The page goes by itself, and no further than it may."""
        if not link.startswith("http") or not self.page.view.gestures.is_recent():
            return None
        return lambda: self.page.runJavaScript(f"location.assign({json.dumps(link)})", APART)


class LeavingQuestion(AbovePage):
    def __init__(self, page, way):
        super().__init__(page.view)
        self.leaving = page.staying
        self.way = way
        buttons = Buttons(Button.Yes | Button.No)
        buttons.accepted.connect(self.go)
        question = QtWidgets.QLabel(words["stay"], wordWrap=True)
        self.ask(page.url().host(), [question], buttons, buttons.button(Button.No))

    def go(self):
        self.refuse()
        self.leaving.is_free = True
        self.way()

    def refuse(self):
        self.leaving.end_question()
